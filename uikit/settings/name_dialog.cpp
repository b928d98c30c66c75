#include "uikit/settings/name_dialog.h"

#include "platform/dialogs/dialog_table.h"
#include "uikit/settings/strings.h"

namespace uikit {
namespace {

using namespace layout;

constexpr unsigned kDialog = 280, kName = 281;

const DialogTable kNameDialog{
    kDialog,
    "Larkmoor configuration",
    {.width = 280},
    Label{"Please give your full name as it should be used upon the messages and articles you will write using "
          "Larkmoor."},
    Label{"For example: Ann Fletcher, Dr. J. Marsh, Peter van den Berg"},
    Row{Label{"&Name:"}, Edit{kName}},
    Label{"Naturally, this can be changed later if what you type now turns out to be inappropriate."},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

NameDialog::NameDialog(HWND owner) : XModalDialog(kDialog, owner), name_(*this, kName) {}

bool NameDialog::OnInitDialog() {
  const bool result = XModalDialog::OnInitDialog();
  CenterWindow();
  return result;
}

void NameDialog::OnOK() {
  if (Validate()) EndDialog(IDOK);
}

void NameDialog::GetInvalidControl(InvalidField& invalid) {
  name_.RequireText(invalid, text::kFullNameTitle, text::kFieldMustNotBeBlank, name_.GetCollapsedText());
}

}  // namespace uikit
