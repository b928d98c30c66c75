/*
 * Turns window places into settings text and back. Both parsers take their numbers from
 * NumbersInBraces, which gives an empty list for faulty text, so their check of the count also
 * catches every bad number. Positions are stored as width and height but held as right and bottom
 * edges.
 */
#include "mailapp/shell/frame/placement_text.h"

#include <charconv>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "core/base/format.h"
#include "core/base/text.h"
#include "platform/draw/region.h"

namespace mailapp {
namespace {

// With each number at most this large, left plus width stays within 60000 and can't overflow.
constexpr int kFarthest = 30000;

// Negative numbers may have been written as unsigned ones.
std::optional<int> ParseCoordinate(std::string_view text) {
  text = core::Trim(text);
  std::int64_t wide = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), wide);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  // Keeping the low 32 bits turns 4294967292 into -4, while 2147483647 stays as it is and fails
  // the range check.
  const auto number = std::int32_t(std::uint32_t(wide));
  if (number < -kFarthest || number > kFarthest) return std::nullopt;
  return number;
}

// The numbers between the braces; none if one of them is faulty.
std::vector<int> NumbersInBraces(std::string_view text) {
  const std::size_t open = text.find('{'), close = text.find('}');
  // A missing '{' is npos, which is greater than the place of any '}', so it is refused here too.
  if (close == text.npos || open > close) return {};
  std::vector<int> numbers;
  for (std::string rest(text.substr(open + 1, close - open - 1)); !rest.empty();) {
    const std::optional<int> number = ParseCoordinate(core::CutToken(rest, ','));
    if (!number) return {};
    numbers.push_back(*number);
  }
  return numbers;
}

bool IsYes(std::string_view word) { return core::StartsWithNoCase(core::Trim(word), "Y"); }
const char* YesOrNo(bool yes) { return yes ? "YES" : "NO"; }

}  // namespace

std::optional<RECT> ParsePosition(std::string_view text) {
  const std::vector<int> n = NumbersInBraces(text);
  if (n.size() != 4 || n[2] <= 0 || n[3] <= 0) return std::nullopt;
  return RECT{n[0], n[1], n[0] + n[2], n[1] + n[3]};
}

std::string FormatPosition(const RECT& place) {
  return core::FormatStr("{%1!ld!,%2!ld!,%3!ld!,%4!ld!}", place.left, place.top, Width(place), Height(place));
}

std::optional<IconState> ParseIconState(std::string_view text) {
  const std::vector<int> n = NumbersInBraces(text);
  if (n.size() != 2) return std::nullopt;
  // The search begins at the closing brace, so that the comma between the two numbers isn't taken
  // for the one before the last word.
  const std::size_t comma = text.find(',', text.find('}'));
  return IconState{IsYes(text), {n[0], n[1]}, comma != text.npos && IsYes(text.substr(comma + 1))};
}

std::string FormatIconState(const IconState& state) {
  return core::FormatStr("%1, {%2!ld!,%3!ld!}, %4", YesOrNo(state.minimized), state.place.x, state.place.y,
                         YesOrNo(state.opens_maximized));
}

}  // namespace mailapp
