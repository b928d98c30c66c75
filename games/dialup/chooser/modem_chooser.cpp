/*
 * Runs the part of the modem dialog that its derived programs share. OnInitDialog fills in the
 * texts and calls the derived Prepare, which uses the helpers here to list the modems and import
 * the entries. Its result decides whether the dialog closes, stays open as it is, or gets its menu
 * and icon. With a single modem, OnOK then runs without the user.
 */
#include "games/dialup/chooser/modem_chooser.h"

#include "core/base/format.h"
#include "games/dialup/chooser/pictures.h"
#include "games/dialup/chooser/strings.h"
#include "games/dialup/common/dial_up_system.h"
#include "games/dialup/common/strings.h"
#include "platform/base/whole_file.h"
#include "platform/frame/win_app.h"
#include "platform/lines/ras.h"
#include "platform/menus/menu.h"

namespace games::dialup {
namespace {

using namespace layout;

constexpr unsigned kAboutDialog = 100;
// The system uses the low four bits of a WM_SYSCOMMAND value itself, so they are masked off before
// the comparison. The command must therefore be a multiple of 16: 0x12 & 0xFFF0 gives 0x10, which
// is still About.
constexpr UINT kAboutCommand = 16, kSystemCommandBits = 0xFFF0;

const DialogTable kAbout{
    kAboutDialog,
    "About Dialsmith",
    Row{Icon{picture::kDialer}, Label{"Dialsmith Version 1.0"}.Width(30)},
    Buttons{IDOK},
};

}  // namespace

const MessageMap& ModemChooser::Messages() {
  static const MessageMap map{CDialog::Messages(), {On(WM_SYSCOMMAND, &ModemChooser::OnSysCommand)}};
  return map;
}

bool ModemChooser::OnInitDialog() {
  // Must precede Prepare, because FillModems works through modems_.
  modems_.SubclassDlgItem(kModemList, m_hWnd);
  SetWindowText(LoadString(text::kDialUpConnection));
  ::SetDlgItemText(m_hWnd, kModemGroup, LoadString(text::kConnectUsing));
  ::SetDlgItemText(m_hWnd, kExplanation, LoadString(text::kSeveralModems));

  const Start start = Prepare();
  if (start == Start::kClose) EndDialog(0);
  // With kStayOpen the window remains, but without the About command and without the automatic OK.
  if (start != Start::kReady) return true;

  const HMENU menu = GetSystemMenu(m_hWnd);
  AppendMenu(menu, MF_SEPARATOR);
  AppendMenu(menu, MF_STRING, kAboutCommand, LoadString(text::kAboutDialsmith));
  SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(picture::kDialer)));
  if (modems_.GetCount() == 1) OnOK();
  return true;
}

void ModemChooser::OnSysCommand(UINT command, LPARAM place) {
  if ((command & kSystemCommandBits) == kAboutCommand)
    CDialog(kAboutDialog, m_hWnd).DoModal();
  else
    CDialog::OnSysCommand(command, place);
}

bool ModemChooser::FillModems() {
  modems_.ResetContent();
  for (const std::string& name : ModemNames()) modems_.AddString(name);
  // The index counts in the list's own order, so in a sorted list this is the first name by
  // alphabet, not the first device.
  modems_.SetCurSel(0);
  return modems_.GetCount() > 0;
}

bool ModemChooser::FindDialersFile() {
  // An empty file counts as missing.
  const bool found = !ReadFileIfThere(std::string(kDialersFile)).value_or("").empty();
  if (!found) AfxMessageBox(LoadString(text::kCannotFindDialers));
  return found;
}

bool ModemChooser::ImportDialersFile() {
  const bool imported = ImportEntries(kDialersFile);
  if (!imported) AfxMessageBox(LoadString(text::kFailedToCreateDialer));
  return imported;
}

std::string ModemChooser::ChosenModem() const { return modems_.GetLBText(modems_.GetCurSel()); }

void ModemChooser::ReportEntryError(std::string_view entry, DWORD error) {
  // A missing entry passes silently, so callers can try entries that the user may not have.
  if (error == ERROR_SUCCESS || error == ERROR_CANNOT_FIND_PHONEBOOK_ENTRY) return;
  const unsigned message = error == ERROR_CORRUPT_PHONEBOOK   ? text::kEntryDamaged
                           : error == ERROR_INVALID_PARAMETER ? text::kEntryTooLong
                                                              : text::kEntryNotSaved;
  AfxMessageBox(core::FormatRes(message, entry));
}

}  // namespace games::dialup
