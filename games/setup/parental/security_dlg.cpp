/*
 * Shows the parental limits and the time used in words, and lets them be changed once the password
 * is known. A button handler first calls CheckPassword, then either changes the password itself or
 * opens a dialog that writes to the same settings. Afterwards ShowSettings words the whole page
 * anew from those settings, so no copy of the limits is kept here. The page itself keeps just the
 * password that was last accepted.
 */
#include "games/setup/parental/security_dlg.h"

#include "games/client/texts.h"
#include "games/setup/parental/age_limit_dlg.h"
#include "games/setup/parental/time_limits_dlg.h"
#include "outside/languages/english/setup.h"

namespace games {
namespace {

std::string AgeText(DWORD limit) {
  // Only 10, 14 and 17 are worded as a child's limit; 99, 0 and a number that is not among the
  // choices get the adult text.
  const bool child = limit != CAgeLimitDlg::kAdult && std::ranges::count(CAgeLimitDlg::kLimits, limit);
  return ClientText(text::kParentsAges,
                    child ? ClientText(text::kParentsAgesUpTo, limit) : ClientText(text::kParentsAgesAdult));
}

// 1110 minutes give "18:30": 1110 / 60 is 18 and the remainder is 30.
std::string TimeOfDay(unsigned minutes) {
  return FormatNumber(minutes / kMinutesInHour, 2) + ":" + FormatNumber(minutes % kMinutesInHour, 2);
}

std::string HoursText(const ParentalControl& limits) {
  // Both ends at 0 mean no restriction. A single 0 is a real time: 0 and 1200 read as between
  // 00:00 and 20:00.
  const std::string hours =
      limits.allowed_from || limits.allowed_until
          ? ClientText(text::kParentsBetween, TimeOfDay(limits.allowed_from), TimeOfDay(limits.allowed_until))
          : ClientText(text::kParentsAnyTime);
  return limits.options & ParentalControl::kWeekendsOnly ? ClientText(text::kParentsWeekends, hours) : hours + ".";
}

std::string Duration(unsigned format, int minutes) {
  return ClientText(format, minutes / kMinutesInHour, minutes % kMinutesInHour);
}

std::string QuotaText(const ParentalControl& limits) {
  const int daily = limits.daily_limit, weekly = limits.weekly_limit;
  // Without a daily quota the weekly one may stand alone. With a daily one both are worded, which
  // fits the time dialog: it refuses a weekly quota below the daily one.
  if (!daily) return weekly ? Duration(text::kParentsWeeklyQuota, weekly) : ClientText(text::kParentsNoQuota);
  return ClientText(text::kParentsBothQuotas, daily / kMinutesInHour, daily % kMinutesInHour, weekly / kMinutesInHour,
                    weekly % kMinutesInHour);
}

}  // namespace

const MessageMap& CSecurityDlg::Messages() {
  static const MessageMap map{HubPage::Messages(),
                              {
                                  On(kQuitMessage, &CSecurityDlg::OnQuit),
                                  OnCommand(kSwitchButton, &CSecurityDlg::OnSwitch),
                                  OnCommand(kPasswordButton, &CSecurityDlg::NewPassword),
                                  OnCommand(kTimesButton, &CSecurityDlg::OnTimeLimits),
                                  OnCommand(kAgeButton, &CSecurityDlg::OnAgeLimit),
                              }};
  return map;
}

skin::Form CSecurityDlg::Layout() {
  using namespace skin;
  // These notes start empty; ShowSettings finds them by their ids and fills them in.
  const Items limits{Explained(Note("", kStateText), {Button(kSwitchButton, text::kParentsTurnOn),
                                                      Button(kPasswordButton, text::kParentsPassword)}),
                     Explained(Note("", kAgeText), {Button(kAgeButton, text::kParentsAgeLimit)}),
                     Explained(Column({Note("", kHoursText), Note("", kQuotaText)}).Gap(0),
                               {Button(kTimesButton, text::kParentsHowLong)})};
  return SetupPage(
      Title(text::kParentsTitle),
      {Note(text::kParentsNote), Group({Column(limits).Gap(kMargin)}).GrowDown(), Label(text::kParentsUsage),
       Row({Field(text::kParentsToday, Note("", kUsedTodayText)),
            Field(text::kParentsThisWeek, Note("", kUsedThisWeekText))})});
}

bool CSecurityDlg::OnInitDialog() {
  InitDialog();
  ShowSettings();
  return true;
}

// While control is off, the stored limits are left alone but not shown: the hours are worded from
// a default ParentalControl and the quota as none. The used time is shown either way. Rearrange
// comes last because the new captions may need a different amount of room.
void CSecurityDlg::ShowSettings() {
  const ParentalControl& limits = parental();
  const bool on = !limits.password.empty();
  const auto show = [this](unsigned id, const std::string& words) { Find<skin::Control>(id)->SetCaption(words); };
  show(kStateText, ClientText(on ? text::kParentsIsOn : text::kParentsIsOff));
  show(kSwitchButton, ClientText(on ? text::kParentsTurnOff : text::kParentsTurnOn));
  show(kAgeText, on ? AgeText(limits.allowed_rating) : ClientText(text::kParentsNoAgeLimit));
  show(kHoursText, HoursText(on ? limits : ParentalControl()));
  show(kQuotaText, on ? QuotaText(limits) : ClientText(text::kParentsNoQuota));
  show(kUsedTodayText, Duration(text::kParentsUsed, limits.daily_used));
  show(kUsedThisWeekText, Duration(text::kParentsUsed, limits.weekly_used));
  for (const unsigned id : {kPasswordButton, kTimesButton, kAgeButton}) Find<CTSButton>(id)->SetEnabled(on);
  Rearrange();
}

bool CSecurityDlg::CheckPassword() {
  // Comparing the entered password, instead of keeping a flag, means that an entry counts only as
  // long as it matches the current password. Without a password there is nothing to ask.
  if (parental().password.empty() || entered_password_ == parental().password) return true;
  std::string typed;
  if (ShowMessageBox(text::kParentsAskPassword, MessageStyle::kInput, &typed) != IDOK) return false;
  if (typed != parental().password) {
    ShowMessageBox(text::kParentsWrongPassword);
    return false;
  }
  entered_password_ = typed;
  return true;
}

// Serves both for turning control on and for changing the password; in the first case
// CheckPassword passes without a question. Cancelling any of the boxes, or two answers that
// differ, leaves the old password in force.
void CSecurityDlg::NewPassword() {
  std::string typed, again;
  if (!CheckPassword() || ShowMessageBox(text::kParentsNewPassword, MessageStyle::kInput, &typed) != IDOK ||
      ShowMessageBox(text::kParentsConfirmPassword, MessageStyle::kInput, &again) != IDOK)
    return;
  if (typed != again) return void(ShowMessageBox(text::kParentsPasswordsDiffer));
  // Setting both saves the player from being asked for the password just chosen.
  parental().password = entered_password_ = typed;
  ShowSettings();
}

void CSecurityDlg::OnSwitch() {
  if (parental().password.empty()) return NewPassword();
  if (!CheckPassword()) return;
  // Only the password goes. The limits and the used time stay in the settings and apply again when
  // control is turned back on.
  parental().password = entered_password_ = "";
  ShowSettings();
}

void CSecurityDlg::OnTimeLimits() {
  if (CheckPassword()) OpenDialog(new CTimeLimitsDlg(this));
}

void CSecurityDlg::OnAgeLimit() {
  if (CheckPassword()) OpenDialog(new CAgeLimitDlg(this));
}

LRESULT CSecurityDlg::OnQuit(WPARAM child, LPARAM) {
  if (!child) return ReportToParent(0), 0;
  CloseDialog();
  // Needed after Cancel as well, since Reset in the time dialog changes the settings at once.
  ShowSettings();
  return 0;
}

}  // namespace games
