// The document of the call cost window: the ledger, and the questions and dialogs around each change of it.
#pragma once

#include <functional>
#include <optional>

#include "duvariv/costs/ledger/call_ledger.h"
#include "duvariv/costs/windows/call_colors.h"
#include "duvariv/shell/documents/id_document.h"
#include "duvariv/shell/documents/window_menu_entry.h"

namespace duvariv {

class CallcostDoc : public IdDocument {
 public:
  enum Hint : LPARAM { kRowsWillChange = 1, kRowsChanged, kLooksChanged };  // to the view

  CallcostDoc();
  ~CallcostDoc() override;  // saves, if the user may administrate
  const MessageMap& Messages() override;

  bool SaveModified() override;

  // Returns the number of calls that expired.
  std::size_t Open();
  // Tells the user of faults in the tariffs, and how many calls have expired.
  static void ShowReports(HWND owner, std::size_t expired = 0);

  const CallLedger& ledger() const { return ledger_; }
  const CallColors& colors() const { return colors_; }
  static std::string NameOfSeat(std::uint16_t seat);

  void SetShownMode(ShownMode mode);
  void ToggleSort(SortKey key);

 private:
  void Change(const std::function<void()>& change);
  void ChangeCalls(const std::function<void()>& change);  // for the user's own changes, which are to be kept
  void AddCall(const CallRecord& call);
  void SaveSettings() const;
  HWND window() const;
  bool Confirm(unsigned title, const std::string& question) const;
  std::optional<std::string> ChooseFile(unsigned title, bool saves) const;

  void OnSave();
  void OnDiscard();
  void OnImport();
  void OnExport();
  void OnSelect(UINT command);
  void OnSummarise();
  void OnDeleteSelected();
  void OnDeleteUpTo();
  void OnChangeCarrier();
  void OnConnectionCarriers();
  void OnSubtotals();
  void OnExpiry();
  void OnDelays();
  void OnSort(UINT command);
  void OnReverse();
  void OnColors();
  bool IsEnabled(unsigned command) const;
  void OnUpdateCommand(CCmdUI& ui) { ui.Enable(IsEnabled(ui.m_nID)); }
  void OnUpdateSort(CCmdUI& ui);
  void OnUpdateReverse(CCmdUI& ui) { ui.SetCheck(ledger_.settings().reverse); }

  CallLedger ledger_;
  CallColors colors_;
  std::optional<WindowMenuEntry> entry_;  // once it is open
  bool will_lose_changes_ = false;        // the user may not save them, and hasn't been told yet
};

}  // namespace duvariv
