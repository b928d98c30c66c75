/*
 * Runs the dialog that stores a modem and the place to dial from. InstallModem passes the address
 * of the first name through lparam to Procedure, which fills the fields at WM_INITDIALOG, copies
 * in the details of a modem chosen from the list, and on OK lets Store check and write everything.
 * The fields themselves are the only state between messages. OK closes the dialog only after Store
 * has succeeded, so IDOK as the result means that the modem was stored.
 */
#include "platform/base/file.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/lines/dialogs/field_checks.h"
#include "platform/lines/dialogs/line_dialogs.h"
#include "platform/lines/dialogs/strings.h"
#include "platform/lines/location.h"
#include "platform/lines/modem_driver.h"

namespace {

using namespace layout;

enum : unsigned { kInstallModemDialog = 35300, kName = 101, kDevice, kLinkCommand, kCountry, kAreaCode, kOutside };

constexpr int kLabelWidth = 15;  // of both groups, so that their fields stand in one line

const DialogTable kInstallModem{
    kInstallModemDialog,
    "Install Modem",
    Group{"Modem", Row{Label{"&Name:"}.Width(kLabelWidth), Combo{kName}.Editable()},
          Row{Label{"&Device:"}.Width(kLabelWidth), Edit{kDevice}},
          Row{Label{"&Link command:"}.Width(kLabelWidth), Edit{kLinkCommand}.Width(56)},
          Label{"Without a link command, traffic takes the existing network during a call."}},
    Group{"Dialling Properties: where you are calling from",
          Row{Label{"&Country code:"}.Width(kLabelWidth), Edit{kCountry}.Width(10)},
          Row{Label{"&Area code:"}.Width(kLabelWidth), Edit{kAreaCode}.Width(10)},
          Row{Label{"&Outside line:"}.Width(kLabelWidth), Edit{kOutside}.Width(10)}},
    Buttons{IDOK, IDCANCEL},
};

void Fill(HWND dialog, const std::string& name) {
  for (const ModemInfo& modem : InstalledModems())
    SendDlgItemMessage(dialog, kName, CB_ADDSTRING, 0, LPARAM(modem.name.c_str()));
  SendDlgItemMessage(dialog, kName, CB_LIMITTEXT, kLongestModemName);
  SetDlgItemText(dialog, kName, name);
  SendDlgItemMessage(dialog, kCountry, EM_LIMITTEXT, kCountryCodeDigits);
  SendDlgItemMessage(dialog, kAreaCode, EM_LIMITTEXT, kAreaCodeDigits);
  SetDlgItemText(dialog, kLinkCommand, kDefaultLinkCommand);
  if (const std::optional<DiallingLocation> here = GetDiallingLocation()) {
    SetDlgItemInt(dialog, kCountry, int(here->country));
    SetDlgItemText(dialog, kAreaCode, here->area_code);
    SetDlgItemText(dialog, kOutside, here->outside_access);
  }
}

void ShowChosenModem(HWND dialog) {
  const std::vector<ModemInfo> modems = InstalledModems();
  // Without a selection CB_GETCURSEL gives -1, which becomes the largest size_t and fails the
  // range check. The index is used on a list read anew, so Fill must add the names in the order of
  // InstalledModems.
  const auto chosen = std::size_t(SendDlgItemMessage(dialog, kName, CB_GETCURSEL));
  if (chosen >= modems.size()) return;
  SetDlgItemText(dialog, kDevice, modems[chosen].device);
  SetDlgItemText(dialog, kLinkCommand, modems[chosen].link_command);
}

bool Store(HWND dialog) {
  const std::string name = FieldText(dialog, kName), device = FieldText(dialog, kDevice);
  // An empty or unreadable country becomes 0, which stands for "no location given" in the checks
  // below.
  const DiallingLocation here{DWORD(GetDlgItemInt(dialog, kCountry).value_or(0)), FieldText(dialog, kAreaCode),
                              FieldText(dialog, kOutside)};
  if (name.empty()) return Refuse(dialog, kName, text::kModemNameMissing);
  // For a missing path GetFileAttributes returns INVALID_FILE_ATTRIBUTES, in which all bits are
  // set, so the one test for the directory bit refuses missing files and folders alike.
  if (!device.starts_with('/') || GetFileAttributes(device) & FILE_ATTRIBUTE_DIRECTORY)
    return Refuse(dialog, kDevice, text::kModemDeviceMissing);
  for (unsigned field : {kCountry, kAreaCode})
    if (!HoldsOnlyDigits(dialog, field)) return Refuse(dialog, field, text::kCodeNotDigits);
  // The location may be left out as a whole, but an area code or an outside line without a country
  // is refused.
  if (here.country == 0 && !(here.area_code + here.outside_access).empty())
    return Refuse(dialog, kCountry, text::kCodeNotDigits);
  if (!here.outside_access.empty() && !IsDialable(here.outside_access))
    return Refuse(dialog, kOutside, text::kPrefixNotDialable);
  // The order matters: the location is written only after the modem was stored, and with country 0
  // the stored location stays as it was.
  if (!AddModem(name, device, FieldText(dialog, kLinkCommand)) || (here.country != 0 && !SetDiallingLocation(here)))
    return Refuse(dialog, kName, text::kModemNotStored);
  return true;
}

LRESULT Procedure(HWND dialog, UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_INITDIALOG) return Fill(dialog, *reinterpret_cast<const std::string*>(lparam)), 1;
  if (message != WM_COMMAND) return 0;
  const unsigned id = LOWORD(wparam);
  if (id == kName && HIWORD(wparam) == CBN_SELCHANGE) ShowChosenModem(dialog);
  // When Store refuses, the dialog stays open with what was typed.
  if (id == IDCANCEL || (id == IDOK && Store(dialog))) EndDialog(dialog, id);
  return 1;
}

}  // namespace

bool InstallModem(HWND owner, const std::string& name) {
  return DialogBox(kInstallModem, owner, Procedure, LPARAM(&name)) == IDOK;
}
