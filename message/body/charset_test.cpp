/*
 * Feeds CharsetConverter with tables of short inputs and compares what it returns. The label of a
 * text is first turned into a number by CharsetCode, and Classify takes that number, while Convert
 * takes the label itself. Convert gives back the text and a clean flag, so a loss that keeps the
 * text readable still shows. One test asks iconv about single bytes of many sets, as a second
 * opinion that does not rest on this program's own tables.
 */
#include <gtest/gtest.h>
#include <iconv.h>

#include "message/body/charset_converter.h"

namespace message {
namespace {

// Case, hyphens and underscores don't matter, and what follows "*" or ":" is dropped. ISO 8859
// part n has code n - 1, so "ISO-8859-2" gives 1, but parts 16 and 99999999999 share 10. An empty
// label counts as ASCII, 50.
TEST(Charsets, KnowTheirNames) {
  for (const auto& [name, code] : {
           std::pair{"ISO-8859-2", 1},
           {"iso_8859-15", 14},
           {"iso-8859-16", 10},
           {"iso-8859-1*en", 0},
           {"iso_8859-1:1987", 0},
           {"ISO646-SE2", 63},
           {"SEN_850200_C", 63},
           {"iso646-fi", 62},
           {"gb2312", 21},
           {"big5", 33},
           {"UTF-8", 71},
           {"utf8", 71},
           {"ANSI_X3.4-1968", 50},
           {"Latin1", 0},
           {"cp850", 201},
           {"IBM437", 200},
           {"koi8_r", 30},
           {"Windows-1252", 41},
           {"cp1252", 41},
           {"windows-1250", 255},
           {"", 50},
           {"*", 50},
           {"iso-2022-jp", 20},
           {"unicode-1-1-utf-7", 70},
           {"unknown-8bit", 40},
           {"iso-8859-99999999999", 10},
       })
    EXPECT_EQ(CharsetConverter::CharsetCode(name), code) << name;
}

TEST(Charsets, ConvertTexts) {
  // The first row sets the type for the others. The texts become plain char pointers, so a row
  // can't hold a zero byte. A literal is split where a hex escape would swallow the next letter,
  // as in "\xE9" before "b".
  for (const auto& [text, charset, converted, clean] : {
           std::tuple{"\xA9 \xE9", "iso-8859-2", "\xA9 \xE9", false},  // a letter that ISO 8859-1 lacks
           {"\xE9\xFD", "iso-8859-9", "\xE9\xFD", false},
           {"\x8E a\tb", "macintosh", "\xE9 a\tb", true},
           {"\x82\xE1", "cp437", "\xE9\xDF", true},
           {"{|}", "iso646-se", "\xE4\xF6\xE5", true},
           {"\xC3\xA9\xC3\xA9", "utf-8", "\xE9\xE9", true},
           {"\xE2\x82\xAC", "utf-8", "\x7F", false},
           {"\xA4 \xE9", "iso-8859-15", "\xA4 \xE9", false},
           {"\xC3\xA9\xA9 \xC3", "utf-8", "\x7F \x7F", false},
           {"\xC1\xA9\xE0\x83\xA9", "utf-8", "\x7F\x7F", false},  // longer than needed
           {"a+AOk-b+-c+AOkA6Q.", "utf-7",
            "a\xE9"
            "b+c\xE9\xE9.",
            true},
           {"1 + 1", "utf-7", "1 + 1", false},
           {"\xE9", "windows-1250", "\xE9", false},
           {"a\xE9", "us-ascii", "a\xE9", true},
           {"it\x92s", "iso-8859-1", "it\x92s", true},  // written on a screen with more characters
       }) {
    // With kLatin1, a single byte that has no equal there stays as it is and only clears the flag,
    // whereas bad UTF-8 turns into \x7F. In UTF-7, "AOk" holds the 16 bits 00E9 and two spare
    // ones, and "+-" is a plus sign.
    const auto result = CharsetConverter().Convert(text, charset, CharsetConverter::kLatin1);
    EXPECT_EQ(result.text, converted) << charset;
    EXPECT_EQ(result.clean, clean) << charset << " " << text;
  }
}

TEST(Charsets, ReachTheScreen) {
  for (const auto& [text, charset, converted] : {
           std::tuple{"\x80 \xE9 \x93", "windows-1252", "\x80 \xE9 \x93"},
           {"\xA4 \xBD", "iso-8859-15", "\x80 \x9C"},
           {"Cafe\xCC\x81 U\xCC\x88"
            "b x\xCC\x88",
            "utf-8",
            "Caf\xE9 \xDC"
            "b x\x7F"},  // accents on their own
       }) {
    // Without a third argument the result is in the screen's characters, which have a euro sign at
    // \x80 where kLatin1 has none. The x with an accent becomes \x7F and still counts as clean.
    const auto result = CharsetConverter().Convert(text, charset);
    EXPECT_EQ(result.text, converted) << charset;
    EXPECT_TRUE(result.clean) << charset;
  }
}

TEST(Charsets, ClassifyCharacters) {
  for (const auto& [byte, charset, kind] : {
           std::tuple{'a', 0, CharsetConverter::kPlain},
           {'\x07', 0, CharsetConverter::kControl},
           {'\x91', 0, CharsetConverter::kControl},
           {'\x91', 40, CharsetConverter::kPlain},
           {'\xC1', 4, CharsetConverter::kMissing},
           {'\x1B', 20, CharsetConverter::kShift},
           {'\x1B', 40, CharsetConverter::kPlain},
           {'\xFC', 50, CharsetConverter::kPlain},  // Texts without a label are seldom ASCII.
           {'a', 255, CharsetConverter::kControl},
       })
    EXPECT_EQ(CharsetConverter::Classify(byte, charset, charset ? 40 : 0), kind) << charset;
}

// What iconv makes of one character in ISO 8859-1, if it has it.
std::optional<char> AskIconv(const char* charset, char byte) {
  // iconv_open takes the target first and the source second.
  const iconv_t converter = iconv_open("iso-8859-1", charset);
  EXPECT_NE(converter, iconv_t(-1)) << charset;
  char converted = 0;
  char *in = &byte, *out = &converted;
  std::size_t in_size = 1, out_size = 1;
  const bool found = iconv(converter, &in, &in_size, &out, &out_size) != std::size_t(-1);
  iconv_close(converter);
  // Masking the top bit catches 0 to 31 and 128 to 159 in one test, even if char is signed: 0x85
  // becomes 5. A failed call leaves 0 here, which counts as a control, too.
  const bool is_control = (converted & 0x7F) < 32 || converted == 127;
  return found && !is_control ? std::optional(converted) : std::nullopt;
}

TEST(Charsets, AgreeWithIconv) {
  for (const char* charset :
       {"iso-8859-1", "iso-8859-2", "iso-8859-3", "iso-8859-4", "iso-8859-5", "iso-8859-6", "iso-8859-8", "iso-8859-9",
        "iso-8859-15", "windows-1252", "cp437", "cp850", "macintosh"}) {
    for (int code = 32; code < 256; ++code) {
      const char byte = char(code);
      const auto ours = CharsetConverter().Convert({&byte, 1}, charset, CharsetConverter::kLatin1);
      // AskIconv would drop 127 as a control, but the converter is expected to keep it.
      const std::optional<char> theirs = byte == 127 ? byte : AskIconv(charset, byte);
      EXPECT_EQ(ours.text[0], theirs.value_or(byte)) << charset << " " << code;
      // A byte without a meaning in its set is no loss. For 0x91 in ISO 8859-1, AskIconv returns
      // nothing and Classify says kControl, so the text must be unchanged and clean.
      const bool has_meaning =
          CharsetConverter::Classify(byte, CharsetConverter::CharsetCode(charset), 0) != CharsetConverter::kControl;
      EXPECT_EQ(ours.clean, theirs.has_value() || !has_meaning) << charset << " " << code;
    }
  }
}

}  // namespace
}  // namespace message
