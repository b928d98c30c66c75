// A document's window that is minimized to an icon with its title below, inside the main frame.
//
// The icon is this same window: small, without a frame, its own windows hidden. XMDIIconTitle shows the title. The
// rest of the program needn't know: GetFramePlacement returns the restored position and the icon's position, and
// SetFramePlacement restores both, also in the next session.
#pragma once

#include <optional>
#include <vector>

#include "platform/frame/mdi_child_wnd.h"
#include "uikit/mdi/xmdi_icon_title.h"
#include "uikit/namespace.h"

namespace uikit {

class XMDIClientWnd;

class XMDIChildWnd : public CMDIChildWnd {
 public:
  XMDIChildWnd() : title_(*this) {}

  const MessageMap& Messages() override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

  bool IsMinimized() const { return minimized_ || IsIconic(); }
  // Whether a window within the frame shows, or would if the frame wasn't minimized.
  bool IsViewShown(HWND window) const;
  // Shows or hides a window directly within a frame; if the frame is an icon, once it has opened.
  static void ShowPart(HWND part, bool show);

  // Use this instead of ShowWindow. Returns whether the window was visible.
  virtual bool ShowFrame(int command);
  void ActivateFrame(int command = -1) override;

  // The icon's place is ptMinPosition, in the client window; (-1, -1): it has none yet.
  virtual WINDOWPLACEMENT GetFramePlacement() const;
  virtual bool SetFramePlacement(const WINDOWPLACEMENT& placement);
  // Moves what came from the settings to where it can be seen: once for the icon and once for the window.
  virtual void FitPlacement(WINDOWPLACEMENT& placement);
  virtual void FitRect(RECT& rect, bool icon) const;
  // Moves the icon, or notes where it will appear; (-1, -1): in a free slot.
  void RememberIconPlace(POINT place);
  // Moves the icon into view, with its title, and back once the client window has room for it again.
  void FitIcon();
  // The icon's place when the client window has room for it.
  POINT GetChosenIconPlace() const { return chosen_icon_place_.value_or(GetFramePlacement().ptMinPosition); }
  const XMDIIconTitle& GetIconTitle() const { return title_; }
  void ForgetStoredIconPosition() { stored_placement_.ptMinPosition = {-1, -1}; }

  virtual LRESULT DoContextMenu(HWND window, POINT screen);  // (-1, -1) means that the keyboard opened it.
  virtual void TrackIconMenu();
  virtual HCURSOR CreateDragCursor();

  XMDIClientWnd* GetClient() const;
  XMDIChildWnd* NextKitChild() const;  // below this one
  bool CameMaximizedFromIcon() const { return maximized_from_icon_; }
  static bool IsKeyboardMove();  // True while an icon follows the mouse after Move in its menu.
  void EraseIconBackground(HDC dc);

 protected:
  int OnCreate(CREATESTRUCT& window);
  void OnDestroy();
  void OnSysCommand(UINT command, LPARAM lparam);
  bool OnEraseBkgnd(HDC dc);
  LRESULT OnSetText(WPARAM, LPARAM);
  LRESULT OnHoverQuery(WPARAM passed_on, LPARAM query);
  LRESULT OnClickQuery(WPARAM, LPARAM query);

  // Kept for frames that read their placement from the settings.
  WINDOWPLACEMENT stored_placement_{.rcNormalPosition = {-1, -1, -1, -1}};

 private:
  // State
  void TurnIntoIcon(int command, POINT place);
  void TurnIntoWindow(int command);
  std::optional<POINT> FindIconPlace() const;
  void RenewFocus();

  // These handle the mouse on the icon. They return false for the default handling.
  bool OnIconMouse(UINT message, WPARAM keys, POINT at);
  bool FollowIcon(WPARAM keys, POINT at);
  void LetIconGo(POINT at);
  void StartIconDrag();
  void EndIconDrag();
  void StartKeyboardMove();
  void PaintIcon();

  POINT OffsetIntoClient(const RECT& rect) const;
  RECT AnimationTarget(int command, std::optional<POINT> icon) const;

  bool minimized_ = false;
  bool maximized_from_icon_ = false;  // goes back to its icon when another one is maximized
  DWORD saved_style_ = 0, saved_ex_style_ = 0;
  WINDOWPLACEMENT icon_placement_;          // while minimized: where it returns to
  std::optional<POINT> chosen_icon_place_;  // while the icon stands elsewhere for lack of room
  XMDIIconTitle title_;
  std::vector<HWND> hidden_windows_;
  bool icon_rect_fitted_ = false, normal_rect_fitted_ = false;
  bool click_armed_ = false;
};

bool IsMinimizing(int command);

}  // namespace uikit
