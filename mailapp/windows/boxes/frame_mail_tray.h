// The window of a mail tray: its list, the status bar below it, and an icon that shows the tray's state.
#pragma once

#include <memory>

#include "mailapp/shell/frame/frame_kid.h"

namespace mailapp {

class DocTray;
class TrayStatusBar;

class FrameMailTray : public FrameKid {
 public:
  FrameMailTray();
  ~FrameMailTray() override;

  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;
  const MessageMap& Messages() override;

 protected:
  DocTray* tray() const;  // null once it has closed
  void ShowContextMenu(HWND clicked, POINT screen) override;

 private:
  int OnCreate(CREATESTRUCT& window);
  void AddShutToSystemMenu();
  void OnSysCommand(UINT command, LPARAM lparam);
  void OnInitMenuPopup(HMENU menu, UINT position, bool system);

  std::unique_ptr<TrayStatusBar> status_bar_;
};

}  // namespace mailapp
