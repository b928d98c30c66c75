// A window that shows a document, on the screen and on paper.
#pragma once

#include "platform/frame/document.h"
#include "platform/frame/wnd.h"

class CPreviewView;
struct CPrintInfo;

class CView : public CWnd {
 public:
  CView() = default;
  ~CView() override;

  const MessageMap& Messages() override;
  bool Create(CREATESTRUCT window) override;  // its parameter may be a CCreateContext*
  bool PreCreateWindow(CREATESTRUCT& window) override;
  bool OnCmdMsg(const Command& command) override;  // then the document
  void PostNcDestroy() override { delete this; }

  CDocument* GetDocument() const { return m_pDocument; }

  virtual void OnInitialUpdate() { OnDocumentChanged(nullptr, 0, nullptr); }  // before it is shown first
  virtual void OnDocumentChanged(CView* sender, LPARAM hint, void* object);   // by UpdateAllViews
  virtual void OnActivateView(bool activate, CView* activated, CView* deactivated);
  virtual void OnActivateFrame(UINT, CFrameWnd*) {}  // WA_...

  virtual void OnPrepareDC(HDC dc, CPrintInfo* info);  // before drawing; print_info.h says what it does on paper
  virtual void OnDraw(HDC dc) = 0;

  // Printing: see print_info.h. Views map ID_FILE_PRINT and ID_FILE_PRINT_PREVIEW to the first two.
  void OnFilePrint();
  void OnFilePrintPreview();
  virtual bool OnPreparePrinting(CPrintInfo* info) { return DoPreparePrinting(info); }
  bool DoPreparePrinting(CPrintInfo* info);
  virtual void OnBeginPrinting(HDC, CPrintInfo*) {}
  virtual void OnPrint(HDC dc, CPrintInfo*) { OnDraw(dc); }
  virtual void OnEndPrinting(HDC, CPrintInfo*) {}
  // Shows the preview in this view's frame, or if that is minimized in the main one; false: there is no way to print.
  bool DoPrintPreview(CPreviewView* preview);

 protected:
  void OnPaint();
  int OnMouseActivate(HWND top, UINT hit, UINT message);
  void OnDestroy();
  void OnChangePane(UINT id);  // Moves the focus within a splitter.
  void OnUpdateChangePane(CCmdUI& ui);

  CDocument* m_pDocument = nullptr;
  friend class CDocument;
};
