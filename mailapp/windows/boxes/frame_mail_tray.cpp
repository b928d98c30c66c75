/*
 * Puts a status bar and an extra system menu command around a list of mail, and paints the window
 * while its icon is dark. What it shows depends on the document: its kind picks the context menu
 * and whether the command is added, and its state enables the command. The document must be
 * attached before WM_CREATE, because OnCreate builds the status bar from it.
 */
#include "mailapp/windows/boxes/frame_mail_tray.h"

#include "mailapp/commands.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/trays/tray_status_bar.h"
#include "platform/base/resources.h"

namespace mailapp {

FrameMailTray::FrameMailTray() = default;
FrameMailTray::~FrameMailTray() = default;

const MessageMap& FrameMailTray::Messages() {
  static const MessageMap map{FrameKid::Messages(),
                              {
                                  On(WM_CREATE, &FrameMailTray::OnCreate),
                                  On(WM_SYSCOMMAND, &FrameMailTray::OnSysCommand),
                                  On(WM_INITMENUPOPUP, &FrameMailTray::OnInitMenuPopup),
                              }};
  return map;
}

DocTray* FrameMailTray::tray() const { return static_cast<DocTray*>(document()); }

int FrameMailTray::OnCreate(CREATESTRUCT& window) {
  // A result of -1 tells Windows to give up creating the window.
  if (FrameKid::OnCreate(window) == -1) return -1;
  status_bar_ = MakeTrayStatusBar(*tray());
  if (!status_bar_->Create(m_hWnd)) return -1;
  status_bar_->Update();
  if (ClassOf(tray()->kind()) == TrayClass::kFiled) AddShutToSystemMenu();
  return 0;
}

void FrameMailTray::AddShutToSystemMenu() {
  const HMENU menu = GetSystemMenu(m_hWnd);
  // The new item goes right behind Close. The count is read again each time, and the item's own
  // number isn't SC_CLOSE, so it is inserted once per Close.
  for (int i = 0; i < GetMenuItemCount(menu); i++)
    if (GetMenuItemID(menu, i) == SC_CLOSE)
      InsertMenu(menu, unsigned(i + 1), MF_BYPOSITION, command::kShut, LoadString(text::kShutInSystemMenu));
}

void FrameMailTray::OnSysCommand(UINT command, LPARAM lparam) {
  if (command != command::kShut) return FrameKid::OnSysCommand(command, lparam);
  // System menu items arrive as WM_SYSCOMMAND. Posting the number as WM_COMMAND sends it the way
  // of the ordinary commands, after this handler has returned.
  PostMessage(WM_COMMAND, command::kShut);
}

void FrameMailTray::OnInitMenuPopup(HMENU menu, UINT position, bool system) {
  FrameKid::OnInitMenuPopup(menu, position, system);
  if (system && tray()) EnableMenuItem(menu, command::kShut, tray()->CanShut() ? MF_ENABLED : MF_GRAYED);
}

// While a flashing icon is dark, only the desk shows.
LRESULT FrameMailTray::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message != WM_PAINT || !IsMinimized() || !tray() || tray()->FrameIcon())
    return FrameKid::WindowProc(message, wparam, lparam);
  // The paint DC also validates the window; without it Windows would keep sending WM_PAINT.
  EraseIconBackground(CPaintDC(m_hWnd));
  return 0;
}

void FrameMailTray::ShowContextMenu(HWND clicked, POINT screen) {
  // By TrayClass.
  constexpr MenuContext kContexts[] = {MenuContext::kBoxList, MenuContext::kBoxList, MenuContext::kFiledBars,
                                       MenuContext::kOutTrayList, MenuContext::kWasteList};
  if (IsFrameOrBar(clicked)) mailapp::ShowContextMenu(kContexts[int(ClassOf(tray()->kind()))], clicked, screen);
}

}  // namespace mailapp
