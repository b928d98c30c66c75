// quorwgl [-ts options]: shows the service's web pages, and starts world games from them.
#include <cstdlib>

#include "games/launchers/strings.h"
#include "games/launchers/windows/launcher_dialog.h"
#include "games/launchers/windows/notice_dialog.h"
#include "platform/base/socket.h"
#include "platform/display/app_main.h"
#include "platform/display/session_end.h"
#include "platform/frame/win_app.h"

namespace {

// Messages sent through AfxMessageBox come out in a NoticeDialog. The style flags are ignored.
class LauncherApp : public CWinApp {
 public:
  int DoMessageBox(std::string_view text, UINT) override { return int(games::NoticeDialog(text).DoModal()); }
};

}  // namespace

int AppMain(std::span<const std::string> arguments) {
  StayOutOfNextSession();
  LauncherApp app;
  // Making and closing one socket shows whether the network can be used at all. The app object
  // comes first, because the message is shown through it.
  if (closesocket(CreateSocket(SOCK_STREAM)) != 0) {
    AfxMessageBox(LoadString(text::kNoSockets));
    return EXIT_FAILURE;
  }
  return games::LauncherDialog(arguments).DoModal() == IDOK ? EXIT_SUCCESS : EXIT_FAILURE;
}
