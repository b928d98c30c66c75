// A main window whose documents have windows of their own inside it.
#pragma once

#include "platform/frame/frame_wnd.h"
#include "platform/frame/mdi_client.h"

class CMDIChildWnd;

class CMDIFrameWnd : public CFrameWnd {
 public:
  const MessageMap& Messages() override;
  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override;
  virtual bool CreateClient(HMENU window_menu);  // The popup window_menu lists the children.
  // The menu bar's popup with the commands that begin at ID_WINDOW_NEW (0xE130); else the last but one.
  virtual HMENU GetWindowMenuPopup(HMENU bar) const;

  CMDIChildWnd* MDIGetActive(bool* zoomed = nullptr) const;
  void MDIActivate(HWND child) { ::SendMessage(m_hWndMDIClient, WM_MDIACTIVATE, child); }
  void MDINext() { ::SendMessage(m_hWndMDIClient, WM_MDINEXT); }
  // Shows another menu bar; returns the previous one.
  HMENU MDISetMenu(HMENU menu, HMENU window_menu);

  LRESULT DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;
  bool PreTranslateMessage(const MSG& message) override;
  bool OnCmdMsg(const Command& command) override;  // the active child first
  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;
  CFrameWnd* GetActiveFrame() override;

  HWND m_hWndMDIClient = 0;

 protected:
  bool OnEraseBkgnd(HDC) { return true; }  // bars and client cover it
  void OnWindowCommand(UINT id);
  void OnUpdateWindowCommand(CCmdUI& ui);
  bool CanClose() override;
  std::string ComposeTitle(bool) const override { return m_strTitle; }
};
