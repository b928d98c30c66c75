#include "core/base/text.h"

#include <algorithm>
#include <charconv>

namespace core {

std::string ToLower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = ToLower(c);
  return lower;
}

std::string ToUpper(std::string_view text) {
  std::string upper(text);
  for (char& c : upper) c = ToUpper(c);
  return upper;
}

int CompareNoCase(std::string_view a, std::string_view b) {
  std::size_t common = std::min(a.size(), b.size());
  for (std::size_t i = 0; i < common; ++i) {
    int difference = std::uint8_t(ToLower(a[i])) - std::uint8_t(ToLower(b[i]));
    if (difference != 0) return difference;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool EqualsNoCase(std::string_view a, std::string_view b) { return a.size() == b.size() && CompareNoCase(a, b) == 0; }

bool StartsWithNoCase(std::string_view text, std::string_view start) {
  return EqualsNoCase(text.substr(0, start.size()), start);
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}

std::size_t TrimTrailingBlanks(std::string& text) {
  text.resize(text.find_last_not_of(" \t") + 1);
  return text.size();
}

void CollapseBlanks(std::string& text, Blanks mode) {
  if (mode == Blanks::kRemove) {
    std::erase_if(text, IsBlank);
    return;
  }
  std::string kept(Trim(text));
  if (mode == Blanks::kSingle) {
    kept.erase(std::unique(kept.begin(), kept.end(), [](char a, char b) { return IsBlank(a) && IsBlank(b); }),
               kept.end());
    std::ranges::replace(kept, '\t', ' ');
  }
  text = std::move(kept);
}

void StringDropRight(std::string& text, std::size_t count) {
  if (count <= text.size()) text.resize(text.size() - count);
}

std::string CutToken(std::string& text, char separator) {
  std::size_t end = text.find(separator);
  std::string token = text.substr(0, end);
  text.erase(0, end == std::string::npos ? end : end + 1);
  return token;
}

std::string StripAmpersands(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '&' && ++i == text.size()) break;
    plain += text[i];
  }
  return plain;
}

std::uint32_t ParseNumber(std::string_view text, int base) {
  text = Trim(text);
  bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  if ((base == 0 || base == 16) && StartsWithNoCase(text, "0x")) {
    text.remove_prefix(2);
    base = 16;
  } else if (base == 0) {
    base = text.starts_with('0') ? 8 : 10;
  }
  std::uint32_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  if (error == std::errc::result_out_of_range) return 0xFFFFFFFF;
  return negative ? 0 - number : number;
}

std::optional<std::uint32_t> ParseWholeNumber(std::string_view text) {
  std::uint32_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

}  // namespace core
