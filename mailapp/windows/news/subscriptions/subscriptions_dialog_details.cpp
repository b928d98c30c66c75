// The lower half of the subscriptions dialog: the details of the selected groups.
#include <algorithm>
#include <cstdlib>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "mailapp/windows/news/subscriptions/subscriptions_dialog.h"
#include "platform/base/resources.h"
#include "store/records/installation.h"

namespace mailapp {
namespace {

constexpr std::int64_t kHour = 3600, kDay = 24 * kHour;
// The first two are the largest 16-bit signed number, which matters for the article count because
// it is stored in 16 bits with a sign.
constexpr std::uint64_t kMostDays = 32767, kMostArticles = 32767, kLargestAmount = 2147483647;
constexpr int kMixed = 2, kNoChoice = -1;

// The values of the groups of radio buttons.
enum { kNowChosen, kLastChosen };
enum { kMinusChosen, kPlusChosen };
enum { kDaysChosen, kHoursChosen };
// This is the order of the buttons in Details(), where kRefetch stands before kFetchRecent. The
// control numbers run the other way round.
enum { kAllChosen, kRefetchChosen, kRecentChosen };

// The third state has to be tested first, since 2 would otherwise pass as checked.
GroupFlag ReadFlag(uikit::XCheckBox& box) {
  return box.GetCheck() == kMixed ? GroupFlag::kMixed : ToGroupFlag(box.GetCheck() != 0);
}

}  // namespace

// ---- Showing

std::string SubscriptionsDialog::DescribeSelection() const {
  if (groups_.empty()) return LoadString(text::kNoSelectedGroup);
  const bool several = groups_.size() > 1;
  std::string words = several ? LoadString(text::kAllSelectedGroups) : groups_.front().name;
  // The words are added only if the whole selection is of that kind; two mailing lists among three
  // groups add nothing.
  if (summary_.mailing_lists == groups_.size())
    words += LoadString(several ? text::kSeveralMailingLists : text::kOneMailingList);
  if (summary_.local_groups == groups_.size())
    words += LoadString(several ? text::kSeveralLocalGroups : text::kOneLocalGroup);
  return words;
}

void SubscriptionsDialog::ShowFlag(uikit::XCheckBox& box, GroupFlag value) {
  // For a single group there is nothing to be mixed, so an unknown value is shown as unchecked.
  // The third state exists only while several groups differ, which lets the user go back to it but
  // never introduce it.
  const bool is_mixed = value == GroupFlag::kMixed && groups_.size() > 1;
  box.ModifyStyle(BS_TYPEMASK, is_mixed ? BS_AUTO3STATE : BS_AUTOCHECKBOX);
  box.SetCheck(is_mixed ? kMixed : value == GroupFlag::kOn);
}

// The order matters: the groups give the summary, the summary fills the controls, and the controls
// are then read back into shown_. Setting controls can send the same notifications as the user's
// editing, so OnEdited is held off until shown_ is right and is then called once.
void SubscriptionsDialog::ShowSelection() {
  refreshing_ = true;
  groups_.clear();
  // Names that the base no longer finds are left out, so groups_ can be shorter than the selection
  // in the list.
  for (const std::string& name : list_.SelectedNames())
    if (std::optional<store::NewsGroup> group = FindGroup(name)) groups_.push_back(std::move(*group));
  summary_ = SummarizeGroups(*GetApp().installation().news, servers_, groups_);
  const GroupDetails& common = summary_.common;

  SetDlgItemText(m_hWnd, kSelection, DescribeSelection());
  ShowFlag(browse_, common.browse);
  ShowFlag(moderated_, common.moderated);
  ShowFlag(auto_keep_, common.auto_keep);
  ShowFlag(suspended_, common.suspended);
  server_.Fill(summary_.servers, common.server);
  expiry_.SetText(common.keep_period ? std::to_string(*common.keep_period / kDay) : "");

  // The date controls start afresh for each selection. With the amount empty, ReadSince gives none
  // and no new date is stored by accident.
  from_.SetValue(kNowChosen);
  sign_.SetValue(kMinusChosen);
  unit_.SetValue(kDaysChosen);
  amount_.Clear();
  // The sign of the limit tells the two choices apart: -50 selects refetching with a count of 50,
  // and 50 selects the 50 most recent. Without a common limit no button is selected, unless all
  // groups are unlimited.
  const int limited = !common.fetch_limit ? kNoChoice : *common.fetch_limit < 0 ? kRefetchChosen : kRecentChosen;
  fetch_.SetValue(common.limited == GroupFlag::kOff ? kAllChosen : limited);
  fetch_count_.SetText(common.fetch_limit ? std::to_string(std::abs(*common.fetch_limit)) : "");

  // Read from the controls and not copied from the summary, so that rounding, such as 200000
  // seconds shown as 2 days, doesn't look like a change by the user.
  shown_ = ReadDetails();
  refreshing_ = false;
  OnEdited();
}

// The chosen server decides, if there is one.
FetchMethod SubscriptionsDialog::GetFetchMethod() const {
  // kMixed is neither by date nor by number, so EnableDetails turns off both halves.
  if (groups_.empty() || summary_.HasLocal()) return FetchMethod::kMixed;
  const std::optional<std::uint8_t> server = server_.GetServer();
  return server && *server < servers_.size() ? FetchMethodOf(servers_[*server]) : summary_.fetch_method;
}

void SubscriptionsDialog::EnableDetails() {
  const auto enable = [this](std::initializer_list<unsigned> controls, bool on) {
    for (const unsigned control : controls) ::EnableWindow(GetDlgItem(control), on);
  };
  const bool by_date = GetFetchMethod() == FetchMethod::kByDate, by_number = GetFetchMethod() == FetchMethod::kByNumber;
  enable({kAutoKeep, kExpiry}, !groups_.empty());
  // ReadDetails leaves these fields unset under the same HasLocal condition, so the two must be
  // changed together.
  enable({kBrowse, kModerated, kSuspended, kServer}, !groups_.empty() && !summary_.HasLocal());
  enable({kFromNow, kMinus, kAmount, kDays, kHours}, by_date);
  // Counting from the last date needs one that the summary can give. Plus is allowed only from
  // there, as a time after now would make no sense.
  enable({kFromLast}, by_date && summary_.common.since);
  enable({kPlus}, by_date && from_.GetValue() == kLastChosen);
  enable({kFetchAll, kRefetch, kFetchRecent}, by_number);
  enable({kFetchCount}, by_number && fetch_.GetValue() > kAllChosen);
}

// ---- Reading back

std::optional<core::TimeValue> SubscriptionsDialog::ReadSince() {
  const TypedNumber amount = ReadTypedNumber(amount_.GetText());
  if (GetFetchMethod() != FetchMethod::kByDate || amount.kind != TypedNumber::kNumber) return std::nullopt;
  const core::TimeValue now = core::CurrentTime();
  // Two days give 172800 seconds. The product is made in 64 bits because the largest amount
  // allowed, taken in days, would overflow 32.
  const std::int64_t seconds = std::int64_t(amount.value) * (unit_.GetValue() == kDaysChosen ? kDay : kHour);
  return ShiftSince(from_.GetValue() == kLastChosen ? summary_.common.since.value_or(now) : now,
                    sign_.GetValue() == kPlusChosen ? seconds : -seconds, now);
}

GroupDetails SubscriptionsDialog::ReadDetails() {
  GroupDetails details{.auto_keep = ReadFlag(auto_keep_), .since = ReadSince()};
  // The cap is one day above the limit, so a number that is too large still differs from a shown
  // 32767 and counts as a change. 32768 days are 2831155200 seconds, which fits in 32 unsigned
  // bits.
  if (const TypedNumber days = ReadTypedNumber(expiry_.GetText()); days.kind == TypedNumber::kNumber)
    details.keep_period = std::uint32_t(std::min(days.value, kMostDays + 1) * kDay);
  if (summary_.HasLocal()) return details;

  details.browse = ReadFlag(browse_);
  details.moderated = ReadFlag(moderated_);
  details.suspended = ReadFlag(suspended_);
  details.server = server_.GetServer();
  // With any other method the buttons are ignored, and both limited and fetch_limit stay unset.
  const int fetch = GetFetchMethod() == FetchMethod::kByNumber ? fetch_.GetValue() : kNoChoice;
  if (fetch != kNoChoice) details.limited = ToGroupFlag(fetch != kAllChosen);
  // The reverse of ShowSelection: 50 with refetching becomes -50. The count is cut to 32767 before
  // the cast, so neither sign overflows.
  if (const TypedNumber count = ReadTypedNumber(fetch_count_.GetText());
      fetch > kAllChosen && count.kind == TypedNumber::kNumber)
    details.fetch_limit = std::int16_t(int(std::min(count.value, kMostArticles)) * (fetch == kRefetchChosen ? -1 : 1));
  return details;
}

bool SubscriptionsDialog::HasChanges() {
  GroupDetails details = ReadDetails();
  // An emptied expiry field means "leave it as it is", not a change.
  if (!details.keep_period) details.keep_period = shown_.keep_period;
  return !groups_.empty() && details != shown_;
}

void SubscriptionsDialog::OnEdited() {
  if (refreshing_) return;
  // From now only minus is possible, so a plus left over from "last" is taken back before the date
  // is worked out.
  if (from_.GetValue() == kNowChosen) sign_.SetValue(kMinusChosen);
  EnableDetails();
  // Shows the date that applying would give, or the common one while no amount is typed.
  const std::optional<core::TimeValue> since = ReadSince() ? ReadSince() : summary_.common.since;
  SetDlgItemText(m_hWnd, kSince, since && GetFetchMethod() == FetchMethod::kByDate ? since->FormatLong() : "");

  const bool can_apply = HasChanges() && ReadTypedNumber(expiry_.GetText()).kind != TypedNumber::kInvalid &&
                         ReadTypedNumber(amount_.GetText()).kind != TypedNumber::kInvalid;
  ::EnableWindow(GetDlgItem(kApply), can_apply);
  // Enter applies while there is something to apply, and closes the dialog otherwise.
  SendMessage(DM_SETDEFID, can_apply ? unsigned{kApply} : unsigned{IDOK});
  UpdateDialogControls(*this, false);
}

void SubscriptionsDialog::GetInvalidControl(uikit::InvalidField& invalid) {
  // Disabled fields are skipped, since the user could not correct them.
  const auto check = [&](uikit::XEdit& field, std::uint64_t largest) {
    const TypedNumber number = ReadTypedNumber(field.GetText());
    if (!field.IsWindowEnabled() || (number.kind != TypedNumber::kInvalid && number.value <= largest)) return;
    field.SetError(invalid, text::kSubscriptionsTitle,
                   number.kind == TypedNumber::kInvalid ? text::kDetailNoNumber : text::kDetailOutOfRange);
  };
  check(expiry_, kMostDays);
  check(amount_, kLargestAmount);
  // Higher than what is stored: 40000 is accepted here and cut to 32767 by ReadDetails.
  check(fetch_count_, kLargestAmount);
}

}  // namespace mailapp
