/*
 * Supplies Dialkit's layout, checks and OK action to ModemChooser. Prepare runs while the dialog
 * opens and must succeed before the user can choose; OnOK then configures each service entry with
 * the chosen modem and closes.
 */
#include "games/dialup/dialkit/dialkit_dialog.h"

#include "games/dialup/chooser/strings.h"
#include "games/dialup/common/dial_up_system.h"
#include "games/dialup/dialkit/service_entries.h"
#include "games/dialup/dialkit/strings.h"
#include "platform/base/file.h"
#include "platform/frame/win_app.h"

namespace games::dialup {
namespace {

using namespace layout;

const DialogTable kChooser{
    kChooserDialog,
    "",
    Group{kModemGroup, "", Label{kExplanation, ""}.Width(72).Lines(3),
          Row{Combo{kModemList}.Sorted(), Button{IDOK, "OK"}.Default()}},
};

}  // namespace

ModemChooser::Start DialkitDialog::Prepare() {
  // Comes first because the dialers file is named without a folder and is looked for in the
  // current one.
  if (!SetCurrentDirectory(ProgramFolder())) return Start::kStayOpen;
  if (!HasDialUpAdapter()) return Refuse(LoadString(text::kNoAdapter) + LoadString(text::kReferToHelp));
  if (!FillModems()) {
    AfxMessageBox(LoadString(text::kTellAboutModem));
    return Start::kClose;
  }
  if (!FindDialersFile() || !ImportDialersFile()) return Start::kClose;
  const RECT screen = GetWorkArea();
  // Moves the window to the top left corner of the work area; the flags keep its size and its
  // place in the stack.
  SetWindowPos(0, screen.left, screen.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
  return Start::kReady;
}

ModemChooser::Start DialkitDialog::Refuse(const std::string& reason) const {
  ::MessageBox(m_hWnd, reason + LoadString(text::kClickOk), LoadString(text::kDialUpConnection));
  return Start::kClose;
}

void DialkitDialog::OnOK() {
  TouchDiallingLocation("123");
  // The choice is read from the list, so this must happen before the dialog ends.
  for (const ServiceEntry& entry : ServiceEntries()) ReportEntryError(entry.name, ConfigureEntry(entry, ChosenModem()));
  EndDialog(IDOK);
}

}  // namespace games::dialup
