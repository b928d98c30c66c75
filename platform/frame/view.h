// A window that shows a document, on the screen and on paper.
#pragma once

#include "platform/frame/document.h"
#include "platform/frame/wnd.h"

struct CPrintInfo;
struct CPrintPreviewState;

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

  virtual void OnPrepareDC(HDC, CPrintInfo*) {}  // before drawing; while printing it also says whether to go on
  virtual void OnDraw(HDC dc) = 0;

 protected:
  void OnPaint();
  int OnMouseActivate(HWND top, UINT hit, UINT message);
  void OnDestroy();

  CDocument* m_pDocument = nullptr;
  friend class CDocument;
};
