// LARKMOOR, the offline mail and news program.
#include "core/app/postmortem.h"
#include "mailapp/shell/app/app_off.h"
#include "platform/display/app_main.h"
#include "uikit/dialogs/fault_dialog.h"

int AppMain(std::span<const std::string> arguments) {
  mailapp::AppOff app;
  // A postmortem run never enters app.Main. The AppOff made above then has no services_, so its
  // destructor finds nothing to close.
  if (!arguments.empty() && arguments[0] == core::kPostmortemArgument)
    return core::RunPostmortem(uikit::AskForFaultComments);
  return app.Main(arguments);
}
