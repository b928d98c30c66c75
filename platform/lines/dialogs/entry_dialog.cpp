#include "platform/dialogs/dialog_table.h"
#include "platform/lines/dialogs/field_checks.h"
#include "platform/lines/dialogs/line_dialogs.h"
#include "platform/lines/dialogs/strings.h"
#include "platform/lines/modem_driver.h"
#include "platform/lines/ras.h"
#include "platform/lines/strings.h"

namespace {

using namespace layout;

enum : unsigned {
  kEntryDialog = 35301,
  kName = 101,
  kCountry,
  kAreaCode,
  kNumber,
  kModem,
  kInstall,
  kTcpIp,
  kNetBeui,
  kIpx,
  kGateway,
  kHeaderCompression,
  kCompression
};

const DialogTable kEntry{
    kEntryDialog,
    "Dial-Up Connection",
    Row{Label{"&Name:"}, Edit{kName}.Width(40)},
    Row{Label{"&Country code:"}, Edit{kCountry}.Width(10)},
    Row{Label{"&Area code:"}, Edit{kAreaCode}.Width(10)},
    Row{Label{"&Phone number:"}, Edit{kNumber}.Width(24)},
    Row{Label{"&Modem:"}, Combo{kModem}, Button{kInstall, "&Install..."}},
    Group{"Server Types", Row{Check{kTcpIp, "&TCP/IP"}, Check{kNetBeui, "Net&BEUI"}, Check{kIpx, "IP&X"}},
          Check{kGateway, "Use the other computer as default &gateway"},
          Check{kHeaderCompression, "Compress IP &headers"}, Check{kCompression, "Compress &data"}},
    Buttons{IDOK, IDCANCEL},
};

struct Flag {
  unsigned box;
  DWORD RASENTRY::*field;
  DWORD bit;
};
constexpr Flag kFlags[] = {
    {kTcpIp, &RASENTRY::dwfNetProtocols, RASNP_Ip},
    {kNetBeui, &RASENTRY::dwfNetProtocols, RASNP_NetBEUI},
    {kIpx, &RASENTRY::dwfNetProtocols, RASNP_Ipx},
    {kGateway, &RASENTRY::dwfOptions, RASEO_RemoteDefaultGateway},
    {kHeaderCompression, &RASENTRY::dwfOptions, RASEO_IpHeaderCompression},
    {kCompression, &RASENTRY::dwfOptions, RASEO_SwCompression},
};
constexpr WPARAM kNumberDigits = 47;

void SetBit(DWORD* bits, DWORD bit, bool on) { *bits = on ? *bits | bit : *bits & ~bit; }

class EntryDialog {
 public:
  // An empty name makes a new entry.
  EntryDialog(std::string_view name, RASENTRY entry) : name_(name), entry_(std::move(entry)) {}

  DWORD Run(HWND owner) {
    DialogBox(kEntry, owner, [this](HWND dialog, UINT message, WPARAM wparam, LPARAM) -> LRESULT {
      dialog_ = dialog;
      if (message == WM_INITDIALOG) Fill();
      if (message == WM_COMMAND) OnCommand(LOWORD(wparam));
      return message == WM_INITDIALOG || message == WM_COMMAND;
    });
    return result_;
  }

 private:
  void Fill() {
    SetDlgItemText(dialog_, kName, name_);
    EnableWindow(GetDlgItem(dialog_, kName), name_.empty());
    SendDlgItemMessage(dialog_, kCountry, EM_LIMITTEXT, kCountryCodeDigits);
    SendDlgItemMessage(dialog_, kAreaCode, EM_LIMITTEXT, kAreaCodeDigits);
    SendDlgItemMessage(dialog_, kNumber, EM_LIMITTEXT, kNumberDigits);
    if (entry_.dwCountryCode != 0) SetDlgItemInt(dialog_, kCountry, int(entry_.dwCountryCode));
    SetDlgItemText(dialog_, kAreaCode, entry_.szAreaCode);
    SetDlgItemText(dialog_, kNumber, entry_.szLocalPhoneNumber);
    for (const Flag& flag : kFlags) CheckDlgButton(dialog_, flag.box, (entry_.*flag.field & flag.bit) != 0);
    FillModems();
  }

  void FillModems() {
    SendDlgItemMessage(dialog_, kModem, CB_RESETCONTENT);
    for (const ModemInfo& modem : InstalledModems()) {
      const LRESULT index = SendDlgItemMessage(dialog_, kModem, CB_ADDSTRING, 0, LPARAM(modem.name.c_str()));
      if (index == 0 || modem.name == entry_.szDeviceName)
        SendDlgItemMessage(dialog_, kModem, CB_SETCURSEL, WPARAM(index));
    }
  }

  void OnCommand(unsigned id) {
    if (id == kInstall && InstallModem(dialog_)) FillModems();
    if (id == IDOK && FieldsAreGood()) Store();
    if (id == IDCANCEL) EndDialog(dialog_, IDCANCEL);
  }

  bool FieldsAreGood() const {
    if (const DWORD error = name_.empty() ? RasValidateEntryNameA(FieldText(dialog_, kName)) : 0)
      return Refuse(dialog_, kName, error == ERROR_ALREADY_EXISTS ? text::kEntryNameTaken : text::kEntryNameInvalid);
    for (unsigned field : {kCountry, kAreaCode})
      if (!HoldsOnlyDigits(dialog_, field)) return Refuse(dialog_, field, text::kCodeNotDigits);
    if (!IsDialable(FieldText(dialog_, kNumber))) return Refuse(dialog_, kNumber, text::kRasBadNumber);
    return !GetDlgItemText(dialog_, kModem).empty() || Refuse(dialog_, kModem, text::kEntryModemMissing);
  }

  void Store() {
    entry_.dwCountryID = entry_.dwCountryCode = DWORD(GetDlgItemInt(dialog_, kCountry).value_or(0));
    entry_.szAreaCode = FieldText(dialog_, kAreaCode);
    entry_.szLocalPhoneNumber = FieldText(dialog_, kNumber);
    entry_.szDeviceName = GetDlgItemText(dialog_, kModem);
    SetBit(&entry_.dwfOptions, RASEO_UseCountryAndAreaCodes, !entry_.szAreaCode.empty());
    for (const Flag& flag : kFlags) SetBit(&(entry_.*flag.field), flag.bit, IsDlgButtonChecked(dialog_, flag.box));
    result_ = RasSetEntryPropertiesA(name_.empty() ? FieldText(dialog_, kName) : name_, entry_);
    EndDialog(dialog_, IDOK);
  }

  const std::string name_;
  RASENTRY entry_;
  HWND dialog_ = 0;
  DWORD result_ = ERROR_SUCCESS;
};

}  // namespace

DWORD RasCreatePhonebookEntryA(HWND owner) { return EntryDialog({}, {}).Run(owner); }

DWORD RasEditPhonebookEntryA(HWND owner, std::string_view name) {
  RASENTRY entry;
  if (const DWORD error = RasGetEntryPropertiesA(name, &entry)) return error;
  return EntryDialog(name, std::move(entry)).Run(owner);
}
