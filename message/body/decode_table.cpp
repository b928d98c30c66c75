/*
 * Turns single lines of uuencoded or xxencoded text into bytes, with a table that maps each
 * character to its six bits. The table is chosen first, by name or from a text's own alphabet;
 * each line is then checked against its count character. Backquotes seen in a good line are
 * remembered and make the check of later lines stricter.
 */
#include "message/body/decode_table.h"

#include <algorithm>
#include <bit>

namespace message {
namespace {

constexpr SixBitDigits kUuencodeDigits = [] {
  SixBitDigits digits = MakeSixBitDigits({});
  for (std::uint8_t i = 0; i < 64; ++i) digits[std::size_t(' ' + i)] = i;
  digits['`'] = 0;
  return digits;
}();
constexpr SixBitDigits kXxencodeDigits =
    MakeSixBitDigits("+-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");

constexpr std::size_t kFullLine = 45;        // bytes
constexpr std::size_t kPaddedLineSize = 61;  // some writers fill up every line with blanks

}  // namespace

void DecodeTable::UseUuencode() {
  kind_ = kUuencode;
  digits_ = kUuencodeDigits;
}

void DecodeTable::UseXxencode() {
  kind_ = kXxencode;
  digits_ = kXxencodeDigits;
}

void DecodeTable::Adopt(std::string_view alphabet) {
  digits_ = MakeSixBitDigits(alphabet.substr(0, 64));
  kind_ = digits_ == kUuencodeDigits ? kUuencode : digits_ == kXxencodeDigits ? kXxencode : kFromText;
}

bool DecodeTable::DecodeDataLine(std::string_view line, std::string& bytes) {
  if (line.empty()) return false;
  const std::size_t count = digits_[std::uint8_t(line[0])];
  if (count == kNoDigit) return false;
  // The last group may be partial: 1 byte needs 2 characters, 30 bytes need 40 and 45 bytes need
  // 60.
  const std::size_t needed = (4 * count + 2) / 3;
  const std::size_t whole_groups = (count + 2) / 3 * 4;
  std::string_view text = line.substr(1);
  std::string padded;
  if (text.size() < needed) {
    const std::size_t missing = needed - text.size();
    // Lost blanks are put back only in a full line and only up to half of it: with 50 of 60
    // characters left 10 are restored, with 29 the line is refused.
    if (count != kFullLine || has_backquotes_ || digits_[' '] == kNoDigit || 2 * missing > needed) return false;
    text = (padded = text) += std::string(missing, ' ');
  } else if (text.size() > whole_groups + 2) {
    if (line.size() != kPaddedLineSize || line.find_first_not_of(' ', whole_groups + 1) != line.npos) return false;
  }
  text = text.substr(0, needed);

  const std::size_t begin = bytes.size();
  // Each group writes three bytes, so there must be room for whole groups; a line of 1 byte writes
  // 3 and is cut to 1 afterwards.
  bytes.resize(begin + whole_groups / 4 * 3);
  char* out = bytes.data() + begin;
  std::uint8_t all = 0;
  for (; !text.empty(); text.remove_prefix(std::min<std::size_t>(text.size(), 4))) {
    std::uint8_t group[4] = {};
    for (std::size_t i = 0; i < std::min<std::size_t>(text.size(), 4); ++i)
      all |= group[i] = digits_[std::uint8_t(text[i])];
    *out++ = char(group[0] << 2 | group[1] >> 4);
    *out++ = char(group[1] << 4 | group[2] >> 2);
    *out++ = char(group[2] << 6 | group[3]);
  }
  const bool is_data = !(all & kNoDigit);
  bytes.resize(is_data ? begin + count : begin);
  if (is_data && !has_backquotes_ && digits_['`'] != kNoDigit)
    has_backquotes_ = line.substr(1, needed).find('`') != line.npos;
  return is_data;
}

std::uint16_t BsdSum(std::string_view bytes, std::uint16_t sum) {
  // For "abc" the sum goes 97, 32914, 16556: the low bit of 97 moves to the top, which gives
  // 32816, and then 98 is added.
  for (char byte : bytes) sum = std::uint16_t(std::rotr(sum, 1) + std::uint8_t(byte));
  return sum;
}

}  // namespace message
