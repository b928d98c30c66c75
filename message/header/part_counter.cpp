/*
 * Searches the subject from its end for two numbers joined by "/" or "of". Each failed try leaves
 * the remaining text shorter, so the search moves left until a counter fits or nothing is left.
 * The key is the subject without the part's own number, which makes it equal for all parts.
 */
#include "message/header/part_counter.h"

#include <algorithm>

#include "core/base/text.h"

namespace message {
namespace {

// Larger numbers are not taken for counters; 16383 also fits the 16-bit fields.
constexpr std::uint32_t kMost = 0x3FFF;

// Takes from the end of the text.
void DropBlanks(std::string_view& text) {
  while (text.ends_with(' ')) text.remove_suffix(1);
}

// Cuts the digits off the end of the text; without any there, the text stays unchanged.
std::optional<std::uint32_t> TakeNumber(std::string_view& text) {
  if (text.empty() || !IsDigit(text.back())) return {};
  std::size_t begin = text.size();
  while (begin > 0 && IsDigit(text[begin - 1])) --begin;
  const std::uint32_t number = ParseNumber(text.substr(begin));
  text = text.substr(0, begin);
  return number;
}

}  // namespace

std::optional<PartCounter> ParsePartCounter(std::string_view subject) {
  for (std::string_view left = subject; !left.empty();) {
    if (!IsDigit(left.back())) {
      left.remove_suffix(1);
      continue;
    }
    const std::string_view tail = subject.substr(left.size());
    const std::uint32_t total = *TakeNumber(left);

    std::string_view before = left;
    DropBlanks(before);
    const bool is_slash = before.ends_with('/');
    if (!is_slash && (before.size() < 2 || !EqualsNoCase(before.substr(before.size() - 2), "of"))) continue;
    before.remove_suffix(is_slash ? 1 : 2);
    DropBlanks(before);
    const std::optional<std::uint32_t> number = TakeNumber(before);
    if (!number) continue;

    std::string_view third = before;
    DropBlanks(third);
    // In "12/31/1999" the pair 31/1999 has another number and slash before it. All three are
    // skipped together, or the search would go on to find "12/31".
    if (is_slash && third.ends_with('/')) {
      third.remove_suffix(1);
      DropBlanks(third);
      if (TakeNumber(third)) {
        left = third;
        continue;
      }
    }
    if (*number > kMost || total > kMost) continue;
    PartCounter counter{std::string(before) + std::string(tail), std::uint16_t(*number), std::uint16_t(total)};
    // "plan.zip [2/5]" leaves "plan.zip []", which loses its brackets and becomes "plan.zip [5]".
    // "plan part 2 of 5" becomes "plan part [5]".
    if (counter.key.ends_with("[]")) counter.key.resize(counter.key.size() - 2);
    counter.key += "[" + std::to_string(total) + "]";
    return counter;
  }
  return {};
}

}  // namespace message
