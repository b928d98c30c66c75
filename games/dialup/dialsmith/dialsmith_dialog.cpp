/*
 * Supplies Dialsmith's layout, checks and actions to ModemChooser. Prepare attaches the extra
 * lists, checks the system, imports the entries and then fills the list of dialers. OnOK changes
 * only the modem's name in two fixed entries, while OnListDetails shows the entry that is selected
 * in the dialers' list.
 */
#include "games/dialup/dialsmith/dialsmith_dialog.h"

#include "core/base/format.h"
#include "games/dialup/chooser/strings.h"
#include "games/dialup/common/dial_up_system.h"
#include "games/dialup/common/strings.h"
#include "games/dialup/dialsmith/entry_details.h"
#include "games/dialup/dialsmith/strings.h"
#include "platform/base/file.h"
#include "platform/base/registry_key.h"
#include "platform/frame/win_app.h"
#include "platform/lines/dialogs/line_dialogs.h"
#include "platform/lines/ras.h"
#include "platform/lines/stored_entry.h"

namespace games::dialup {
namespace {

using namespace layout;

constexpr std::size_t kMostDialers = 10;

// The window is 75 units high and the test area starts at 82, so it exists and works but isn't
// seen.
const DialogTable kChooser{
    kChooserDialog,
    "",
    DialogOptions{.width = 275, .height = 75},
    Custom{kModemGroup, "Button", "", BS_GROUPBOX}.At(7, 4, 205, 65),
    Label{kExplanation, ""}.At(13, 15, 194, 34),
    Combo{kModemList}.Sorted().At(13, 51, 193, 80),
    Button{IDOK, "OK"}.Default().At(218, 8, 50, 14),
    Button{IDCANCEL, "Cancel"}.At(218, 26, 50, 14),
    Label{"Dialer"}.At(7, 84, 30, 8),
    Combo{kDialerList}.At(40, 82, 172, 80),
    List{kDetailsList}.At(7, 100, 205, 114),
    Button{kTestButton, "Test"}.At(218, 82, 50, 14),
    Button{kNewEntryButton, "Button1"}.At(218, 100, 50, 14),
};

}  // namespace

const MessageMap& DialsmithDialog::Messages() {
  // The base's map is named explicitly, since a virtual call would come back here. It keeps the
  // system menu's command working.
  static const MessageMap map{ModemChooser::Messages(),
                              {
                                  OnCommand(kTestButton, &DialsmithDialog::OnListDetails),
                                  OnControl(kDialerList, CBN_SELCHANGE, &DialsmithDialog::OnListDetails),
                                  OnCommand(kNewEntryButton, &DialsmithDialog::OnNewEntry),
                              }};
  return map;
}

ModemChooser::Start DialsmithDialog::Prepare() {
  // Both lists are attached before any check can return, because the handlers use them whenever
  // the window stays open.
  dialers_.SubclassDlgItem(kDialerList, m_hWnd);
  details_.SubclassDlgItem(kDetailsList, m_hWnd);
  if (!SetCurrentDirectory(ProgramFolder())) {
    ::MessageBox(0, ProgramFolder(), LoadString(text::kCannotChangePath), MB_ICONERROR);
    return Start::kStayOpen;
  }
  if (!HasDialUpAdapter()) {
    AfxMessageBox(LoadString(text::kNoDialUpNetworking));
    return Start::kClose;
  }
  if (!FillModems()) {
    AfxMessageBox(LoadString(text::kTellAboutModem));
    // Offers to install a modem, but the dialog closes all the same: the list isn't filled again.
    InstallModem(0);
    return Start::kClose;
  }
  if (!FindDialersFile()) return Start::kClose;
  if (!ImportDialersFile()) return Start::kStayOpen;
  // After the import, so that the entries which it brought are listed too.
  FillDialers();
  return Start::kReady;
}

void DialsmithDialog::FillDialers() {
  std::vector<std::string> names;
  // Above the limit nothing is listed: 10 entries all appear, 11 leave the list empty.
  if (RasEnumEntriesA(&names) != ERROR_SUCCESS || names.size() > kMostDialers) return;
  for (const std::string& name : names) dialers_.AddString(name);
}

void DialsmithDialog::OnOK() {
  for (const std::string entry : {"Tessaril", "KX Tandry"}) {
    // Without the phone book's key no entry can be changed, so one message is enough and the loop
    // ends. The dialog still closes.
    if (!RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey)) {
      AfxMessageBox(core::FormatRes(text::kFailedToFetch, entry));
      break;
    }
    ReportEntryError(entry, SetEntryModem(entry, ChosenModem()));
  }
  EndDialog(IDOK);
}

void DialsmithDialog::OnListDetails() {
  // Cleared before the check, so that no details of an earlier entry remain when none is selected.
  details_.ResetContent();
  const std::string entry = dialers_.GetLBText(dialers_.GetCurSel());
  if (entry.empty()) {
    AfxMessageBox(LoadString(text::kSelectADialer));
    return;
  }
  for (const std::string& line : EntryDetails(entry)) details_.AddString(line);
}

void DialsmithDialog::OnNewEntry() { RasCreatePhonebookEntryA(0); }

}  // namespace games::dialup
