/*
 * Makes the lines that part a message, and recognises the plain-text kind. Uniqueness comes from a
 * counter shared by all threads, the time in seconds and random digits. A separator is recognised
 * by its length and its two ends; the ten characters between them are not looked at.
 */
#include "message/body/boundary.h"

#include <atomic>
#include <cstdint>
#include <random>

#include "core/base/time_value.h"
#include "message/body/strings.h"
#include "platform/base/resources.h"

namespace message {
namespace {

constexpr std::string_view kDigits = "+'()_,-./:=?0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
constexpr std::string_view kSeparatorBegin = "-----------------------------(";
constexpr std::string_view kSeparatorEnd = ")-----------------------------";

void AppendNumber(std::string& text, std::uint32_t number) {
  // Lowest digit first, to base 74: 100 becomes "E'". Zero still gives one digit.
  do text += kDigits[number % kDigits.size()];
  while (number /= kDigits.size());
}

// A counter, the time and random digits, until the text has that length.
std::string AppendUnique(std::string text, std::size_t length) {
  static std::atomic<std::uint16_t> counter;
  thread_local std::mt19937 random{std::random_device{}()};
  // Counter and time take at most three and six digits, so ten characters suffice for a separator,
  // whose length IsSeparatorLine checks.
  AppendNumber(text, counter++);
  AppendNumber(text, CurrentTime().Seconds());
  while (text.size() < length) AppendNumber(text, random() % kDigits.size());
  return text;
}

}  // namespace

std::string MakeBoundary() { return AppendUnique("_Larkmoor_", 50); }

std::string BoundaryLine(std::string_view boundary) { return "--" + std::string(boundary); }

std::string CloseBoundaryLine(std::string_view boundary) { return BoundaryLine(boundary) + "--"; }

std::string MimePreambleText() { return LoadString(text::kMimePreamble); }

std::string MakeSeparatorLine() {
  return std::string(kSeparatorBegin) + AppendUnique({}, 10) + std::string(kSeparatorEnd);
}

bool IsSeparatorLine(std::string_view line) {
  return line.size() == 70 && line.starts_with(kSeparatorBegin) && line.ends_with(kSeparatorEnd);
}

}  // namespace message
