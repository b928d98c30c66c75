/*
 * Runs the sign-up rules over tables of typed values and the text numbers expected for them, then
 * tries the sales line helpers and the reading of a price list. The table loops print the input of
 * a row that fails, since the line number alone would not tell which one it was.
 */
#include "duvariv/signup/field_checks.h"

#include <gtest/gtest.h>

#include "duvariv/signup/price_list.h"
#include "duvariv/signup/strings.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

TEST(SignUpFields, FindWhatIsWrong) {
  struct Case {
    // One pointer type fits the checks that take nothing but the typed text; FindExpiryFault also
    // needs a month and a date, so it has a test of its own.
    unsigned (*find)(std::string_view);
    const char* typed;
    unsigned fault;
  };
  // The invalid postcodes fail in different places: QQ and XM are no areas, C is not taken as a
  // last letter, and SW11AA lacks the blank. "(OTHER)" has exactly the 7 characters allowed, so it
  // gets past the length test to the comparison, which ignores case. The short card number has 12
  // digits, one too few.
  for (const auto& [find, typed, fault] : std::initializer_list<Case>{
           {FindPostcodeFault, "SW1A 1AA", 0},
           {FindPostcodeFault, "EC1 1BB", 0},
           {FindPostcodeFault, "M60 1NW", 0},
           {FindPostcodeFault, "  ", text::kPostcodeMissing},
           {FindPostcodeFault, "M1 1", text::kPostcodeTooShort},
           {FindPostcodeFault, "QQ1 1AA", text::kPostcodeInvalid},
           {FindPostcodeFault, "SW1 1AC", text::kPostcodeInvalid},
           {FindPostcodeFault, "SW11AA", text::kPostcodeInvalid},
           {FindPostcodeFault, "XM1 1AA", text::kPostcodeInvalid},
           {FindTitleFault, "Revd", 0},
           {FindTitleFault, " ", text::kTitleMissing},
           {FindTitleFault, "(OTHER)", text::kTitleIsOther},
           {FindCardNumberFault, "4111 1111 1111 1111", 0},
           {FindCardNumberFault, "4111 1111 1111", text::kCardNumberTooShort},
           {FindCardNumberFault, "371111111111111", text::kWrongCardType},
           {FindExpiryMonthFault, "08", 0},
           {FindExpiryMonthFault, "0", text::kExpiryMonthInvalid},
           {FindExpiryMonthFault, "13", text::kExpiryMonthInvalid},
           {FindSecurityPhraseFault, "Red, 2 green.", 0},
           {FindSecurityPhraseFault, "why?", text::kPhraseInvalid},
       })
    EXPECT_EQ(find(typed), fault) << typed;
}

TEST(SignUpFields, KnowAllPostcodeAreas) {
  int areas = 0;
  for (char first = 'A'; first <= 'Z'; ++first) {
    // The rest of the postcode is valid after any area, so the letters in front alone decide; no
    // fault is 0, which the negation counts as 1.
    areas += !FindPostcodeFault(std::string{first} + "1 1AA");
    for (char second = 'A'; second <= 'Z'; ++second) areas += !FindPostcodeFault(std::string{first, second} + "1 1AA");
  }
  EXPECT_EQ(areas, 124);
}

TEST(SignUpFields, PlaceTheExpiryInTheNearestCentury) {
  // Today is in June of this_year. In 1999 the turning point lies between "49", which is 50 years
  // ahead and too far, and "50", which is 49 years back and expired.
  for (const auto& [this_year, month, year, fault] :
       std::initializer_list<std::tuple<int, unsigned, const char*, unsigned>>{
           {1999, 7, "99", 0},
           {1999, 6, "99", text::kCardExpiresSoon},
           {1999, 5, "99", text::kCardExpired},
           {1999, 1, "09", 0},
           {1999, 1, "10", text::kExpiryOutOfRange},
           {1999, 1, "49", text::kExpiryOutOfRange},
           {1999, 1, "50", text::kCardExpired},
           {2001, 12, "99", text::kCardExpired},
           {2001, 12, "", text::kExpiryMissing},
       })
    EXPECT_EQ(FindExpiryFault(month, year, {.year = this_year, .month = 6}), fault) << month << "/" << year;
}

TEST(SalesLine, HasItsHoursAndItsCheckLetter) {
  EXPECT_TRUE(IsSalesLineOpen({.hour = 9, .weekday = 0}));
  EXPECT_TRUE(IsSalesLineOpen({.hour = 17, .minute = 29, .weekday = 4}));
  EXPECT_FALSE(IsSalesLineOpen({.hour = 17, .minute = 30, .weekday = 4}));
  EXPECT_FALSE(IsSalesLineOpen({.hour = 12, .weekday = 5}));
  EXPECT_EQ(CheckLetter(""), ' ');
  EXPECT_EQ(CheckLetter("abc"), 'C');  // 97 + 2 * 98 + 99
}

TEST(PriceList, MustAgreeWithItself) {
  const TestFolder folder;
  // Nothing has been written to the folder yet, so there is no list to read.
  EXPECT_FALSE(ReadPriceList(folder.Path("")));
  const std::string regular =
      "<!--3-->\r\n[OLR]\r\nTrialPeriod=30 day\r\nTrialPeriods=30 days\r\n"
      "ExMonthly=10\r\nInMonthly=12\r\nExAnnual=100\r\nInAnnual=120\r\n";
  // These sums agree with the regular prices: 5 + 10 = 15 and 5 + 100 = 105, then 6 + 120 = 126.
  const std::string joining = "ExJoin=5\nInJoin=6\nExFirstMonth=15\nExFirstYear=105\nInFirstYear=126\n";
  // With free joining the first month costs the regular 12, and a joining price or another first
  // month contradicts it. With a joining price of 6 it has to be 6 + 12 = 18. A list that gives
  // neither is refused.
  for (const auto& [more, first_month] : std::initializer_list<std::pair<std::string, std::string>>{
           {"JoinFree=YES\n", "12"},
           {"JoinFree=YES\nInJoin=6\n", "invalid"},
           {"JoinFree=YES\nInFirstMonth=18\n", "invalid"},
           {joining + "InFirstMonth=18\n", "18"},
           {joining + "InFirstMonth=12\n", "invalid"},
           {"", "invalid"},
       }) {
    folder.Write("INIFILE.TXT", regular + more);
    const std::optional<PriceList> list = ReadPriceList(folder.Path(""));
    EXPECT_EQ(list ? list->first_month.with_vat : "invalid", first_month) << more;
  }
}

}  // namespace
}  // namespace duvariv
