/*
 * Decodes quoted-printable and Base64 line by line, appending to the caller's string. Both
 * decoders first drop blanks at the line's end, then go on after an error and clear clean_, so the
 * caller gets what could be read and asks about errors at the end. Quoted-printable keeps nothing
 * else between lines, while Base64 carries an unfinished group and what it knows about padding, so
 * lines must come in order and a new text needs Reset.
 */
#include "message/body/transfer_decoder.h"

#include <algorithm>

#include "core/base/text.h"
#include "core/text/hex.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr SixBitDigits kDigits = MakeSixBitDigits(kBase64Alphabet);

// Without the cast, a byte above 127 would be a negative index where char is signed.
std::uint8_t DigitOf(char c) { return kDigits[std::uint8_t(c)]; }

std::string_view WithoutTrailingBlanks(std::string_view text) {
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}

}  // namespace

bool IsBase64Char(char c) { return DigitOf(c) != kNoDigit; }

bool TransferDecoder::Decode(std::string_view line, std::string& bytes) {
  bytes += line;
  return true;
}

std::string TransferDecoder::DecodeString(std::string_view text) {
  std::string bytes;
  Reset();
  Decode(text, bytes);
  return bytes;
}

bool QPDecoder::Decode(std::string_view line, std::string& bytes) {
  line = WithoutTrailingBlanks(line);
  for (;;) {
    const std::size_t escape = std::min(line.find('='), line.size());
    bytes += line.substr(0, escape);
    line.remove_prefix(escape);
    if (line.empty()) return true;
    line.remove_prefix(1);
    // A "=" at the end joins this line to the next, so no line end is owed.
    if (line.empty()) return false;
    const std::optional<char> byte = ParseHexByte(line);
    // A bad escape stays readable: "a=4" comes out unchanged.
    bytes += byte.value_or('=');
    if (byte)
      line.remove_prefix(2);
    else
      clean_ = false;
  }
}

std::string QPDecoder::ErrorText() const { return LoadString(text::kBadQuotedPrintable); }

bool Base64Decoder::Decode(std::string_view line, std::string& bytes) {
  line = WithoutTrailingBlanks(line);
  // What a mailing list appends behind the padding is no data.
  const auto is_data = [](char c) { return c == '=' || IsBase64Char(c); };
  if (was_padded_ && !std::ranges::all_of(line, is_data)) at_end_ = true;
  if (at_end_) return false;
  const std::size_t begin = bytes.size();
  // Rounding up to whole groups leaves enough room even if an earlier line began the group: with
  // one digit waiting, three characters make three bytes.
  bytes.resize(begin + (line.size() + 3) / 4 * 3);
  char* out = bytes.data() + begin;
  const char* in = line.data();
  const char* end = in + line.size();
  bool is_all_data = false;
  while (in < end) {
    if (group_.IsEmpty()) {
      for (; end - in >= 4; in += 4) {
        const std::uint8_t a = DigitOf(in[0]), b = DigitOf(in[1]), c = DigitOf(in[2]), d = DigitOf(in[3]);
        // Digits are below 64, so the bit of kNoDigit in the combined value reveals a bad one
        // among the four.
        if ((a | b | c | d) & kNoDigit) break;
        *out++ = char(a << 2 | b >> 4);
        *out++ = char(b << 4 | c >> 2);
        *out++ = char(c << 6 | d);
      }
      if (in == end) break;
    }
    const char c = *in++;
    if (c == '=') {
      was_padded_ = true;
      if (!is_all_data) is_all_data = std::all_of(in, end, is_data);
      if (!is_all_data) break;
      // In "QUI=" the bytes "A" and "B" are already out; the two bits left over must not shift the
      // next group.
      group_ = {};  // Some mailers pad every line, so more may follow.
      continue;
    }
    const std::uint8_t digit = DigitOf(c);
    if (digit == kNoDigit) clean_ = false;
    if (IsBlank(c)) continue;  // put in on the way, unlike a damaged digit
    // A damaged character counts as digit 0, which keeps the following digits in their places.
    if (char byte; group_.Add(digit & 63, byte)) *out++ = byte;
  }
  bytes.resize(std::size_t(out - bytes.data()));
  return false;
}

std::string Base64Decoder::ErrorText() const { return LoadString(text::kBadBase64Character); }

std::optional<std::string> Base64Decoder::DecodeToBuffer(std::string_view text) {
  Base64Decoder decoder;
  std::string bytes = decoder.DecodeString(text);
  if (!decoder.IsClean()) return {};
  return bytes;
}

}  // namespace message
