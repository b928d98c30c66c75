#include "core/base/time_value.h"

#include <gtest/gtest.h>

namespace core {
namespace {

TEST(TimeValue, TakesValidFieldsOnly) {
  EXPECT_EQ(TimeValue::FromFields(1970, 1, 1, 0, 0, 0).Seconds(), 0u);
  EXPECT_EQ(TimeValue::FromFields(2000, 2, 29, 12, 0, 0).Seconds(), 951825600u);
  EXPECT_EQ(TimeValue::FromFields(2099, 12, 31, 23, 59, 61).Seconds(), 4102444799u);
  for (TimeValue time : {
           TimeValue::FromFields(1999, 2, 29, 0, 0, 0),
           TimeValue::FromFields(2100, 1, 1, 0, 0, 0),
           TimeValue::FromFields(1999, 257, 1, 0, 0, 0),
           TimeValue::FromFields(1999, 1, 257, 0, 0, 0),
           TimeValue::FromFields(1999, 1, 1, 24, 0, 0),
           TimeValue::FromFileTime(0),
           TimeValue::FromFileTime(~std::uint64_t{0}),
       })
    EXPECT_FALSE(time.IsSet());
  EXPECT_EQ(TimeValue::FromFileTime(125649990160000000).Seconds(), 920525416u);
}

TEST(TimeValue, KeepsNoTime) {
  TimeValue none;
  EXPECT_EQ(none.FormatRfc822(0) + none.FormatDate(true), "");
  EXPECT_FALSE((none + 5).IsSet());
  EXPECT_LT(TimeValue(4102444799), none);
  EXPECT_EQ(TimeValue(5) - 10, TimeValue(0));
}

TEST(TimeValue, Formats) {
  TimeValue leap(951825600), early(920547416);
  EXPECT_EQ(leap.FormatRfc822(0), "Tue, 29 Feb 2000 12:00:00 +0000");
  EXPECT_EQ(leap.FormatRfc822(3600), "Tue, 29 Feb 2000 13:00:00 +0100");
  EXPECT_EQ(early.FormatMboxDate(0), "Thu Mar  4 11:36:56 1999");
  EXPECT_EQ(early.FormatDate(false, 0) + ", " + early.FormatTime(0), "4 Mar 1999, 11:36:56");
  EXPECT_EQ(early.Format("%11!02lu!%2!02lu!%3!02lu! %4!02lu!%5!02lu!%6!02lu! GMT", 0), "990304 113656 GMT");
  EXPECT_EQ(TimeValue(0).FormatLong(-3600), "Wed, 31 Dec 1969 23:00:00");
}

TEST(TimeValue, ReadsBuildStampsAsBritishTime) {
  EXPECT_EQ(TimeValue::FromBuildStamp("Mar  4 1999", "11:36:56").FormatRfc822(0), "Thu, 4 Mar 1999 11:36:56 +0000");
  EXPECT_EQ(TimeValue::FromBuildStamp("Jul 14 1999", "00:30:00").FormatRfc822(0), "Tue, 13 Jul 1999 23:30:00 +0000");
  EXPECT_FALSE(TimeValue::FromBuildStamp("??? ?? ????", "??:??:??").IsSet());
}

TEST(Zones, ConvertToTextAndHalfHours) {
  EXPECT_EQ(FormatZoneOffset(-19800), "-0530");
  EXPECT_EQ(FormatZoneOffset(0), "+0000");
  EXPECT_EQ(ZoneOffsetToHalfHours(60000), 28);
  EXPECT_EQ(ZoneOffsetToHalfHours(-2700), -1);
  EXPECT_EQ(ZoneHalfHoursToOffset(-128), -50400);
  EXPECT_EQ(ZoneHalfHoursToOffset(11), 19800);
}

}  // namespace
}  // namespace core
