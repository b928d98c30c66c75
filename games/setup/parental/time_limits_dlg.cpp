/*
 * Edits the allowed hours and the daily and weekly quotas, four times that are each split over an
 * hours box and a minutes box but stored as one number of minutes. LoadBoxes fills the boxes from
 * the settings, leaving a box corrects its pair, and OK checks the quotas and then stores
 * everything together. Reset writes to the settings straight away, so a later Cancel does not
 * bring the old limits back.
 */
#include "games/setup/parental/time_limits_dlg.h"

#include "outside/languages/english/setup.h"

namespace games {

skin::Item CTimeLimitsDlg::Time::Boxes(skin::Caption after_hours, skin::Caption after_minutes) {
  using namespace skin;
  // Three digits are needed for the 168 hours of a week.
  constexpr int kBoxWidth = 36, kLongestNumber = 3;
  for (CTSEditBox* box : {&hours, &minutes}) {
    box->SetFilter(kDigits);
    box->SetMaxLength(kLongestNumber);
  }
  return Row({Put(hours, hours_id).Width(kBoxWidth), Label(std::move(after_hours)),
              Put(minutes, minutes_id).Width(kBoxWidth), Label(std::move(after_minutes)), Space()})
      .Gap(kGrid);
}

// Fits a WORD even before correction: 999 hours and 999 minutes make 60939, and a corrected week
// is at most 10080.
WORD CTimeLimitsDlg::Time::Get() const { return WORD(GetEditNumber(hours) * kMinutesInHour + GetEditNumber(minutes)); }

// With width 2, 65 minutes show as "01" and "05"; with width 0, as "1" and "5".
void CTimeLimitsDlg::Time::Set(WORD all_minutes) {
  SetEditNumber(hours, all_minutes / kMinutesInHour, width);
  SetEditNumber(minutes, all_minutes % kMinutesInHour, width);
}

// Where the two together are too much, the box that was just edited keeps its number.
void CTimeLimitsDlg::Time::Correct(unsigned edited_box) {
  // OnBoxLeft offers the id to all four times, and just the one that owns the box may act.
  if (edited_box != hours_id && edited_box != minutes_id) return;
  unsigned long whole = ClampEditValue(hours, most_hours), rest = ClampEditValue(minutes, kMinutesInHour - 1);
  // With 24 hours at most, 24:30 becomes 24:00 if the hours were edited, but 23:30 if the minutes
  // were.
  if (whole == most_hours && edited_box == hours_id) rest = 0;
  if (whole == most_hours && rest) whole--;
  Set(WORD(whole * kMinutesInHour + rest));
}

const MessageMap& CTimeLimitsDlg::Messages() {
  using Self = CTimeLimitsDlg;
  // The range has to span the ids of all eight number boxes, from kDailyHours to kToMinutes; a box
  // with an id outside it would not be corrected.
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  OnControlRange(kDailyHours, kToMinutes, skin::kGotFocus, &Self::OnBoxFocus),
                                  OnControlRange(kDailyHours, kToMinutes, skin::kLostFocus, &Self::OnBoxLeft),
                                  OnCommand(kResetButton, &Self::OnReset),
                                  OnCommand(kOkButton, &Self::OnOK),
                                  OnCommand(kCancelButton, &Self::OnClickCancel),
                              }};
  return map;
}

skin::Form CTimeLimitsDlg::Layout() {
  using namespace skin;
  constexpr int kLabelWidth = 72;
  const auto line = [](unsigned label, Item boxes) { return Field(Label(label).Width(kLabelWidth), std::move(boxes)); };
  return Popup(
      Title(text::kTimesTitle),
      {Group({Note(text::kTimesWhen), line(text::kTimesFrom, from_.Boxes(":", "")),
              line(text::kTimesTo, to_.Boxes(":", "")), Put(weekends_, kWeekendsOnly, text::kTimesWeekend)}),
       Group({Note(text::kTimesHowLong), line(text::kTimesDaily, daily_.Boxes(text::kTimesHours, text::kTimesMinutes)),
              line(text::kTimesWeekly, weekly_.Boxes(text::kTimesHours, text::kTimesMinutes))}),
       Note(text::kTimesResetNote)},
      {Button(kOkButton, text::kOk).Default(), Button(kResetButton, text::kTimesReset),
       Button(kCancelButton, text::kCancel)});
}

bool CTimeLimitsDlg::OnInitDialog() {
  InitDialog();
  LoadBoxes();
  return true;
}

void CTimeLimitsDlg::LoadBoxes() {
  const ParentalControl& limits = settings().parental;
  weekends_.SetValue(limits.options & ParentalControl::kWeekendsOnly);
  from_.Set(limits.allowed_from);
  to_.Set(limits.allowed_until);
  daily_.Set(limits.daily_limit);
  weekly_.Set(limits.weekly_limit);
}

void CTimeLimitsDlg::OnBoxLeft(UINT id) {
  for (Time* time : {&from_, &to_, &daily_, &weekly_}) time->Correct(id);
}

// Clears the used time as well as the limits, then reloads the boxes so that a following OK stores
// the same zeros.
void CTimeLimitsDlg::OnReset() {
  ParentalControl& limits = settings().parental;
  limits.options = 0;
  limits.allowed_from = limits.allowed_until = limits.daily_limit = limits.weekly_limit = 0;
  limits.daily_used = limits.weekly_used = 0;
  LoadBoxes();
}

void CTimeLimitsDlg::OnOK() {
  ::SetFocus(GetDlgItem(kOkButton));  // Enter may come from a box whose number has not been corrected yet.
  // Checked before anything is stored, so a refusal leaves the settings untouched. A daily quota
  // of 2 hours with a weekly one of 0 is refused too, as 0 is less than 120: a daily quota needs a
  // weekly one beside it.
  if (weekly_.Get() < daily_.Get()) {
    ShowMessageBox(text::kTimesDailyTooLong, MessageStyle::kNotice);
    daily_.hours.SetFocus();
    return;
  }
  ParentalControl& limits = settings().parental;
  limits.options = weekends_.GetValue() ? limits.options | ParentalControl::kWeekendsOnly : 0;
  limits.allowed_from = from_.Get();
  limits.allowed_until = to_.Get();
  limits.daily_limit = daily_.Get();
  limits.weekly_limit = weekly_.Get();
  SendQuit(0);
}

}  // namespace games
