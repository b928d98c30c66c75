#include "mailapp/windows/boxes/settings_sheet.h"

#include "mailapp/windows/boxes/stand_wizard.h"

namespace mailapp {

// TODO(shell): the sheets and the wizard.
void RunMailboxSheet(DocMailBox&) {}
void RunNewsstandSheet(DocStand&) {}
void RunStandWizard(HWND, const std::string&) {}

}  // namespace mailapp
