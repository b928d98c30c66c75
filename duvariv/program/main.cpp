// The online program: it moves mail and news between the provider's servers and the installation's files.
#include "core/app/postmortem.h"
#include "core/base/version.h"
#include "core/file/path_names.h"
#include "duvariv/shell/app/duvariv_app.h"
#include "platform/base/file.h"
#include "platform/display/app_main.h"
#include "uikit/dialogs/fault_dialog.h"

int AppMain(std::span<const std::string> arguments) {
  if (!arguments.empty() && arguments[0] == core::kPostmortemArgument) {
    const CWinApp program;
    return core::RunPostmortem(uikit::AskForFaultComments);
  }
  core::InstallPostmortem({.report = core::AddTrailingSlash(GetConfigFolder()) + "PROBLEMD.TXT",
                           .header_lines = {"Larkmoor Duvariv " + std::string(core::kProgramVersion)}});
  return duvariv::DuvarivApp().Main(arguments);
}
