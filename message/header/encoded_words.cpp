#include "message/header/encoded_words.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/base/text.h"
#include "core/text/header_tokenizer.h"
#include "core/text/hex.h"
#include "message/body/charset_converter.h"
#include "message/body/transfer_decoder.h"
#include "message/header/quoting.h"
#include "platform/base/host_text.h"

namespace message {
namespace {

constexpr std::size_t kLongestWord = 75;
constexpr std::size_t kLongestCut = 1000;

struct EncodedWord {
  std::string_view charset;
  std::string_view encoding;
  std::string_view text;
  std::size_t length = 0;  // of the whole word
};

std::optional<EncodedWord> ParseWord(std::string_view text) {
  std::size_t at = 2;
  auto part = [&](auto belongs) {
    const std::size_t begin = at;
    while (at < text.size() && belongs(text[at])) ++at;
    return text.substr(begin, at - begin);
  };
  auto is_token = [](char c) {
    return c > ' ' && c <= '~' && kRfc822Specials.find(c) == kRfc822Specials.npos && c != '/' && c != '?' && c != '=';
  };
  auto mark = [&] { return at < text.size() && text[at++] == '?'; };

  EncodedWord word;
  word.charset = part(is_token);
  if (word.charset.empty() || !mark()) return {};
  word.encoding = part(is_token);
  if (word.encoding.empty() || !mark()) return {};
  word.text = part([](char c) { return c >= ' ' && c <= '~' && c != '?'; });
  if (!mark() || at == text.size() || text[at++] != '=') return {};
  word.length = at;
  return word;
}

std::string DecodeQ(std::string_view text) {
  std::string bytes;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (auto byte = text[i] == '=' ? ParseHexByte(text.substr(i + 1)) : std::nullopt) {
      bytes += *byte;
      i += 2;
    } else {
      bytes += text[i] == '_' ? ' ' : text[i];
    }
  }
  return bytes;
}

// Some mailers cut a character between two words. Words that can't be decoded alone are kept here, and tried again
// together with the next one. In
//
//   =?utf-8?q?Caf=C3?= =?utf-8?q?=A9_noir?=
//
// the first word ends in the middle of "é". Its text is added as well as it can be shown alone, and its bytes are kept.
// Together with those of the second word they can be decoded, and "Café noir" takes the place of that text.
struct CutWords {
  std::string_view charset;
  std::string bytes;
  std::size_t start = 0;  // where their text begins in the result
};

// Adds the text of one word. `written` is the whole word, for one that can't be decoded.
void AddWord(std::string& decoded, const EncodedWord& word, std::string_view written, Unconvertible unconvertible,
             CutWords& cut) {
  const bool is_q = EqualsNoCase(word.encoding, "q");
  if (!is_q && !EqualsNoCase(word.encoding, "b")) {
    decoded += written;
    cut = {};
    return;
  }
  const std::string bytes = is_q ? DecodeQ(word.text) : Base64Decoder().DecodeString(word.text);
  if (!EqualsNoCase(cut.charset, word.charset) || cut.bytes.size() > kLongestCut)
    cut = {word.charset, {}, decoded.size()};
  cut.bytes += bytes;
  if (const auto whole = CharsetConverter().Convert(cut.bytes, word.charset); whole.clean) {
    decoded.replace(cut.start, decoded.npos, whole.text);
    cut = {};
    return;
  }
  const auto alone = CharsetConverter().Convert(bytes, word.charset);
  decoded += alone.clean || unconvertible == Unconvertible::kTakeBytes ? std::string_view(alone.text) : written;
  if (alone.clean) cut = {};
}

std::string EncodeQ(std::string_view bytes, std::string_view specials) {
  std::string encoded;
  for (const char c : bytes) {
    if (c == ' ')
      encoded += '_';
    else if (std::uint8_t(c) < ' ' || IsEightBit(c) || c == '?' || c == '=' || c == '_' ||
             specials.find(c) != specials.npos)
      AppendHexByte(encoded += '=', c);
    else
      encoded += c;
  }
  return encoded;
}

// No character is cut between two words.
void AppendWords(std::string& encoded, std::string_view text, std::string_view specials) {
  const bool is_utf8 = NeedsUtf8(text);
  const std::size_t longest_character = is_utf8 ? sizeof "=E2=82=AC" - 1 : sizeof "=E9" - 1;
  while (!text.empty()) {
    if (!encoded.empty()) encoded += ' ';
    const std::size_t longest = encoded.size() + kLongestWord - 2;
    encoded += is_utf8 ? "=?utf-8?q?" : "=?iso-8859-1?q?";
    for (; !text.empty() && encoded.size() + longest_character <= longest; text.remove_prefix(1)) {
      const std::string_view character = text.substr(0, 1);
      encoded += is_utf8 ? EncodeQ(Utf8FromWindows1252(character), specials) : EncodeQ(character, specials);
    }
    encoded += "?=";
  }
}

}  // namespace

std::string EncodeWords(std::string_view text, std::string_view specials) {
  const std::string line = ReplaceMissingCharacters(OnOneLine(std::string(text)));
  if (!HasEightBit(line)) return line;
  std::string_view left = line;
  std::string encoded;
  if (StartsWithNoCase(left, "Re: ")) {
    encoded = left.substr(0, 3);
    left.remove_prefix(4);
  }
  // A word that could not be decoded is passed on as it came, for the recipient's program may know its character set.
  // One with specials in it could bring recipients of its own.
  for (std::size_t at = 0; (at = left.find("=?", at)) != left.npos;) {
    const std::optional<EncodedWord> word = ParseWord(left.substr(at));
    if (!word || word->text.find_first_of(specials) != word->text.npos) {
      ++at;
      continue;
    }
    AppendWords(encoded, left.substr(0, at), specials);
    if (!encoded.empty()) encoded += ' ';
    encoded += left.substr(at, word->length);
    left.remove_prefix(std::exchange(at, 0) + word->length);
  }
  AppendWords(encoded, left, specials);
  return encoded;
}

std::string EncodePhrase(std::string_view text) { return EncodeWords(text, kRfc822Specials); }

std::string ConvertRawUtf8(std::string_view text) {
  if (HasEightBit(text)) {
    CharsetConverter::Converted converted = CharsetConverter().Convert(text, "utf-8");
    if (converted.clean) return std::move(converted.text);
  }
  return std::string(text);
}

std::string DecodeWords(std::string_view written, Unconvertible unconvertible) {
  if (!HasEightBit(written) && written.find("=?") == written.npos) return OnOneLine(std::string(written));
  const std::string line = ConvertRawUtf8(written);
  std::string_view text = line;
  std::string decoded;
  CutWords cut;
  std::size_t gap = text.npos;  // where the blanks behind an encoded word begin: none belong between two words
  while (!text.empty()) {
    const std::size_t plain = text.find("=?");
    decoded += text.substr(0, plain);
    if (gap != text.npos && decoded.find_first_not_of(" \t\r\n", gap) != decoded.npos) gap = text.npos;
    if (plain == text.npos) break;
    text.remove_prefix(plain);

    const std::optional<EncodedWord> word = ParseWord(text);
    if (!word) {
      decoded += text[0];
      text.remove_prefix(1);
      gap = text.npos;
      continue;
    }
    if (gap != text.npos)
      decoded.resize(gap);
    else
      cut = {};
    AddWord(decoded, *word, text.substr(0, word->length), unconvertible, cut);
    text.remove_prefix(word->length);
    gap = decoded.size();
  }
  return OnOneLine(std::move(decoded));
}

}  // namespace message
