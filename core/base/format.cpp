#include "core/base/format.h"

#include <array>
#include <charconv>
#include <optional>
#include <vector>

#include "core/base/text.h"
#include "platform/base/resources.h"

namespace core {
namespace {

constexpr std::size_t kLongestResult = 2047;
constexpr std::size_t kNoPrecision = std::string::npos;

// What stands between the percent sign and the end of a printf conversion.
struct Conversion {
  bool left = false, plus = false, blank = false, prefix = false, zeros = false;
  std::size_t width = 0;
  std::size_t precision = kNoPrecision;
  char letter = 's';
  std::string_view rest;  // ordinary text behind the conversion

  explicit Conversion(std::string_view text) {
    for (; !text.empty(); text.remove_prefix(1)) {
      if (text[0] == '-')
        left = true;
      else if (text[0] == '+')
        plus = true;
      else if (text[0] == ' ')
        blank = true;
      else if (text[0] == '#')
        prefix = true;
      else if (text[0] == '0')
        zeros = true;
      else
        break;
    }
    width = TakeNumber(text);
    if (text.starts_with('.')) {
      text.remove_prefix(1);
      precision = TakeNumber(text);
    }
    while (!text.empty() && (text[0] == 'l' || text[0] == 'h')) text.remove_prefix(1);
    if (text.empty()) return;
    letter = text[0];
    rest = text.substr(1);
  }

 private:
  static std::size_t TakeNumber(std::string_view& text) {
    std::size_t number = 0;
    for (; !text.empty() && IsDigit(text[0]); text.remove_prefix(1))
      number = std::min(number * 10 + (text[0] - '0'), kLongestResult);
    return number;
  }
};

std::string Digits(std::uint64_t number, int base) {
  std::array<char, 64> buffer;
  return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), number, base).ptr};
}

// The bits of a number of that many bytes.
std::uint64_t Unsigned(std::int64_t number, int size) {
  return size == 8 ? number : number & ((std::uint64_t{1} << 8 * size) - 1);
}

std::int64_t Signed(std::int64_t number, int size) {
  int unused = 64 - 8 * size;
  return std::int64_t(std::uint64_t(number) << unused) >> unused;
}

}  // namespace

std::string Insert::Format(std::string_view text) const {
  Conversion how(text);
  std::string sign, body;
  bool is_number = true;

  if (kind_ == Kind::kText || (kind_ == Kind::kCharacter && how.letter == 's')) {
    char character = char(number_);
    body = kind_ == Kind::kText ? text_ : std::string_view(&character, 1);
    if (how.letter == 's') body = body.substr(0, how.precision);
    is_number = false;
  } else if (kind_ == Kind::kReal) {
    std::array<char, 400> buffer;
    auto end = std::to_chars(buffer.data(), buffer.data() + buffer.size(), real_, std::chars_format::fixed,
                             how.precision == kNoPrecision ? 6 : int(std::min<std::size_t>(how.precision, 60)));
    body.assign(buffer.data(), end.ptr);
    if (body[0] == '-') {
      sign = "-";
      body.erase(0, 1);
    }
    how.precision = kNoPrecision;
  } else if (how.letter == 'c') {
    body = char(number_);
    is_number = false;
  } else if (how.letter == 'x' || how.letter == 'X' || how.letter == 'p') {
    body = Digits(Unsigned(number_, size_), 16);
    if (how.letter != 'x') body = ToUpper(body);
    if (how.prefix && number_ != 0) sign = how.letter == 'X' ? "0X" : "0x";
  } else if (how.letter == 'u') {
    body = Digits(Unsigned(number_, size_), 10);
  } else if (how.letter == 'o') {
    body = Digits(Unsigned(number_, size_), 8);
  } else {
    std::int64_t value = Signed(number_, size_);
    body = Digits(value < 0 ? 0 - std::uint64_t(value) : value, 10);
    sign = value < 0 ? "-" : how.plus ? "+" : how.blank ? " " : "";
    if (how.letter == 's') how.precision = kNoPrecision;
  }

  bool has_precision = how.precision != kNoPrecision;
  if (is_number && has_precision && body.size() < how.precision) body.insert(0, how.precision - body.size(), '0');
  std::size_t length = sign.size() + body.size();
  std::size_t padding = how.width > length ? how.width - length : 0;
  if (how.left)
    body.append(padding, ' ');
  else if (how.zeros && is_number && !has_precision)
    body.insert(0, padding, '0');
  else
    sign.insert(0, padding, ' ');
  return sign + body + std::string(how.rest);
}

std::size_t FormatInserts(std::string& output, std::string_view format, std::span<const Insert> inserts) {
  if (format.find('%') == format.npos) {
    output += format;
    return format.size();
  }

  struct Piece {
    std::string text;
    std::size_t insert = 0;  // shown behind the text; 0 for none
  };
  std::vector<Piece> pieces(1);
  std::array<std::optional<std::string_view>, 20> conversions;
  for (std::size_t i = 0; i < format.size(); ++i) {
    if (format[i] != '%') {
      pieces.back().text += format[i];
      continue;
    }
    if (++i == format.size()) break;
    if (format[i] < '1' || format[i] > '9') {
      pieces.back().text += format[i];
      continue;
    }
    std::size_t number = format[i] - '0';
    if (number == 1 && i + 1 < format.size() && IsDigit(format[i + 1])) number = 10 + (format[++i] - '0');
    bool shown = true;
    if (i + 1 < format.size() && format[i + 1] == '!') {
      i += 2;
      if (i < format.size() && format[i] == '!') {
        shown = false;
        ++i;
      }
      std::size_t end = std::min(format.find('!', i), format.size());
      conversions[number] = format.substr(std::min(i, end), end - std::min(i, end));
      i = end;
    }
    if (shown) {
      pieces.back().insert = number;
      pieces.emplace_back();
    }
  }

  std::string result;
  for (const Piece& piece : pieces) {
    result += piece.text;
    if (piece.insert > 0 && piece.insert <= inserts.size())
      result += inserts[piece.insert - 1].Format(conversions[piece.insert].value_or("s"));
  }
  if (result.size() > kLongestResult) result.resize(kLongestResult);
  output += result;
  return result.size();
}

std::string FormatResource(unsigned number, std::span<const Insert> inserts) {
  std::string text;
  FormatInserts(text, LoadString(number), inserts);
  return text;
}

}  // namespace core
