/*
 * Switches one text between character sets, coming back to cp850 at the end, so that codes kept
 * from the set before would show up as wrong characters.
 */
#include "message/mime/plain_display_text.h"

#include <gtest/gtest.h>

namespace message {
namespace {

TEST(PlainDisplayText, ReadsEachTextInItsOwnCharacterSet) {
  PlainDisplayText text;
  CharsetConverter converter;
  for (const std::string_view charset : {"iso-8859-1", "cp850", "utf-8", "iso-8859-15", "cp850"})
    text.AddText(charset == "utf-8" ? "\xC3\xA4 " : "\xA4 ", CharsetConverter::CharsetCode(charset), converter);
  EXPECT_EQ(text.text(), "\xA4 \xF1 \xE4 \x80 \xF1 ");
}

}  // namespace
}  // namespace message
