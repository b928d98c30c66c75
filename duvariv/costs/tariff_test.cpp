/*
 * Tests the pricing of calls, from single formulas up to whole tariffs read from a folder.
 * TariffTest writes a TEST.CST, and Cost sends a call through TariffCache, which loads the file at
 * the first request; Install therefore has to come before Cost. Faults pile up in the cache until
 * ShowReports passes them to the scripted prompts.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "duvariv/costs/file_stamp.h"
#include "duvariv/costs/strings.h"
#include "duvariv/costs/tariff_cache.h"
#include "duvariv/costs/tariff_files.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

using testing::ElementsAre;
using namespace std::chrono;

// With s = 10 and e = 100, l is 90, and an empty formula means l*t, here 45. Equal operators group
// from the left, and text after a complete formula is ignored, as in "2 3".
TEST(CostExpression, Evaluates) {
  // Twenty brackets deep is the limit; the sum of two such groups shows that closing them gives
  // the depth back.
  const std::string deep = std::string(20, '(') + "7" + std::string(20, ')');
  for (const auto& [text, value] : std::vector<std::pair<std::string, double>>{{"", 45},
                                                                               {"10-2-3", 5},
                                                                               {"12/2/3", 2},
                                                                               {" 2 +\t3*(s+e)", 332},
                                                                               {"c", 2.5},
                                                                               {"floor(c)+ceil(c)", 5},
                                                                               {"max(l,120)*t", 60},
                                                                               {"min(l,120)", 90},
                                                                               {"ceil(l/60)*60*t", 60},
                                                                               {"2 3", 2},
                                                                               {deep + "+" + deep, 14}})
    EXPECT_EQ(CostExpression(text).Evaluate({.c = 2.5, .s = 10, .e = 100, .t = 0.5}), value) << text;
}

// The first fault from the left is reported: "l/0+" names the division, though the text also
// breaks off after the plus.
TEST(CostExpression, NamesTheFirstError) {
  for (const auto& [text, message] : std::vector<std::pair<std::string, unsigned>>{
           {"2*(3", text::kSyntaxError},
           {"s+", text::kSyntaxError},
           {"-1", text::kSyntaxError},
           {"1.5*l", text::kSyntaxError},
           {"max(1)", text::kSyntaxError},
           {"flo(1)", text::kSyntaxError},
           {"1/(", text::kSyntaxError},
           {"l/0+", text::kDivisionByZero},
           {std::string(21, '(') + "1" + std::string(21, ')'), text::kTooManyBrackets}}) {
    CostExpression::Error error;
    EXPECT_FALSE(CostExpression(text).Evaluate({}, &error)) << text;
    EXPECT_EQ(error.message, message) << text;
  }
}

TEST(TariffFiles, TheUsersOwnPricesComeBeforeTheInstalledOnes) {
  const TestFolder folder;
  const std::string installed =
      StampedText({.identity = "Sample", .time = TimeValue(920'505'600), .file_name = "A.CST"}, "[Title]\nident=A\n");
  folder.Write("A.CST", installed);
  EXPECT_EQ(FindTariffFile(folder.path(), "a"), "A.CST");
  // The added section leaves the title alone but no longer fits the stamp, so this copy counts as
  // the user's.
  folder.Write("A001.CST", installed + "[DATA all]\n");
  EXPECT_EQ(FindTariffFile(folder.path(), "a"), "A001.CST");
}

TEST(MoveableDays, EasterAgreesWithAnotherFormula) {
  for (int y = 1970; y <= 2099; ++y) {
    const int a = y % 19, b = y / 100, c = y % 100;
    // For 1999 this gives h = 10, l = 3 and n = 127: month 127 / 31 = 4, day 127 % 31 + 1 = 4.
    // Easter Sunday is 4 April, and the expected Monday is the 5th.
    const int h = (19 * a + b - b / 4 - (b - (b + 8) / 25 + 1) / 3 + 15) % 30;
    const int l = (32 + 2 * (b % 4) + 2 * (c / 4) - h - c % 4) % 7, n = h + l - 7 * ((a + 11 * h + 22 * l) / 451) + 114;
    EXPECT_EQ(DateOf(MoveableDay::kEMon, year(y)), sys_days(year(y) / (n / 31) / (n % 31 + 1)) + days(1)) << y;
  }
}

class TariffTest : public testing::Test {
 protected:
  // The times are local, an hour east.
  double Cost(int year, int month, int day, int hour, int minute, int duration) {
    // Calls start 30 seconds into the minute, so a start at 23:59 leaves half a minute before
    // midnight. The hour taken off here comes back through start_zone.
    return tariffs.CallCost({.start = TimeValue::FromFields(year, month, day, hour, minute, 30) - 3600,
                             .start_zone = 3600,
                             .duration = duration,
                             .carrier = carriers.FindOrAdd("TEST line"),
                             .state = CallRecord::State::kCompleted});
  }
  void Install(const std::string& sections) { folder.Write("TEST.CST", "[Title]\nident=Test line\n" + sections); }

  ScriptedPrompts prompts;
  TestFolder folder;
  CarrierTable carriers;
  TariffCache tariffs{folder.path(), carriers};
};

TEST_F(TariffTest, ChargesBandByBandUnderTheDayAndPeriodOfEachStretch) {
  Install(
      "[DATA new]\nvalidFrom=1/1/2000\nDays=1,2,3,4,5,6,7\nCostFunction=ceil(l/60)*60*t\nFinalFunction=floor(c)\n"
      "Band=3600;150;\nBand=43200;150;l\n"
      "[DATA week]\nvalidFrom=1/1/1999\nDays=1,2,3,4,5\nConCharge=420\nBand=64800;100;\nBand=0;400;\n"
      "[DATA weekend]\nvalidFrom=1/1/1999\nDays=6,7\nMinCharge=50\nBand=0;60\n"
      "[DATA holidays]\nvalidFrom=1/1/1999\nAlso=25/12, 10/3,\nMoveable=nonsense,emon,ABnk\nBand=0;6\n");
  // From 17:59:30, 30 seconds at 400 cost 2, and 30 more at 100, from 18:00 on, cost 0.5; the
  // connection adds 4.2.
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 4, 17, 59, 60), 6.7);
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 4, 12, 0, 0), 4.2);
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 6, 12, 0, 10), 0.5) << "the minimum";
  // The connection charge comes once, from the day the call began. Saturday's 0.3 isn't raised to
  // the weekend's minimum of 0.5.
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 5, 23, 59, 60), 4.2 + 0.5 + 0.3) << "Friday into Saturday";
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 10, 12, 0, 60), 0.06) << "a named date";
  EXPECT_DOUBLE_EQ(Cost(1999, 8, 30, 12, 0, 60), 0.06) << "the last Monday of August";
  EXPECT_DOUBLE_EQ(Cost(1999, 4, 4, 23, 59, 630), 0.3 + 0.6) << "Sunday into Easter Monday";
  // The 10th is a named date, yet its 30 seconds cost 2 at the weekday's 400 and not 0.03.
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 9, 23, 59, 60), 4.2 + 0.5 + 2) << "a weekday stays one into a named date";
  // The first 90 seconds are rounded up to two minutes at 0.025 a second, which is 3; the last 10
  // fall under the formula "l" and cost 10.
  EXPECT_DOUBLE_EQ(Cost(2000, 3, 4, 11, 58, 100), 3 + 10) << "functions";
  EXPECT_EQ(Cost(1998, 12, 31, 12, 0, 60), kNoCost) << "before the first period";
  // The new period's first band starts at 01:00, so the seconds after midnight have no price, and
  // then the whole call has none.
  EXPECT_EQ(Cost(1999, 12, 31, 23, 59, 60), kNoCost) << "into a period without a band for the hour";
  EXPECT_EQ(tariffs.CallCost({.start = TimeValue(930'000'000), .carrier = 1, .state = CallRecord::State::kNoCharge}),
            0);
  EXPECT_EQ(tariffs.CallCost({.carrier = kFreeCarrier}), 0);
  EXPECT_EQ(tariffs.CallCost({.carrier = carriers.FindOrAdd("No file")}), kNoCost);
  tariffs.ShowReports();
  EXPECT_TRUE(prompts.shown.empty());
}

// Section c has no band and is dropped, so March is still priced by the sections of January.
// Thursday is in both a and b, and b wins with 60 seconds at 0.01.
TEST_F(TariffTest, ReportsEachFaultOnceAndOnlyWhenAsked) {
  Install(
      "[DATA a]\nvalidFrom=1/1/1999\nDays=1,2,3,4\nBand=0;100;t*60+t*60+t*60+t*60+?*60+t*60+t*60\n"
      "[DATA b]\nvalidFrom=1/1/1999\nDays=4,5\nBand=0;60\n[DATA c]\nvalidFrom=2/2/1999\n[DATA d]\nvalidFrom=soon\n");
  for (int twice = 0; twice < 2; ++twice) EXPECT_EQ(Cost(1999, 3, 1, 12, 0, 60), kNoCost);
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 4, 12, 0, 60), 0.6) << "the later section wins";
  EXPECT_TRUE(prompts.shown.empty());
  tariffs.ShowReports();
  tariffs.ShowReports();
  ASSERT_EQ(prompts.shown.size(), 4u);
  EXPECT_THAT(prompts.shown[0].lines,
              ElementsAre("File TEST.CST", "Section valid from 2/2/1999", "No valid price bands"));
  EXPECT_EQ(prompts.shown[1].lines.back(), "Multiple data sections for the same day of the week");
  EXPECT_EQ(prompts.shown[2].lines.back(), "No data for some days of the week");
  // The excerpt shows ten characters before the fault and ten from it on.
  EXPECT_EQ(prompts.shown[3].lines.back(), "t*60+t*60+?*60+t*60+");
}

// Pruning frees the number for another carrier. The cached tariff would have a price for this call
// in June 1999, so kNoCost shows that the lookup went by name.
TEST_F(TariffTest, ACarrierThatInheritsANumberDoesNotInheritTheTariff) {
  Install("[DATA all]\nvalidFrom=1/1/1999\nDays=1,2,3,4,5,6,7\nBand=0;100\n");
  EXPECT_DOUBLE_EQ(Cost(1999, 3, 4, 12, 0, 60), 1);
  carriers.Prune([](CarrierId) { return false; });
  EXPECT_EQ(tariffs.CallCost({.start = TimeValue(930'000'000), .carrier = carriers.FindOrAdd("Other")}), kNoCost);
}

}  // namespace
}  // namespace duvariv
