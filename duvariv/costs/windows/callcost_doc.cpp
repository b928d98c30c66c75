/*
 * Carries out the commands of the call cost window on its ledger. A change of rows runs inside
 * Change, which tells the views before and after it, so that they can note their place and find it
 * again. Edits of the calls by the user go through ChangeCalls, which also notes whether they can
 * be saved, and SaveModified warns on that ground. Open has to run before the window is of use: it
 * asks to be told of ended calls, loads the ledger and enters the window in the menu, and the
 * destructor saves only after that.
 */
#include "duvariv/costs/windows/callcost_doc.h"

#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/busy_cursor.h"
#include "duvariv/commands.h"
#include "duvariv/costs/ledger/call_exchange.h"
#include "duvariv/costs/windows/call_columns.h"
#include "duvariv/costs/windows/cost_dialogs.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "platform/frame/frame_wnd.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/views/xfile_dialog.h"

namespace duvariv {
namespace {

SortKey SortKeyOf(unsigned command) {
  // A command that belongs to no column gives kTimeOfDay.
  const CallColumn* column = std::ranges::find(kCallColumns, command, &CallColumn::sort_command);
  return column == std::end(kCallColumns) ? SortKey::kTimeOfDay : column->key;
}

ProfileFile& Settings() { return GetConfiguration().settings(); }

// The messages and progress boxes of code without windows go to the main window unless they are led elsewhere.
void WithOwnAlerts(HWND owner, const std::function<void()>& work) {
  // The earlier owner is put back afterwards, so one such call may run inside another.
  const HWND usual = GetDefaultAlertOwner();
  SetDefaultAlertOwner(owner);
  work();
  SetDefaultAlertOwner(usual);
}

}  // namespace

const MessageMap& CallcostDoc::Messages() {
  using Self = CallcostDoc;
  // The ranges rest on the numeric order of the command ids. A command with an id between
  // kDiscardChanges and kDiallingDelays is put to IsEnabled without being named here.
  static const MessageMap map{
      IdDocument::Messages(),
      {
          OnCommand(command::kSaveCalls, &Self::OnSave),
          OnCommand(command::kImportCalls, &Self::OnImport),
          OnCommand(command::kExportCalls, &Self::OnExport),
          OnCommand(command::kDiscardChanges, &Self::OnDiscard),
          OnCommandRange(command::kSelectAllCalls, command::kInvertSelection, &Self::OnSelect),
          OnCommand(command::kSummariseCalls, &Self::OnSummarise),
          OnCommand(command::kDeleteSelectedCalls, &Self::OnDeleteSelected),
          OnCommand(command::kDeleteCallsUpTo, &Self::OnDeleteUpTo),
          OnCommand(command::kChangeCarrier, &Self::OnChangeCarrier),
          OnCommand(command::kConnectionCarriers, &Self::OnConnectionCarriers),
          OnCommand(command::kSubtotals, &Self::OnSubtotals),
          OnCommand(command::kCallExpiry, &Self::OnExpiry),
          OnCommand(command::kDiallingDelays, &Self::OnDelays),
          OnCommandRange(command::kSortByDate, command::kSortByState, &Self::OnSort),
          OnCommand(command::kReverseOrder, &Self::OnReverse),
          OnCommand(command::kWindowColors, &Self::OnColors),
          OnUpdate(command::kSaveCalls, &Self::OnUpdateCommand),
          OnUpdateRange(command::kDiscardChanges, command::kDiallingDelays, &Self::OnUpdateCommand),
          OnUpdateRange(command::kSortByDate, command::kSortByState, &Self::OnUpdateSort),
          OnUpdate(command::kReverseOrder, &Self::OnUpdateReverse),
      }};
  return map;
}

// ---- Opening and closing

CallcostDoc::CallcostDoc()
    : IdDocument(kCostSection), ledger_(GetCallLog(), GetTariffs(), NameOfSeat), colors_(Settings()) {}

CallcostDoc::~CallcostDoc() {
  // The notice holds a pointer to this document, so it has to go before the members do.
  GetCallLog().SetEndNotice(nullptr);
  // Without an entry Open has not got as far as loading, and a save would write a ledger that was
  // never filled.
  if (!entry_ || !ledger_.MaySave()) return;
  SaveSettings();
  static_cast<void>(ledger_.Save(CallLedger::Saving::kAutomatic));
}

std::size_t CallcostDoc::Open() {
  const BusyCursor busy;
  SetTitle(LoadString(text::kCallCostsTitle));
  GetCallLog().SetEndNotice([this](const CallRecord& call) { AddCall(call); });
  // Opening computes the costs anew, whereas OnDiscard takes them as they were stored.
  ledger_.Load(CostSettings::Read(Settings()), CallLedger::Costs::kRecompute);
  static_cast<void>(ledger_.Save(CallLedger::Saving::kAutomatic));
  entry_.emplace(GetTitle(), [this] { BringToFront(); });
  // Calls expire only after the save above, so that save still has them. Their number goes back to
  // the caller, who can pass it to ShowReports.
  return ledger_.Expire(CurrentTime());
}

bool CallcostDoc::SaveModified() {
  if (!IdDocument::SaveModified()) return false;
  // The exchange clears the flag, so the warning comes once until the next change sets it again.
  // MaySave is asked afresh, as the answer may differ from the one at the time of the change. The
  // warning doesn't keep the window from closing.
  if (std::exchange(will_lose_changes_, false) && !ledger_.MaySave())
    AlertWarnId(window(), text::kCallCostsTitle, AlertRequest(text::kChangesNotKept));
  return true;
}

void CallcostDoc::ShowReports(HWND owner, std::size_t expired) {
  // With nothing expired, only the tariffs get to report.
  if (expired)
    AlertInfoId(owner, text::kExpiredTitle,
                FormatRes(expired == 1 ? text::kCallExpired : text::kCallsExpired, expired));
  WithOwnAlerts(owner, [] { GetTariffs().ShowReports(); });
}

std::string CallcostDoc::NameOfSeat(std::uint16_t seat) {
  const store::SeatTables* seats = GetConfiguration().files().installation().seats;
  // An installation without seat tables gives an empty name, for which CallTexts::User puts the
  // seat's number.
  return seats ? seats->DescribeSeat(seat) : "";
}

HWND CallcostDoc::window() const { return frame()->m_hWnd; }

void CallcostDoc::SaveSettings() const {
  ledger_.settings().Write(Settings());
  Settings().Save();
}

// ---- Changes

void CallcostDoc::Change(const std::function<void()>& change) {
  const BusyCursor busy;
  UpdateAllViews(nullptr, kRowsWillChange);
  // The change runs to its end before Change returns, so callers may capture their locals by
  // reference.
  change();
  UpdateAllViews(nullptr, kRowsChanged);
}

void CallcostDoc::ChangeCalls(const std::function<void()>& change) {
  Change(change);
  // Set afresh by each change, so a new change after the warning brings the warning back.
  will_lose_changes_ = !ledger_.MaySave();
}

// A fault in its tariff isn't shown here, in the midst of hanging up, but with the next report.
void CallcostDoc::AddCall(const CallRecord& call) {
  // This isn't an edit by the user, so it goes through Change and leads to no warning on closing.
  Change([&] { ledger_.AddCall(call); });
}

void CallcostDoc::SetShownMode(ShownMode mode) {
  // The status bar also reports a list that was closed without a new choice; the rows then stay as
  // they are.
  if (mode != ledger_.mode()) Change([&] { ledger_.SetShownMode(mode); });
}

void CallcostDoc::ToggleSort(SortKey key) {
  Change([&] { ledger_.ToggleSort(key); });
}

void CallcostDoc::OnSort(UINT command) {
  Change([&] { ledger_.SortBy(SortKeyOf(command)); });
}

void CallcostDoc::OnReverse() {
  Change([&] { ledger_.ReverseOrder(); });
}

void CallcostDoc::OnSelect(UINT command) {
  // A command other than kSelectAllCalls inverts each row. No row moves, so the views are only
  // told to repaint.
  for (CallRecord* row : ledger_.rows()) row->selected = command == command::kSelectAllCalls || !row->selected;
  UpdateAllViews(nullptr, kLooksChanged);
}

bool CallcostDoc::Confirm(unsigned title, const std::string& question) const {
  return AlertAskId(window(), title, question) == IDYES;
}

void CallcostDoc::OnSummarise() {
  // The limit is the end of the day, so that the day is summarised as a whole. If the earliest
  // selected row starts on the 3rd at 10:15, the limit is the end of the 3rd, while OnDeleteUpTo
  // would take 10:15 itself.
  const TimeValue moment = EndOfDay(ledger_.EarliestSelected()->LocalStart());
  if (Confirm(text::kSummariseTitle, FormatRes(text::kAskSummarise, moment.FormatDate(true, 0))))
    ChangeCalls([&] { ledger_.SummariseUpTo(moment); });
}

void CallcostDoc::OnDeleteUpTo() {
  const TimeValue moment = ledger_.EarliestSelected()->LocalStart();
  if (Confirm(text::kDeleteCallsTitle, FormatRes(text::kAskDeleteUpTo, moment.FormatLong(0))))
    ChangeCalls([&] { ledger_.DeleteUpTo(moment); });
}

void CallcostDoc::OnDeleteSelected() {
  if (Confirm(text::kDeleteCallsTitle, LoadString(text::kAskDeleteSelected)))
    ChangeCalls([&] { ledger_.DeleteSelected(); });
}

void CallcostDoc::OnChangeCarrier() {
  CarrierTable& carriers = GetCallLog().carriers();
  // Summaries are passed over, so the dialog starts with the carrier of the first selected call.
  // There has to be one, since the result of the search is dereferenced at once.
  const CallRecord* first =
      *std::ranges::find_if(ledger_.rows(), [](const CallRecord* row) { return row->selected && row->IsCall(); });
  const std::optional<std::string> chosen =
      ChooseCarrier(window(), text::kCarrierOfRecordsTitle, carriers.NameOf(first->carrier));
  if (!chosen) return;
  // The name may be new to the table, so it is added only now that the user has settled on it.
  ChangeCalls([&] { ledger_.ChangeCarrier(carriers.FindOrAdd(*chosen)); });
  ShowReports(window());
}

// ---- Files

void CallcostDoc::OnSave() {
  const BusyCursor busy;
  // The settings are written even if the ledger has nothing to save.
  SaveSettings();
  static_cast<void>(ledger_.Save(CallLedger::Saving::kAskedFor));
}

void CallcostDoc::OnDiscard() {
  // The user gives the changes up knowingly, so closing the window has nothing to warn of.
  will_lose_changes_ = false;
  Change([&] { ledger_.Load(CostSettings::Read(Settings()), CallLedger::Costs::kAsStored); });
}

std::optional<std::string> CallcostDoc::ChooseFile(unsigned title, bool saves) const {
  constexpr std::string_view kPathKey = "Path";
  constexpr int kDigits = 2;
  const std::string last_folder = Settings().GetString(section(), "", kPathKey);
  XFileDialog dialog(window(), LoadString(title),
                     {.types = {kCallRecordFiles},
                      .save = saves,
                      .flags = OFN_HIDEREADONLY | (saves ? DWORD{OFN_OVERWRITEPROMPT} : DWORD{OFN_FILEMUSTEXIST})});
  if (dialog.Run({.name = saves ? DefaultFileStem(FileStem::kCalls) : "",
                  .folder = last_folder.empty() ? GetConfiguration().folder() : last_folder,
                  .digits = saves ? kDigits : 0}) == FileChoice::kCancelled)
    return std::nullopt;
  // Import and export share this key, so each starts in the folder last chosen in either. A
  // cancelled dialog leaves it alone.
  Settings().SetString(section(), "", kPathKey, dialog.GetFolder());
  Settings().Save();
  return dialog.GetPathName();
}

void CallcostDoc::OnImport() {
  const std::optional<std::string> path = ChooseFile(text::kImportFileTitle, false);
  if (!path) return;
  std::vector<CallRecord> records;
  // The file is read before ChangeCalls, so the progress box and messages come up while the rows
  // still stand, and a file that yields no records changes nothing.
  WithOwnAlerts(window(), [&] { records = ImportCallRecords(*path, GetCallLog().carriers()); });
  if (!records.empty()) ChangeCalls([&] { ledger_.Import(std::move(records)); });
  ShowReports(window());
}

void CallcostDoc::OnExport() {
  if (const std::optional<std::string> path = ChooseFile(text::kExportFileTitle, true))
    WithOwnAlerts(window(), [&] {
      static_cast<void>(ExportCallRecords(*path, ledger_.StoredRecords(), GetCallLog().carriers()));
    });
}

// ---- Settings

void CallcostDoc::OnConnectionCarriers() {
  if (RunAssociationDialog(window())) ledger_.EnablePruning();
}

void CallcostDoc::OnSubtotals() {
  // The dialog starts from the present grouping, and without a result nothing is laid out anew.
  if (auto grouping = RunSubtotalDialog(window(), ledger_.settings().grouping, ledger_.LoadSummaryPeriods()))
    Change([&] { ledger_.SetGrouping(std::move(*grouping)); });
}

void CallcostDoc::OnExpiry() {
  const std::optional<Expiry> expiry = RunExpiryDialog(window(), ledger_.settings().expiry);
  if (!expiry) return;
  ledger_.SetExpiry(*expiry);
  // The new limit takes effect at once and not only at the next opening. The count is filled in by
  // the lambda and is ready for the report when Change returns.
  std::size_t expired = 0;
  Change([&] { expired = ledger_.Expire(CurrentTime()); });
  ShowReports(window(), expired);
}

void CallcostDoc::OnDelays() { RunDelayDialog(window()); }

void CallcostDoc::OnColors() {
  if (colors_.Choose(window(), Settings())) UpdateAllViews(nullptr, kLooksChanged);
}

// ---- What can be chosen

bool CallcostDoc::IsEnabled(unsigned command) const {
  // A command without a case here is enabled. OnSummarise, OnDeleteUpTo and OnChangeCarrier rely
  // on their cases, because they use the selected row without testing that there is one.
  switch (command) {
    case command::kSaveCalls:
      // A damaged log can be saved even when the ledger itself has no changes.
      return ledger_.MaySave() && (ledger_.is_changed() || GetCallLog().is_damaged());
    case command::kDiscardChanges:
      return ledger_.is_changed();
    case command::kSummariseCalls:
    case command::kDeleteCallsUpTo:
      return ledger_.EarliestSelected();
    case command::kDeleteSelectedCalls: {
      const SelectionTotals selected = ledger_.Totals();
      return selected.calls || selected.summaries;
    }
    case command::kChangeCarrier:
      return ledger_.Totals().calls;
    case command::kConnectionCarriers:
    case command::kCallExpiry:
    case command::kDiallingDelays:
      return GetUserRights().Has(kAdministrateDuvariv);
  }
  return true;
}

void CallcostDoc::OnUpdateSort(CCmdUI& ui) {
  const SortKey key = SortKeyOf(ui.m_nID);
  // A summary covers a period and has no call state or time of day to sort by, so these two orders
  // are open only while calls are shown.
  ui.Enable(ledger_.mode() == ShownMode::kCalls || (key != SortKey::kState && key != SortKey::kTimeOfDay));
  ui.SetCheck(key == ledger_.settings().sort);
}

}  // namespace duvariv
