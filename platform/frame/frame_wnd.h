// A window around views and control bars, usually the program's main window.
//
//   struct Reader : CFrameWnd { ... };
//   frame->Create({.name = "Reader", .style = WS_OVERLAPPEDWINDOW, .menu = menu, .parameter = &context});
//   frame->InitialUpdateFrame(document);
//
// Commands go to the active view, its document, the frame and the program, in this order.
#pragma once

#include <vector>

#include "platform/frame/control_bar.h"
#include "platform/frame/view.h"
#include "platform/menus/accelerators.h"

struct CPrintPreviewState;

class CFrameWnd : public CWnd {
 public:
  static constexpr RECT rectDefault{};  // As a position, it lets the system choose.

  CFrameWnd();
  ~CFrameWnd() override;

  const MessageMap& Messages() override;
  // Makes the window for a document template; `style` 0: the usual one.
  virtual bool LoadFrame(unsigned id, DWORD style = 0, CCreateContext* context = nullptr);
  bool PreCreateWindow(CREATESTRUCT& window) override;
  void PostNcDestroy() override { delete this; }
  bool PreTranslateMessage(const MSG& message) override;
  bool OnCmdMsg(const Command& command) override;

  virtual bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context);  // makes the view of the context
  CView* CreateView(CCreateContext& context, unsigned id = AFX_IDW_PANE_FIRST);
  void InitialUpdateFrame(CDocument* document = nullptr, bool visible = true);  // readies the views, then shows it all

  virtual void ActivateFrame(int command = -1);  // shows it and brings it to the front
  virtual void RecalcLayout(bool notify = true);
  virtual CFrameWnd* GetActiveFrame() { return this; }  // of MDI frames: the active child
  CView* GetActiveView() const { return active_view_; }
  virtual void SetActiveView(CView* view, bool notify = true);
  CDocument* GetActiveDocument() const { return active_view_ ? active_view_->GetDocument() : nullptr; }

  // "Document:2 - Program", or with add_to_title off the program alone.
  virtual void OnUpdateFrameTitle(bool add_to_title);
  // Entering or leaving the print preview: other bars, no menu, and the view gives up its place.
  virtual void OnSetPreviewMode(bool preview, CPrintPreviewState* state);
  virtual std::string GetMessageString(unsigned command) const;  // the prompt of a menu item
  virtual void SetMessageText(std::string_view text);            // in the status bar

  std::string m_strTitle;  // the program's name in the title; taken from the window at first
  int m_nWindow = 0;       // its number among its document's frames; 0 if it is the only one
  const Accelerators* m_pAccelTable = nullptr;
  RECT m_rectBorder;  // kept free around the view
  HMENU m_hMenuDefault = nullptr;

  static const std::vector<CFrameWnd*>& Frames();  // of the calling thread

 protected:
  int OnCreate(CREATESTRUCT& window);
  void OnDestroy();
  void OnClose();
  void OnSize(UINT kind, int cx, int cy);
  void OnSetFocus(HWND before);
  void OnActivate(UINT state, HWND other, bool minimized);
  bool OnEraseBkgnd(HDC dc);
  void OnInitMenuPopup(HMENU menu, UINT position, bool system);
  void OnMenuSelect(UINT item, UINT flags, HMENU menu);
  bool OnQueryEndSession();

  virtual std::string ComposeTitle(bool add_to_title) const;
  virtual bool CanClose();  // asks the documents that would close with it

 private:
  CView* active_view_ = nullptr;
};
