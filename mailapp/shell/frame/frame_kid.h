// The base of every document window. It brings the menu bar, keys and buttons of its kind, and can keep its place in
// the user's settings:
//
//   Position={20,10,600,400}    left, top, width, height
//   Icon=YES, {8,520}, NO       of a window of the desk: whether it is an icon, where that stands, whether it opens
//                               maximized
//
// A window of the desk (a tray, a stand, the address book) stays for the whole session: closing only minimizes it.
#pragma once

#include <optional>
#include <string>

#include "mailapp/shell/frame/window_kind.h"
#include "uikit/mdi/xmdi_child_wnd.h"

namespace mailapp {

class DocOff;
class HeaderBar;

class FrameKid : public uikit::XMDIChildWnd {
 public:
  ~FrameKid() override;

  DocOff* document() const { return document_; }  // set before the view is made; null once the document is gone
  WindowKind kind() const { return kind_; }

  // Where the placement is kept. Call it before the frame is first shown, as in the view's OnInitialUpdate.
  enum class Keep { kPlacement, kDesk };
  void SetPositionKey(std::string section, std::string sub_key, std::string key, Keep keep);
  void RenamePositionKey(std::string_view section, std::string_view old_sub_key, const std::string& new_sub_key);

  // The dialog bar remembers which of its controls has the focus, or none, and gives the focus back to it.
  virtual HeaderBar* GetDialogBar() { return nullptr; }
  void NoteFocus(bool take_focus);
  bool RestoreBarFocus();

  void ActivateChild() { MDIActivate(); }
  static void EnableBarNotify(const CWnd& bar);  // clicks on the bar's controls then reach the frame

  bool LoadFrame(unsigned kind, DWORD style, CCreateContext* context) override;
  void ActivateFrame(int command = -1) override;
  bool DestroyWindow() override;
  void RecalcLayout(bool notify = true) override;
  void OnUpdateFrameMenu(bool activate, HWND activated, HMENU menu) override;
  void OnSetPreviewMode(bool preview, CPrintPreviewState* state) override;
  LRESULT DoContextMenu(HWND window, POINT screen) final;
  const MessageMap& Messages() override;

 protected:
  // Changes the placement that the frame is first shown with. Returns true when it is to begin as an icon.
  virtual bool LoadPlacement(WINDOWPLACEMENT& placement);
  virtual void SavePlacement();
  // A right click on the frame or one of its bars; see context_menu.h. The point is (-1, -1) for the menu key.
  virtual void ShowContextMenu(HWND clicked, POINT screen);

  bool IsFrameOrBar(HWND window) const;

  void OnClose();
  void OnSize(UINT kind, int cx, int cy);
  void OnSysCommand(UINT command, LPARAM lparam);

 private:
  friend class DocOff;

  static void ForgetMaximized();
  FrameKid* NextMaximized() const;
  void OnStarted() { was_minimized_ = IsMinimized(); }
  void OnWindowPosChanging(WINDOWPOS& place);
  void OnRButtonDown(UINT keys, POINT at);
  void OnParentNotify(UINT message, LPARAM lparam);
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);

  DocOff* document_ = nullptr;
  WindowKind kind_ = kMainWindow;
  std::optional<Keep> keep_;
  std::string section_, sub_key_, key_;
  WINDOWPLACEMENT fitted_;  // what became of the stored placement on this desk
  bool restore_pending_ = false, was_minimized_ = false;
  bool was_maximized_ = false;  // since the user last left the maximized state
};

// Gives the keyboard to the view of the active document window, if one of the program's windows has it.
void FocusActiveView();

}  // namespace mailapp
