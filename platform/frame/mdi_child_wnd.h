// A document's window inside a CMDIFrameWnd.
//
//   child->Create({.name = "Inbox", .style = WS_VISIBLE, .parent = *main_frame, .parameter = &context});
#pragma once

#include "platform/frame/mdi_frame_wnd.h"

class CMDIChildWnd : public CFrameWnd {
 public:
  const MessageMap& Messages() override;
  // The parent is the CMDIFrameWnd. The window gets the usual frame and, without a size, a place in the cascade.
  bool Create(CREATESTRUCT window) override;
  bool LoadFrame(unsigned id, DWORD style = 0, CCreateContext* context = nullptr) override;
  bool DestroyWindow() override;

  CMDIFrameWnd* GetMDIFrame() const;
  void MDIActivate() { ::SendMessage(GetParent(), WM_MDIACTIVATE, m_hWnd); }
  void MDIMaximize() { ::SendMessage(GetParent(), WM_MDIMAXIMIZE, m_hWnd); }
  void MDIRestore() { ::SendMessage(GetParent(), WM_MDIRESTORE, m_hWnd); }

  void ActivateFrame(int command = -1) override;
  // WM_MDIACTIVATE: override this rather than mapping the message.
  virtual void OnMDIActivate(bool activate, HWND activated, HWND deactivated);
  // Gives the main frame this child's menu, or its own one back.
  virtual void OnUpdateFrameMenu(bool activate, HWND activated, HMENU menu);
  LRESULT DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

  HMENU m_hMenuShared = nullptr;  // shown while this child is active; null: the main frame's own

 protected:
  void TakeActivation(HWND loser, HWND gainer);
  void VisibilityChanged(bool was_visible);  // A hidden child gives the activation to the next one.
  std::string ComposeTitle(bool add_to_title) const override;

  bool m_bPseudoInactive = false;  // It is hidden, but still the active child.
};
