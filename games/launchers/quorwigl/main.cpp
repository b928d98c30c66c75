// quorwigl -tsexe PATH: runs a game that knows nothing of Tessaril, and holds the client's line until it ends.
#include <cstdlib>

#include "games/launchers/quorwigl/exe_launcher_dialog.h"
#include "platform/display/app_main.h"
#include "platform/display/session_end.h"
#include "platform/frame/win_app.h"

int AppMain(std::span<const std::string> arguments) {
  StayOutOfNextSession();
  const CWinApp app;
  return games::ExeLauncherDialog(arguments).DoModal() == IDOK ? EXIT_SUCCESS : EXIT_FAILURE;
}
