/*
 * Checks `ToScreenText` on accents, symbols, invisible characters and letters that Windows-1252
 * lacks.
 */
#include "platform/display/screen_text.h"

#include <gtest/gtest.h>

namespace {

// Some expected strings are split because a hex escape takes in all hex digits after it: "\x80"
// joined to "5" would be read as \x805.
TEST(ScreenText, ReplacesWhatItLacksAndDropsWhatNobodySees) {
  for (const auto& [text, shown] : {
           std::pair{u8"na\u00EFve \u201Cquote\u201D \u20AC5",
                     "na\xEFve \x93quote\x94 \x80"
                     "5"},
           std::pair{u8"cafe\u0301", "caf\xE9"},
           std::pair{u8"\uFEFFwww.\u200Bexam\u00ADple.org", "www.example.org"},
           std::pair{u8"5\u202Fkm, non\u2011stop, \u22125", "5 km, non-stop, -5"},
           std::pair{u8"\u0141\u00F3d\u017A \U0001F600\uFE0F",
                     "?\xF3"
                     "d? ?"},
       })
    EXPECT_EQ(ToScreenText(QString::fromUtf8(text)), shown);
}

}  // namespace
