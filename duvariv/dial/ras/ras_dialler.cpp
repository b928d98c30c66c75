/*
 * Answers the program's requests about modems and phone book entries from the modem records and
 * remote access, and hands the calls themselves to a RasController. Start comes first: it settles
 * which Windows family the program behaves for, prepares the adapter and the script module, and
 * only then makes this object the configuration's dialler. Lookups answer with an empty value on
 * failure, and most of the work that a user asked for reports its errors in an alert.
 */
#include "duvariv/dial/ras/ras_dialler.h"

#include "duvariv/dial/ras/modem_records.h"
#include "duvariv/dial/ras/phone_book.h"
#include "duvariv/dial/ras/ras_controller.h"
#include "duvariv/dial/ras/strings.h"
#include "platform/base/resources.h"
#include "platform/base/version.h"
#include "platform/lines/dialogs/line_dialogs.h"
#include "platform/lines/modem_driver.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

void RasDialler::Start() {
  constexpr OSVERSIONINFO kVersion98{4, 10, 1998, VER_PLATFORM_WIN32_WINDOWS};
  // Without System=NT the program takes the system for Windows 98. Case doesn't matter, so "nt"
  // counts too.
  const bool is_nt = EqualsNoCase(configuration_.settings().GetString("ACCESS", "", "System"), "NT");
  SetReportedVersion(is_nt ? OSVERSIONINFO() : kVersion98);
  InstallDialUpAdapter();
  outside::RegisterSmm();
  // A plain pointer that owns nothing: it must be cleared or replaced before this dialler is
  // destroyed.
  configuration_.dialler = this;
}

// ---- Modems

std::vector<std::string> RasDialler::ListModems() {
  std::vector<std::string> names;
  for (const ModemRecord& modem : ListModemRecords()) names.push_back(modem.name);
  return names;
}

bool RasDialler::InstallModem(HWND owner) { return ::InstallModem(owner); }

// True only if the user chose to install and the installation then succeeded. The other way out,
// which differs by caller, is merely named in the text.
bool RasDialler::OfferToInstall(HWND owner, const std::string& missing, OtherWay other_way) {
  const unsigned advice = other_way == OtherWay::kSelectModem ? text::kInstallOrSelect : text::kInstallOrEdit;
  const std::string question =
      FormatRes(text::kMissingModemName, missing) + FormatRes(text::kYouCanInstall, LoadString(advice));
  return AlertChoiceId(owner, MB_ICONEXCLAMATION, true, text::kModemDriverNotFound, question,
                       text::kInstallModemButton) == kAlertFirst &&
         ::InstallModem(owner, missing);
}

bool RasDialler::CanRunBuiltInScript() { return !IsNtFamily(); }

std::optional<ModemDevice> RasDialler::EntryDevice(HWND owner, ConnectionEntry& connection) {
  RASENTRY record;
  if (const DWORD error = RasGetEntryPropertiesA(connection.name, &record)) {
    ReportRasError(owner, error, FormatRes(text::kPreparingEntry, connection.name));
    return std::nullopt;
  }
  const std::string& name = record.szDeviceName;
  std::optional<ModemRecord> modem = FindModemRecord(name);
  // The usual case: the entry's modem has a record, and no question is asked.
  if (modem) return ModemDevice{name, modem->port};

  const Oddity oddity = AskAboutOddity(owner, connection, text::kNoModemDriver);
  // The user accepts a device without a record, so the answer carries no port. It counts only if
  // the connection could be saved; otherwise the method ends with no device.
  if (oddity == Oddity::kAccepted && connection.Save(configuration_)) return ModemDevice{name};
  // Offers again until a modem of exactly this name exists or the user gives up. One installed
  // under another name doesn't help, because the entry still asks for the old one.
  while (oddity == Oddity::kToFix && OfferToInstall(owner, name, OtherWay::kEditConnection))
    if ((modem = FindModemRecord(name))) return ModemDevice{name, modem->port};
  return std::nullopt;
}

// ---- The phone book

bool RasDialler::IsValidEntryName(std::string_view name) { return RasValidateEntryNameA(name) != ERROR_INVALID_NAME; }

std::optional<DialUpEntry> RasDialler::FindEntry(std::string_view name) {
  RASENTRY record;
  bool uses_built_in_script = false;
  if (EntryKind(name, uses_built_in_script) != ERROR_SUCCESS || RasGetEntryPropertiesA(name, &record) != ERROR_SUCCESS)
    return std::nullopt;
  return DialUpEntry{record.szDeviceName, EntryDescription(record), uses_built_in_script};
}

std::string RasDialler::DialUpEntryName(HWND owner, unsigned index) {
  std::vector<std::string> names;
  // The index is tried before the error is looked at. The error is reported only when there is no
  // such name, and a clean enumeration that is too short becomes
  // ERROR_CANNOT_FIND_PHONEBOOK_ENTRY.
  const DWORD error = RasEnumEntriesA(&names);
  if (index < names.size()) return names[index];
  ReportRasError(owner, error ? error : DWORD{ERROR_CANNOT_FIND_PHONEBOOK_ENTRY}, LoadString(text::kFindingEntry));
  return {};
}

bool RasDialler::CreateOrUpdateEntry(HWND owner, const ConnectionEntry& connection, const DialUpEntry& entry) {
  RASENTRY record;
  // An existing record is the starting point, so settings that FillEntry doesn't touch survive an
  // update. Only a new one takes its name servers from the settings, under the provider named in
  // the script's header.
  if (RasGetEntryPropertiesA(connection.name, &record) != ERROR_SUCCESS) {
    ScriptUser nobody;
    const auto header = ScriptFile(configuration_, connection.access_script, nobody).Compile(RunMode::kHeader);
    record = CreateEntry(configuration_, header ? header->provider : "");
  }
  FillEntry(record, connection.country, entry);
  // A number that can't be dialled never reaches the phone book, but is reported like an error of
  // remote access.
  DWORD error =
      IsDialable(entry.number) ? RasSetEntryPropertiesA(connection.name, record) : DWORD{ERROR_BAD_PHONE_NUMBER};
  // Must follow the write above, because SetServerType reads the stored entry and changes it in
  // place.
  if (error == ERROR_SUCCESS) error = SetServerType(connection.name, entry.uses_built_in_script);
  if (error != ERROR_SUCCESS) ReportRasError(owner, error, FormatRes(text::kCreatingEntry, connection.name));
  return error == ERROR_SUCCESS;
}

void RasDialler::DeleteEntry(std::string_view name) {
  // Validating a name answers ERROR_ALREADY_EXISTS if it is in the phone book, so deleting a
  // missing entry passes silently.
  if (RasValidateEntryNameA(name) != ERROR_ALREADY_EXISTS) return;
  if (const DWORD error = RasDeleteEntryA(name))
    ReportRasError(GetActiveWindow(), error, FormatRes(text::kDeletingEntry, name));
}

std::unique_ptr<DialController> RasDialler::MakeController(const CallOrder& order) {
  return std::make_unique<RasController>(configuration_, calls_, line_state_, order);
}

}  // namespace duvariv
