#include "duvariv/shell/app/mail_program.h"

#include <algorithm>

#include "duvariv/shell/app/program.h"
#include "duvariv/shell/app/strings.h"
#include "duvariv/shell/settings/configuration.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"
#include "platform/window/window.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {
namespace {

// Five fields, each ended by a comma; the second one stays empty. So do the paths when one can't be written so: the
// mail program then takes those that it remembers.
std::string SignOnArgument(const Configuration& configuration) {
  const store::Installation& installation = configuration.files().installation();
  const std::string paths = installation.admin_path + "," + installation.mail_path + "," + installation.news_path + ",";
  return configuration.SeatName() + ",," + (std::ranges::count(paths, ',') == 3 ? paths : ",,,");
}

}  // namespace

void StartMailProgram(HWND owner) {
  if (const HANDLE running = OpenMutex("LarkmoorLarkmoorMutex")) {
    CloseHandle(running);
    PostMessage(HWND_BROADCAST, RegisterWindowMessage("LarkmoorLarkmoorFocus"));
    return;
  }
  std::vector<std::string> arguments{"larkmoor", SignOnArgument(GetConfiguration())};
  std::erase(arguments, "");
  if (const HANDLE process = CreateProcess(arguments))
    CloseHandle(process);
  else
    AlertWarnId(owner, text::kReadMailTitle, AlertRequest(text::kMailProgramMissing));
}

}  // namespace duvariv
