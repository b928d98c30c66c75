/*
 * Feeds DecodeTable whole, cut and overlong lines from a small encoder and compares both the
 * answer and the appended bytes. An empty expected string means that the line must be refused.
 * Further tests cover alphabets taken from a text and the checksum.
 */
#include "message/body/decode_table.h"

#include <gtest/gtest.h>

namespace message {
namespace {

std::string Encode(std::string_view bytes) {
  std::string line(1, char(' ' + bytes.size()));
  for (std::size_t i = 0; i < bytes.size(); i += 3) {
    std::uint32_t group = 0;
    for (std::size_t j = i; j < i + 3; ++j) group = group << 8 | (j < bytes.size() ? std::uint8_t(bytes[j]) : 0u);
    // Zero digits come out as blanks, never as backquotes, so the loss of trailing blanks can be
    // undone in these lines.
    for (int shift = 18; shift >= 0; shift -= 6) line += char(' ' + (group >> shift & 63));
  }
  return line;
}

TEST(DecodeTable, ReadsDamagedLines) {
  // The 33 letters fill 44 characters and the 12 zeros become 16 blanks, so cutting the line to 51
  // characters removes 10 blanks and nothing else.
  const std::string bytes = std::string(33, 'x') + std::string(12, '\0');
  const std::string full = Encode(bytes);
  const std::string half = Encode(bytes.substr(0, 30));
  for (const auto& [line, decoded] : {
           std::pair{full, bytes},
           {full + "x", bytes},
           {full + "xyz", ""},
           {full.substr(0, 51), bytes},  // blanks were cut off
           {full.substr(0, 30), ""},
           {half + std::string(61 - half.size(), ' '), bytes.substr(0, 30)},
           {half + std::string(62 - half.size(), ' '), ""},
           {half.substr(0, half.size() - 1), ""},
           {"#abc", ""},
           {"", ""},
       }) {
    std::string result;
    EXPECT_EQ(DecodeTable().DecodeDataLine(line, result), !decoded.empty()) << line;
    EXPECT_EQ(result, decoded) << line;
  }

  DecodeTable table;
  std::string result;
  // The table remembers the backquotes beyond this line; a fresh one accepted the same cut line
  // above.
  EXPECT_TRUE(table.DecodeDataLine("#0```", result));
  EXPECT_FALSE(table.DecodeDataLine(full.substr(0, 51), result));  // this writer has no blanks to lose
}

TEST(DecodeTable, TakesOtherAlphabets) {
  std::string xx = "+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz", uu;
  for (char c = ' '; c < '`'; ++c) uu += c;
  DecodeTable table;
  table.Adopt(xx);
  EXPECT_EQ(table.kind(), DecodeTable::kXxencode);
  std::string bytes;
  // In this alphabet h is digit 45, a full line, and + is digit 0.
  EXPECT_TRUE(table.DecodeDataLine("h" + std::string(60, '+'), bytes));
  EXPECT_EQ(bytes, std::string(45, '\0'));
  table.Adopt(uu);
  EXPECT_EQ(table.kind(), DecodeTable::kFromText);  // it has no backquote
}

TEST(BsdSum, IsThatOfTheCommand) {
  EXPECT_EQ(BsdSum("abc"), 16556);
  EXPECT_EQ(BsdSum("bc", BsdSum("a")), 16556);
}

}  // namespace
}  // namespace message
