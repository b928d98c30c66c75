#include "uikit/lists/mouse_options_dialog.h"

#include "platform/dialogs/dialog_table.h"

namespace uikit {
namespace {

const DialogTable kMouseOptions{
    MouseOptionsDialog::kDialog,
    "Mouse Options",
    layout::Check{MouseOptionsDialog::kSingleClick, "&Single-click to open an item (point to select)"},
    layout::Check{MouseOptionsDialog::kSystemColors, "Highlight items using system &colours"},
    layout::Label{"Checking both of these options will give the program a 'Windows 98' look and feel."},
    layout::Label{"Clearing both of these options provides a 'classic' Windows look and feel."},
    layout::Buttons{IDOK, IDCANCEL},
};

}  // namespace

void MouseOptionsDialog::OnOK() {
  mouse_options = {single_click_.GetCheck() == 1, system_colors_.GetCheck() == 1};
  EndDialog(IDOK);
}

}  // namespace uikit
