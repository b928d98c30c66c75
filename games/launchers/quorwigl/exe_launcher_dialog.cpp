#include "games/launchers/quorwigl/exe_launcher_dialog.h"

#include <algorithm>

#include "outside/line/game_line.h"
#include "outside/skin/pictures.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"

namespace games {
namespace {

constexpr DWORD kShortestHold = 1000;  // milliseconds
constexpr unsigned kDialog = 102;
const DialogTable kTable{kDialog, "Tessaril IP Game Launcher", {.width = 112}};

}  // namespace

ExeLauncherDialog::ExeLauncherDialog(std::span<const std::string> arguments) : CDialog(kDialog) {
  auto option = std::ranges::find(arguments, "-tsexe");
  if (option != arguments.end() && ++option != arguments.end()) game_path_ = *option;
}

bool ExeLauncherDialog::OnInitDialog() {
  SetClassIcon(m_hWnd, LoadIcon(picture::kSkinLogo));
  EndDialog(RunGame() ? IDOK : IDCANCEL);
  return true;
}

bool ExeLauncherDialog::RunGame() const {
  // The games client ends a game that hangs together with this launcher.
  const HANDLE game =
      CreateProcess({&game_path_, 1}, game_path_.substr(0, game_path_.rfind('/') + 1), ProcessGroup::kShared);
  if (!game) return false;
  // The games client takes a game to be running for as long as somebody holds the line.
  const auto line = outside::GameLine::Take();
  if (line) Sleep(kShortestHold);  // It only looks now and then, and would miss a game that ends at once.
  WaitForSingleObject(game, INFINITE);
  CloseHandle(game);
  return true;
}

}  // namespace games
