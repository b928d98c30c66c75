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

// Five fields, each ended by a comma; the second one stays empty. "" where a field can't be written so.
std::string SignOnArgument(const Configuration& configuration) {
  const store::Installation& installation = configuration.files().installation();
  std::string argument;
  for (const std::string& field : {configuration.SeatName(), std::string(), installation.admin_path,
                                   installation.mail_path, installation.news_path}) {
    if (field.find(',') != field.npos) return {};
    argument += field + ",";
  }
  return argument;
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
