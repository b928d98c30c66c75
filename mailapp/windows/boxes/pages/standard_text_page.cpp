/*
 * Loads two lines of text from the identity and stores them again in Apply. They are taken with
 * GetText and not collapsed as names are, so blanks within or after them are kept. The codes such
 * as %p are stored as typed; nothing is put in their place here.
 */
#include "mailapp/windows/boxes/pages/standard_text_page.h"

#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

using namespace layout;

const DialogTable kTable{
    StandardTextPage::kDialog,
    "Standard text",
    {.page = true, .width = 280},
    Row{Label{"&Attribution:"}, Edit{StandardTextPage::kAttribution}},
    Row{Label{"&Forwarding:"}, Edit{StandardTextPage::kForwarding}},
    Label{"%p stands for the author's name, %a for their name and address, %s for the subject, %d for the date, %t for "
          "the time, %m for the message's ID, and %n for a new line."},
};

}  // namespace

StandardTextPage::StandardTextPage(CPropertySheet& sheet, Identity& identity)
    : SettingsPage(sheet, kDialog), identity_(identity) {
  attribution_.SetText(identity.attribution);
  forwarding_.SetText(identity.forward);
}

void StandardTextPage::Apply() {
  identity_.attribution = attribution_.GetText();
  identity_.forward = forwarding_.GetText();
}

}  // namespace mailapp
