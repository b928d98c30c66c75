// The status bar of the call cost window: it switches between calls and summaries, and totals the selection.
#pragma once

#include <functional>

#include "duvariv/costs/ledger/call_ledger.h"
#include "uikit/bars/pane_status_bar.h"

namespace duvariv {

class CallStatusBar : public PaneStatusBar {
 public:
  enum PaneIndex { kShowLabel, kShown, kTotalLabel, kTotal, kCostLabel, kCost, kSelectionLabel, kSelection, kPanes };

  // `on_chosen` is called whenever the user has finished with the list, changed or not.
  bool Create(HWND frame, std::function<void(ShownMode)> on_chosen);
  void ShowTotals(const CallLedger& ledger);
  void DropList();
  const MessageMap& Messages() override;

 private:
  void DrawPane(HDC dc, const Pane& pane, const RECT& place) override;
  void OnChosen();

  CComboBox shown_;
  std::function<void(ShownMode)> on_chosen_;
};

}  // namespace duvariv
