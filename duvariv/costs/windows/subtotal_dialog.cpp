// Choosing the periods of subtotals and summaries, with the list of billing dates.
#include <algorithm>
#include <array>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/windows/cost_dialogs.h"
#include "duvariv/costs/windows/strings.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;

// The order of these ids carries meaning. The three radio buttons form a range whose position is
// cast to and from SubtotalOpt, and EnableFields walks from kDateList to kAddButton, so a control
// put between those two goes grey along with them.
enum : unsigned {
  kSubtotalDialog = 2820,
  kNoSubtotals,
  kMonthly,
  kAtBillingDates,
  kDateList,
  kDateLabel,
  kDayField,
  kMonthList,
  kYearField,
  kAddButton,
  kDeleteButton,
  kSummarisedNote,
};

const DialogTable kSubtotalTable{
    kSubtotalDialog,
    "Configure subtotals",
    Radio{kNoSubtotals, "&No automatic subtotals"},
    Radio{kMonthly, "&Monthly subtotals"},
    Radio{kAtBillingDates, "&Subtotal at billing dates"},
    Row{Label{kDateLabel, "New &billing date:"}, Edit{kDayField}.Width(4), Combo{kMonthList}.Width(8).Lines(12),
        Edit{kYearField}.Width(6), Space{}, Button{kAddButton, "&Add"}},
    Row{List{kDateList}.Style(LBS_OWNERDRAWFIXED).Lines(8), Column{Button{kDeleteButton, "&Delete"}}},
    Label{kSummarisedNote, ""}.Width(62),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Dates whose calls are summarised already are grey.
class DateList : public XListBox {
 public:
  using XListBox::XListBox;
  // Index of the first row that may be deleted. The rows before it are the past dates, so with two
  // of those it is 2.
  int first_open = 0;

 private:
  void DrawItem(const DRAWITEMSTRUCT& item) override { DrawRow(item, item.itemID >= first_open); }
};

// Works on its own copy of the grouping, which the buttons change at once. The caller sees the
// changes only if the dialog ends with IDOK.
class SubtotalDialog : public XModalDialog {
 public:
  SubtotalDialog(HWND owner, const Grouping& before, const CallPeriods& periods)
      : XModalDialog(kSubtotalDialog, owner),
        grouping(before),
        summarised_end_(periods.SummarisedEnd()),
        past_dates_(periods.summary_ends()),
        option_(*this, kNoSubtotals, static_cast<int>(before.option)) {
    // The end of the summary counts as open, since IsSummarised compares strictly, and may
    // therefore be among the billing dates too. Left in here, it could be listed twice.
    std::erase(past_dates_, summarised_end_);
    std::erase_if(grouping.billing_dates, [&](TimeValue date) { return IsSummarised(date); });
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnCommandRange(kNoSubtotals, kAtBillingDates, &SubtotalDialog::EnableFields),
                                    OnControl(kDateList, LBN_SELCHANGE, &SubtotalDialog::EnableFields),
                                    OnCommand(kAddButton, &SubtotalDialog::OnAdd),
                                    OnCommand(kDeleteButton, &SubtotalDialog::OnDelete),
                                }};
    return map;
  }

  Grouping grouping;

 private:
  static constexpr int kLongestMonth = 31, kFirstYear = 1970, kLastYear = 2099;

  // Without a summary no date is too early. A date equal to the end is still allowed.
  bool IsSummarised(TimeValue date) const { return summarised_end_.IsSet() && date < summarised_end_; }

  bool OnInitDialog() override {
    constexpr std::array kStops{12, 27, 42};
    const bool result = XModalDialog::OnInitDialog();
    const DateFields today = CurrentTime().ToLocalFields().value_or(DateFields());
    day_.SetText(std::to_string(today.day));
    for (const std::string_view name : kMonthNames) month_.AddString(std::string(name));
    // Months count from 1 and the rows of the box from 0, so March, 3, is row 2.
    month_.SetCurSel(today.month - 1);
    year_.SetText(std::to_string(today.year));
    if (summarised_end_.IsSet())
      SetDlgItemText(m_hWnd, kSummarisedNote, FormatRes(text::kSummarisedNote, summarised_end_.FormatDate(false, 0)));
    list_.tab_stops().Set(kStops, true);
    // Has to be set before Fill, which adds it to the selection. It stays right afterwards because
    // past_dates_ no longer changes.
    list_.first_open = static_cast<int>(past_dates_.size());
    Fill(std::ssize(grouping.billing_dates) - 1);
    return result;
  }

  // `selected` counts among the billing dates.
  void Fill(std::ptrdiff_t selected) {
    // Rebuilds the list with the past dates first, which is what first_open relies on. The
    // selection is cut to the last row: with 2 past dates and 3 billing dates, deleting the last
    // asks for row 4, and row 3 is chosen. With no dates at all it comes to -1, which selects
    // nothing.
    list_.ResetContent();
    for (const auto* dates : {&past_dates_, &grouping.billing_dates})
      for (const TimeValue date : *dates) list_.AddString(date.Format("\t%3!lu!\t%9\t%1!04lu!", 0));
    list_.SetCurSel(std::min(list_.first_open + static_cast<int>(selected), list_.GetCount() - 1));
    // Windows sends no LBN_SELCHANGE for a selection made by the program, so the Delete button is
    // brought up to date here.
    EnableFields();
  }

  // Runs on every change of option or selection. Without a selection GetCurSel gives -1, which is
  // below first_open, and Delete goes grey.
  void EnableFields() {
    const bool has_dates = static_cast<SubtotalOpt>(option_.GetValue()) == SubtotalOpt::kBillingDates;
    for (unsigned id = kDateList; id <= kAddButton; ++id) ::EnableWindow(GetDlgItem(id), has_dates);
    ::EnableWindow(GetDlgItem(kDeleteButton), has_dates && list_.GetCurSel() >= list_.first_open);
  }

  // Only "Add" validates: OK doesn't look at the fields.
  void GetInvalidControl(InvalidField& invalid) override {
    // Lets 31 through for any month. OnAdd then refuses a day that its month doesn't have, when
    // the date comes out unset.
    day_.RequireNumber(invalid, {text::kSubtotalsTitle, text::kDayRange, text::kDayRange, 1, kLongestMonth});
    year_.RequireNumber(invalid, {text::kSubtotalsTitle, text::kYearRange, text::kYearRange, kFirstYear, kLastYear});
  }

  void OnAdd() {
    if (!Validate()) return;
    const auto day = static_cast<int>(ParseNumber(day_.GetText())),
               year = static_cast<int>(ParseNumber(year_.GetText()));
    // The time of day is made the same for every date entered, so that the same day entered twice
    // compares equal below.
    const TimeValue date = EndOfDay(TimeValue::FromFields(year, month_.GetCurSel() + 1, day, 0, 0, 0));
    std::vector<TimeValue>& dates = grouping.billing_dates;
    if (!date.IsSet())
      return Refuse(LoadString(text::kInvalidBillingDate) +
                    FormatStr("%1!ld! %2 %3!ld!", day, month_.GetWindowText(), year));
    if (IsSummarised(date))
      return Refuse(LoadString(text::kBillingDateTooEarly) + "\n" +
                    FormatRes(text::kAlreadySummarised, summarised_end_.FormatDate(false, 0)));
    // Both searches need ascending dates. Inserting at the upper bound keeps them so, and deleting
    // doesn't disturb the order.
    if (std::ranges::binary_search(dates, date))
      return Refuse(FormatRes(text::kBillingDateTwice, date.FormatDate(false, 0)));
    const auto added = dates.insert(std::ranges::upper_bound(dates, date), date);
    Fill(added - dates.begin());
  }

  // The dates are unchanged when this is called, and the fields keep their text so that it can be
  // corrected.
  void Refuse(const std::string& reason) {
    AlertWarnId(m_hWnd, text::kSubtotalsTitle, reason);
    day_.SetFocus();
  }

  void OnDelete() {
    // Negative for a past date as well as for no selection. Otherwise it is the position in
    // billing_dates, as Fill lists them in that order.
    const int index = list_.GetCurSel() - list_.first_open;
    if (index < 0) return;
    grouping.billing_dates.erase(grouping.billing_dates.begin() + index);
    list_.SetFocus();  // the button may be about to go grey
    // The same index now belongs to the date that followed the deleted one.
    Fill(index);
  }

  void OnOK() override {
    // The dates were edited in place, so the option is all that has to be fetched from the
    // controls.
    grouping.option = static_cast<SubtotalOpt>(option_.GetValue());
    EndDialog(IDOK);
  }

  const TimeValue summarised_end_;
  std::vector<TimeValue> past_dates_;
  XRadioButton option_;
  XEdit day_{*this, kDayField, {.limit = 2, .filter = kFilterDigits}};
  XComboBox month_{*this, kMonthList};
  XEdit year_{*this, kYearField, {.limit = 4, .filter = kFilterDigits}};
  DateList list_{*this, kDateList};
};

}  // namespace

// Cancelling gives nullopt, which a caller can tell from a grouping that was confirmed unchanged.
std::optional<Grouping> RunSubtotalDialog(HWND owner, const Grouping& grouping, const CallPeriods& periods) {
  SubtotalDialog dialog(owner, grouping, periods);
  return dialog.DoModal() == IDOK ? std::optional(dialog.grouping) : std::nullopt;
}

}  // namespace duvariv
