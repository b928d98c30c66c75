#include "core/base/format.h"

#include <gtest/gtest.h>

namespace core {
namespace {

TEST(FormatInserts, ReadsTheTemplate) {
  for (const auto& [format, expected] : {
           std::pair{"%2 before %1", "b before a"}, std::pair{"100%% sure", "100% sure"},
           std::pair{"50% off%", "50 off"}, std::pair{"%10%1", "ja"}, std::pair{"%1!!s!%2!-3s!|", "b  |"},
           std::pair{"%1!5s", "    a"}, std::pair{"%12", ""},  // none given
       })
    EXPECT_EQ(FormatStr(format, "a", "b", "c", "d", "e", "f", "g", "h", "i", "j"), expected) << format;
  EXPECT_EQ(FormatStr("%1!04lu!-%1!lu!", 7), "7-7");
}

TEST(FormatInserts, ConvertsLikePrintf) {
  for (const auto& [format, insert, expected] : {
           std::tuple{"%1!02ld!", Insert(-5), "-5"},
           std::tuple{"%1!04ld!", Insert(-5), "-005"},
           std::tuple{"%1!lu!", Insert(-1), "4294967295"},
           std::tuple{"%1!lu!", Insert(std::int64_t{1} << 40), "1099511627776"},
           std::tuple{"%1!08lX!", Insert(0xBEEF), "0000BEEF"},
           std::tuple{"%1!.3li!", Insert(7), "007"},
           std::tuple{"%1!3lu!", Insert(4), "  4"},
           std::tuple{"%1!.3s!", Insert("Monday"), "Mon"},
           std::tuple{"%1!c!", Insert('+'), "+"},
           std::tuple{"%1!#.1f!", Insert(2.25), "2.2"},
           std::tuple{"%1", Insert(-12), "-12"},
           std::tuple{"%1!lu!", Insert("text"), "text"},
       })
    EXPECT_EQ(FormatStr(format, insert), expected) << format;
}

TEST(FormatInserts, CutsWhatHasInsertsOnly) {
  std::string text = "kept ";
  std::string long_text(5000, 'x');
  EXPECT_EQ(FormatInto(text, "%1", long_text), 2047u);
  EXPECT_EQ(text.size(), 5u + 2047);
  EXPECT_EQ(FormatStr(long_text), long_text);
}

}  // namespace
}  // namespace core
