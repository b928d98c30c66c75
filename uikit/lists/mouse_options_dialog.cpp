/*
 * Lays out the mouse options dialog and, on OK, stores both check boxes in the shared
 * mouse_options, from which they were also filled.
 */
#include "uikit/lists/mouse_options_dialog.h"

#include "platform/dialogs/dialog_table.h"

namespace uikit {
namespace {

const DialogTable kMouseOptions{
    MouseOptionsDialog::kDialog,
    "Mouse Options",
    layout::Check{MouseOptionsDialog::kSingleClick, "&Single-click to open an item (point to select)"},
    layout::Check{MouseOptionsDialog::kSystemColors, "Highlight items using system &colours"},
    layout::Label{"Without the first option, one click selects an item, and a double-click opens it."},
    layout::Buttons{IDOK, IDCANCEL},
};

}  // namespace

void MouseOptionsDialog::OnOK() {
  // Stored before the dialog ends, so the caller finds the new options.
  mouse_options = {single_click_.GetCheck() == 1, system_colors_.GetCheck() == 1};
  EndDialog(IDOK);
}

}  // namespace uikit
