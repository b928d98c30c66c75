#include "message/body/transfer_decoder.h"

#include "core/base/text.h"
#include "core/text/hex.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr SixBitDigits kDigits = MakeSixBitDigits(kBase64Alphabet);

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
    if (line.empty()) return false;
    if (const std::optional<char> byte = ParseHexByte(line))
      bytes += *byte;
    else
      clean_ = false;
    line.remove_prefix(std::min<std::size_t>(line.size(), 2));
  }
}

std::string QPDecoder::ErrorText() const { return LoadString(text::kBadQuotedPrintable); }

bool Base64Decoder::Decode(std::string_view line, std::string& bytes) {
  if (at_end_) return false;
  line = WithoutTrailingBlanks(line);
  const std::size_t begin = bytes.size();
  bytes.resize(begin + (line.size() + 3) / 4 * 3);
  char* out = bytes.data() + begin;
  const char* in = line.data();
  const char* end = in + line.size();
  while (in < end) {
    if (group_.IsEmpty()) {
      for (; end - in >= 4; in += 4) {
        const std::uint8_t a = DigitOf(in[0]), b = DigitOf(in[1]), c = DigitOf(in[2]), d = DigitOf(in[3]);
        if ((a | b | c | d) & kNoDigit) break;
        *out++ = char(a << 2 | b >> 4);
        *out++ = char(b << 4 | c >> 2);
        *out++ = char(c << 6 | d);
      }
      if (in == end) break;
    }
    const char c = *in++;
    if (c == '=') {
      at_end_ = true;
      break;
    }
    const std::uint8_t digit = DigitOf(c);
    if (digit == kNoDigit) clean_ = false;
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
