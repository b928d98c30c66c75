#include "uikit/settings/date_display.h"

#include <gtest/gtest.h>

#include "testkit/windows.h"
#include "uikit/mdi/xproperty_sheet.h"
#include "uikit/settings/date_page.h"

namespace uikit {
namespace {

const TimeValue kSample = TimeValue::FromFields(1997, 4, 23, 13, 5, 42);

TEST(DateDisplay, WritesDatesAsTheUserChose) {
  const TimeValue half_past_midnight = TimeValue::FromFields(1997, 4, 3, 0, 30, 0);
  for (const auto& [display, time, separator, text] :
       std::vector<std::tuple<DateDisplay, TimeValue, char, std::string>>{
           {{}, kSample, ' ', "23/04/97 13:05"},
           {{.show_day = true, .hours24 = false, .month_text = true}, kSample, '\t', "23\tApr\t97\tWed\t\t1:05pm"},
           {{.order = 4, .date_order = 2, .show_day = true}, kSample, ' ', "13:05 97/04/23 Wed"},
           {{.order = 3, .date_order = 1, .show_time = false}, kSample, ' ', "04/23/97"},
           {{.hours24 = false, .month_text = true}, half_past_midnight, ' ', " 3 Apr 97  0:30am"},
           {{.hours24 = false}, half_past_midnight + 12 * 3600, ' ', "03/04/97 12:30pm"},
           {{}, TimeValue(), ' ', ""},
       })
    EXPECT_EQ(display.Format(time, separator, 0), text);
}

TEST(DateDisplay, KeepsWhatDiffersFromTheDefaults) {
  const DateDisplay usual, chosen{.order = 5, .date_order = 2, .show_day = true, .hours24 = false};
  ProfileStore store;
  chosen.Save(store, "BOX", "1", "S-", &usual);
  EXPECT_EQ(store.GetLines("BOX", "1").size(), 4u);
  DateDisplay read;
  read.Load(store, "BOX", "1", "S-");
  EXPECT_EQ(read, chosen);
  chosen.Save(store, "BOX", "1", "S-", &chosen);
  EXPECT_TRUE(store.GetLines("BOX", "1").empty());
  chosen.Save(store, "BOX", "1", "S-");
  EXPECT_EQ(store.GetLines("BOX", "1").size(), 6u);
}

TEST(DateDisplay, TakesOverSettingsWithoutPrefix) {
  ProfileStore store;
  store.Parse("[BOX]\nDisplay=TDY\nDates=dmy\n24 hours=NO\nS-24 hours=YES\nS-Dates=YMD\n");
  DateDisplay display{.date_order = 1};
  display.Load(store, "BOX", "", "S-");
  EXPECT_EQ(display, (DateDisplay{.order = 4, .date_order = 1, .hours24 = false}));  // "dmy" is no order
  display.Save(store, "BOX", "", "S-");
  EXPECT_EQ(store.GetString("BOX", "", "Display"), "");
  EXPECT_EQ(store.GetString("BOX", "", "S-Display"), "TDY");
}

struct SentPage : XPropertyPage {
  explicit SentPage(CPropertySheet& sheet) : XPropertyPage(sheet, DatePage::kDialog) {}
  bool OnCmdMsg(const Command& command) override { return dates.OnCmdMsg(command) || XPropertyPage::OnCmdMsg(command); }
  DatePage dates{*this, {.show_day = true}};
};

TEST(DatePage, ShowsAnExampleOfEachChoice) {
  XPropertySheet sheet("Dates");
  SentPage page(sheet);
  sheet.AddPage(&page);
  std::vector<std::string> examples;
  testkit::WhenIdle([&] {
    examples.push_back(page.dates.GetWindowText());
    for (unsigned id : {345, 348, 353, 352}) {
      ::SendMessage(page.GetDlgItem(id), BM_CLICK, 0, 0);
      examples.push_back(page.dates.GetWindowText());
    }
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(sheet.DoModal(), IDOK);
  EXPECT_EQ(examples, (std::vector<std::string>{"23/04/97 Wed 13:05", "13:05 23/04/97 Wed", "13:05 04/23/97 Wed",
                                                "13:05 Apr 23 97 Wed", " 1:05pm Apr 23 97 Wed"}));
  EXPECT_EQ(page.dates.Collect(),
            (DateDisplay{.order = 4, .date_order = 1, .show_day = true, .hours24 = false, .month_text = true}));
}

}  // namespace
}  // namespace uikit
