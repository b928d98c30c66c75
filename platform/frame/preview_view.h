// Shows how a view would be printed, in place of what its frame usually shows.
#pragma once

#include <memory>

#include "platform/frame/control_bar.h"
#include "platform/frame/print_info.h"
#include "platform/frame/view.h"
#include "platform/menus/accelerators.h"

enum : unsigned {  // the preview's commands
  AFX_ID_PREVIEW_CLOSE = 58112,
  AFX_ID_PREVIEW_NUMPAGE,
  AFX_ID_PREVIEW_NEXT,
  AFX_ID_PREVIEW_PREV,
  AFX_ID_PREVIEW_PRINT,
  AFX_ID_PREVIEW_ZOOMIN,
  AFX_ID_PREVIEW_ZOOMOUT,
};

// What the frame was like before; CFrameWnd::OnSetPreviewMode swaps it.
struct CPrintPreviewState {
  DWORD dwStates = 1 << (AFX_IDW_STATUS_BAR - AFX_IDW_CONTROLBAR_FIRST);  // which of the first 32 bars show
  HMENU hMenu = nullptr;
  const Accelerators* pAccelTable = nullptr;
  HWND hWndMainPane = 0;
  CView* pViewActiveOld = nullptr;
};

class CPreviewView : public CView {
 public:
  CPreviewView();
  ~CPreviewView() override;

  // Takes over the frame; false when there is no way to print, and then the view deletes itself.
  bool Show(CFrameWnd* frame, CView* printed);

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  void OnDraw(HDC dc) override;
  void OnDocumentChanged(CView* sender, LPARAM hint, void* object) override;
  virtual void OnDisplayPageNumber(int page, int pages);  // the first one shown, and how many
  virtual void OnPreviewClose();                          // the frame as before; deletes this

 protected:
  bool OnEraseBkgnd(HDC) { return true; }
  void OnSize(UINT kind, int cx, int cy);
  void OnScroll(UINT code, UINT position, HWND bar);
  void OnKeyDown(UINT key, UINT count, UINT flags);
  void OnLButtonDown(UINT flags, POINT at);
  void OnNumPage();
  void OnNext() { GoTo(page_ + 1); }
  void OnPrev() { GoTo(page_ - 1); }
  void OnPrint();
  void OnZoomIn() { Zoom(zoom_ + 1); }
  void OnZoomOut() { Zoom(zoom_ - 1); }
  void OnUpdateNumPage(CCmdUI& ui);
  void OnUpdateNext(CCmdUI& ui) { ui.Enable(!last_page_ || page_ + pages_ <= last_page_); }
  void OnUpdatePrev(CCmdUI& ui) { ui.Enable(page_ > info_.GetMinPage()); }
  void OnUpdateZoomIn(CCmdUI& ui) { ui.Enable(zoom_ < 2); }
  void OnUpdateZoomOut(CCmdUI& ui) { ui.Enable(zoom_ > 0); }

 private:
  struct Page {
    int number = 0;
    SIZE size;
    HBITMAP picture = nullptr;
  };

  void GoTo(int page);
  void Zoom(int zoom);
  SIZE PageSize() const;
  HBITMAP PictureOf(int slot);  // null: there is no such page
  void DropPictures();
  void UpdateBars();

  CFrameWnd* frame_ = nullptr;
  CView* printed_ = nullptr;
  CPrintInfo info_;
  CPrintPreviewState state_;
  std::unique_ptr<CControlBar> bar_;
  Page shown_[2];
  int page_ = 1, pages_ = 1, last_page_ = 0;  // last_page_ 0: not known yet
  int zoom_ = 0;
};
