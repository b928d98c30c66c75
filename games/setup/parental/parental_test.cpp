/*
 * Checks parental control from the page down to the stored limits: the password that guards each
 * change, the correction of typed times, the quotas and the age limit. The tests work on the live
 * settings through `limits` and read the page's captions to see that it was refreshed after a
 * dialog. The order of the focus changes matters, because a time is corrected when its box loses
 * the focus.
 */
#include "games/setup/parental/age_limit_dlg.h"
#include "games/setup/parental/security_dlg.h"
#include "games/setup/parental/time_limits_dlg.h"
#include "games/setup/testing/hub_test.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Page = CSecurityDlg;
using Times = CTimeLimitsDlg;

struct Parental : HubTest {
  // Opens the page with control already on and gets past the password. CheckPassword compares
  // exactly, so "mum" passes for "MUM" only because the answer arrives in capitals. Take() drops
  // the question, and later checks see just their own boxes.
  void OpenDialog(unsigned button) {
    limits.password = "MUM";
    OpenHub(CSetupDlg::kParentalButton);
    boxes.answers = {{true, "mum"}};
    Press(page(), button);
    boxes.Take();
  }
  // Types into a box and leaves it.
  void Enter(unsigned box, std::string_view text) {
    SetFocus(dialog().GetDlgItem(box));
    Type(dialog(), box, text);
    // Moving the focus away is what triggers the correction.
    SetFocus(dialog().GetDlgItem(Times::kWeekendsOnly));
  }

  ParentalControl& limits = app.settings.parental;
};

TEST_F(Parental, NothingChangesWithoutThePassword) {
  OpenHub(CSetupDlg::kParentalButton);
  boxes.answers = {{true, "one"}, {true, "two"}};
  Press(page(), Page::kSwitchButton);
  EXPECT_THAT(boxes.Take().back(), HasSubstr("do not match"));
  EXPECT_FALSE(page().Find<CTSButton>(Page::kTimesButton)->GetEnabled());
  boxes.answers = {{true, "mum"}, {true, "mum"}};
  Press(page(), Page::kSwitchButton);
  Close();
  ASSERT_EQ(Stored().parental.password, "MUM");

  // The new page has no password entered yet, so it must ask again.
  OpenHub(CSetupDlg::kParentalButton);
  for (const unsigned button : {Page::kSwitchButton, Page::kPasswordButton, Page::kTimesButton, Page::kAgeButton}) {
    boxes.Take();
    // A wrong password is not remembered, so each of the four buttons has to ask anew. The hub
    // stays enabled because no dialog was opened.
    boxes.answers = {{true, "dad"}};
    Press(page(), button);
    EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("enter your parental"), HasSubstr("Wrong password"))) << button;
    EXPECT_TRUE(hub->IsWindowEnabled());
  }
  boxes.answers = {{true, "mum"}};
  Press(page(), Page::kSwitchButton);
  EXPECT_EQ(limits.password, "");
  EXPECT_EQ(Caption(page(), Page::kSwitchButton), "TURN ON");
}

TEST_F(Parental, TimesAreCorrectedWhenTheirBoxIsLeft) {
  OpenDialog(Page::kTimesButton);
  // The cases build on one another in the same dialog: "25" hours become 24 and clear the 7
  // minutes, then 30 minutes push the 24 hours back to 23. The quotas are not padded, hence
  // "0:59".
  const struct {
    unsigned box;
    std::string typed;
    unsigned hours, minutes;
    std::string shown;
  } cases[] = {
      {Times::kFromMinutes, "7", Times::kFromHours, Times::kFromMinutes, "00:07"},
      {Times::kFromHours, "25", Times::kFromHours, Times::kFromMinutes, "24:00"},
      {Times::kFromMinutes, "30", Times::kFromHours, Times::kFromMinutes, "23:30"},
      {Times::kDailyMinutes, "99", Times::kDailyHours, Times::kDailyMinutes, "0:59"},
      {Times::kWeeklyHours, "200", Times::kWeeklyHours, Times::kWeeklyMinutes, "168:0"},
  };
  for (const auto& c : cases) {
    Enter(c.box, c.typed);
    EXPECT_EQ(Typed(dialog(), c.hours) + ":" + Typed(dialog(), c.minutes), c.shown);
  }
}

TEST_F(Parental, RefusedQuotasAreNotStored) {
  OpenDialog(Page::kTimesButton);
  Enter(Times::kFromHours, "18");
  Enter(Times::kToHours, "20");
  Press(dialog(), Times::kWeekendsOnly);
  Enter(Times::kDailyHours, "2");
  // The weekly quota is still 0 and the daily one 120 minutes, so OK refuses, and the valid hours
  // must not be stored either.
  Press(dialog(), Times::kOkButton);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("must be less")));
  EXPECT_EQ(limits.daily_limit + limits.allowed_from, 0);

  SetFocus(dialog().GetDlgItem(Times::kWeeklyHours));
  Type(dialog(), Times::kWeeklyHours, "999");
  dialog().SendMessage(WM_COMMAND, Times::kOkButton);  // as by Enter, with the focus still in the box
  AwaitHub();
  EXPECT_EQ(Caption(page(), Page::kHoursText),
            "You may connect to Tessaril between 18:00 and 20:00 during the weekends only.");
  EXPECT_THAT(Caption(page(), Page::kQuotaText),
              HasSubstr("up to 2 hrs and 0 mins a day and up to 168 hrs and 0 mins"));

  // The second visit asks for no password, as the page still holds the one entered. Reset must
  // clear the used time along with the limits.
  limits.weekly_used = 61;
  Press(page(), Page::kTimesButton);
  Press(dialog(), Times::kResetButton);
  Press(dialog(), Times::kOkButton);
  AwaitHub();
  EXPECT_EQ(limits.weekly_used + limits.weekly_limit + limits.allowed_from + limits.options, 0);
}

TEST_F(Parental, TheAgeLimitStartsAtAdult) {
  limits.allowed_rating = 0;
  OpenDialog(Page::kAgeButton);
  Press(dialog(), CAgeLimitDlg::kOkButton);
  AwaitHub();
  // The dialog shows an unset limit as adult, and OK makes that explicit.
  EXPECT_EQ(limits.allowed_rating, 99u);
  Press(page(), Page::kAgeButton);
  Press(dialog(), CAgeLimitDlg::kFirstChoice + 1);
  Press(dialog(), CAgeLimitDlg::kOkButton);
  AwaitHub();
  EXPECT_THAT(Caption(page(), Page::kAgeText), HasSubstr("aged 3 to 14."));
}

}  // namespace
}  // namespace games::testing_support
