/*
 * Tests the reading of dates and zones, and the splitting and comparing of addresses. Dates are
 * compared as universal time, so different spellings can be held against one expected value.
 */
#include "core/text/header_dates.h"

#include <gtest/gtest.h>

#include "core/text/address.h"

namespace core {
namespace {

TEST(HeaderDates, ReadsWhatMailersWrite) {
  // Each text below names this same moment in another zone or spelling.
  const TimeValue noon = TimeValue::FromFields(1998, 12, 15, 12, 45, 10);
  for (const auto& [text, zone] : {
           // The first pair sets the type for the braced rows after it.
           std::pair{"Tue, 15 Dec 1998 13:45:10 +0100", 3600},
           {"15 DEC 98 07:45:10 EST (Eastern)", -18000},
           {"Tue, 15 December 1998 09:15:10 -0330", -12600},
           {"15 Dec 1998 17:45:10 +5", 18000},
           {"15 Dec 1998 04:45:10 akdt", -28800},
           {"15 Dec 1998 11:45:10 A", -3600},
           {"15 Dec 1998 13:45:10 n", 3600},
           {"15 Dec 1998 12:45:10 Z", 0},
       }) {
    HeaderTokenizer tokens;
    HeaderDate date = ParseDateValue(tokens, text);
    EXPECT_EQ(date.time, noon) << text;
    EXPECT_EQ(date.zone, zone) << text;
    EXPECT_EQ(tokens.errors(), 0) << text;
    // Nothing may be left over; the comment "(Eastern)" is skipped by the tokenizer.
    EXPECT_TRUE(tokens.Is(tokens.kEnd)) << text;
  }
}

TEST(HeaderDates, FillsInAndRefuses) {
  EXPECT_EQ(ParseDateText("1 Jan 49 GMT"), TimeValue::FromFields(2049, 1, 1, 0, 0, 0));
  EXPECT_EQ(ParseDateText("1 Jan 70 00:00 GMT"), TimeValue::FromFields(1970, 1, 1, 0, 0, 0));
  // The years 2100 and 1950 are well formed but give no valid time.
  for (const char* text : {"", "1 Jan 2100 GMT", "1 Jan 50 GMT", "1 Foo 1998 GMT", "30 Feb 1998 GMT", "soon"})
    EXPECT_FALSE(ParseDateText(text).IsSet()) << text;

  HeaderTokenizer tokens;
  HeaderDate date = ParseDateValue(tokens, "Tue Dec 15 13:45:10 1998");
  // No zone is given, so the local one counts.
  EXPECT_EQ(date.time, TimeValue::FromFields(1998, 12, 15, 13, 45, 10) - LocalZoneOffset());
  EXPECT_EQ(tokens.errors(), 1);
  // In the month-first form the zone may stand before the year or after it.
  for (const char* text : {"Tue Dec 15 13:45:10 MET 1998", "Tue Dec 15 13:45:10 1998 +0100"})
    EXPECT_EQ(ParseDateText(text), TimeValue::FromFields(1998, 12, 15, 12, 45, 10)) << text;
}

TEST(HeaderDates, Zones) {
  EXPECT_EQ(ParseZoneText("nzdt"), 13 * 3600);
  EXPECT_EQ(ParseZoneText("-0130"), -5400);
  // 2400 is the first number that is no offset.
  for (const char* text : {"", "+2400", "mars", ";"}) EXPECT_EQ(ParseZoneText(text), std::nullopt) << text;
}

TEST(Addresses, SplitAtTheLastAt) {
  // The "@" within the quotes belongs to the local part.
  AddressParts parts = SplitAddress("\"a@b\"@example.com");
  EXPECT_EQ(parts.local_part, "\"a@b\"");
  EXPECT_EQ(parts.domain, "example.com");
  EXPECT_EQ(SplitAddress("ann").local_part, "");
  EXPECT_TRUE(SameAddress("ann@Example.COM", "ann@example.com"));
  EXPECT_FALSE(SameAddress("Ann@example.com", "ann@example.com"));
}

}  // namespace
}  // namespace core
