/*
 * Offers the list of the two modes and words the totals of the selection. A choice in the list
 * goes out through the callback given to Create, and the ledger's state comes back in through
 * ShowTotals, which sets both the list and the panes. Create has to come first, because the other
 * methods use the list that it makes.
 */
#include "duvariv/costs/windows/call_status_bar.h"

#include "core/base/format.h"
#include "duvariv/costs/windows/call_texts.h"
#include "duvariv/costs/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr unsigned kShownList = 2810, kStatusBar = 0xE811;

// With nothing selected the mode decides which phrase carries the zero: summaries in kSummaries,
// calls otherwise.
std::string DescribeSelection(const SelectionTotals& totals, ShownMode mode) {
  const std::string calls = FormatRes(text::kSelectedCalls, totals.calls);
  const std::string summaries = FormatRes(text::kSelectedSummaries, totals.summaries);
  if (totals.calls && totals.summaries) return calls + LoadString(text::kSelectedBoth) + summaries;
  return totals.summaries || mode == ShownMode::kSummaries ? summaries : calls;
}

}  // namespace

const MessageMap& CallStatusBar::Messages() {
  // A cancelled list reports too, so that the owner can take the focus back from it.
  static const MessageMap map{PaneStatusBar::Messages(),
                              {OnControl(kShownList, CBN_SELENDOK, &CallStatusBar::OnChosen),
                               OnControl(kShownList, CBN_SELENDCANCEL, &CallStatusBar::OnChosen)}};
  return map;
}

bool CallStatusBar::Create(HWND frame, std::function<void(ShownMode)> on_chosen) {
  on_chosen_ = std::move(on_chosen);
  if (!PaneStatusBar::Create(frame, kPanes, CBRS_BOTTOM, kStatusBar) ||
      !AddComboBox(shown_, CBS_DROPDOWNLIST, kShownList))
    return false;
  // The order has to match ShownMode, whose values are cast to list indexes and back.
  for (const unsigned choice : {text::kShowDetail, text::kShowSummary}) shown_.AddString(LoadString(choice));
  SetPaneFromRes(kShowLabel, SBPS_NOBORDERS, {text::kShowLabel});
  SetPaneFromRes(kTotalLabel, SBPS_NOBORDERS, {text::kTotalLabel});
  SetPaneFromRes(kCostLabel, SBPS_NOBORDERS, {text::kCostLabel});
  SetPaneFromRes(kSelectionLabel, SBPS_NOBORDERS, {text::kSelectionLabel});
  SetPane(kSelection, SBPS_STRETCH, {""});
  SizePaneToText(kShown, shown_, LoadString(text::kShowSummary));
  return true;
}

void CallStatusBar::ShowTotals(const CallLedger& ledger) {
  const SelectionTotals totals = ledger.Totals();
  // While the list is dropped down its selection belongs to the user and is left alone.
  if (!shown_.SendMessage(CB_GETDROPPEDSTATE)) shown_.SetCurSel(static_cast<int>(ledger.mode()));
  SetPane(kTotal, SBPS_RIGHT, {FormatTotalDuration(totals.duration), "0000:00:00"});
  SetPane(kCost, SBPS_RIGHT, {FormatCost(totals.cost, totals.is_lower_bound), "0000.000"});
  SetPaneText(kSelection, DescribeSelection(totals, ledger.mode()));
}

void CallStatusBar::DropList() {
  shown_.SendMessage(CB_SHOWDROPDOWN, false);
  shown_.SetFocus();
  shown_.SendMessage(CB_SHOWDROPDOWN, true);
}

// Other panes show "&" as it is.
void CallStatusBar::DrawPane(HDC dc, const Pane& pane, const RECT& place) {
  if (&pane != &GetPaneInfo(kShowLabel)) return PaneStatusBar::DrawPane(dc, pane, place);
  // The base class gets the style without the text. DrawText then draws the text and, without
  // DT_NOPREFIX, turns "&S" into an underlined S.
  PaneStatusBar::DrawPane(dc, {.style = pane.style}, place);
  RECT area = place;
  DrawText(dc, pane.text, &area, DT_SINGLELINE | DT_VCENTER | DT_CENTER);
}

void CallStatusBar::OnChosen() {
  // The index is -1 when nothing is chosen, which is no mode.
  if (shown_.GetCurSel() >= 0) on_chosen_(static_cast<ShownMode>(shown_.GetCurSel()));
}

}  // namespace duvariv
