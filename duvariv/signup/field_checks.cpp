/*
 * Checks one sign-up field per function and returns the text number of the first rule that is
 * broken, so the order of the tests decides which message a field with several faults gets. The
 * current date and time are passed in rather than read from a clock, which lets a caller ask about
 * any day. Two helpers for the sales line, a check letter and its opening hours, follow the field
 * rules.
 */
#include "duvariv/signup/field_checks.h"

#include <algorithm>

#include "core/base/text.h"
#include "duvariv/signup/strings.h"
#include "message/body/regexp.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

// The 124 areas of the United Kingdom, the Channel Islands and the Isle of Man; then district, sector and unit.
constexpr std::string_view kPostcodePattern =
    "^([BEGLMNSW]|A[BL]|B[ABDHLNRST]|C[ABFHMORTVW]|D[ADEGHLNTY]|E[CHNX]|F[KY]|G[LUY]|H[ADGPRSUX]|I[GMPV]|JE|K[ATWY]|"
    "L[ADELNSU]|M[EKL]|N[EGNPRW]|O[LX]|P[AEHLOR]|R[GHM]|S[AEGKLMNOPRSTWY]|T[ADFNQRSW]|UB|W[ACDFNRSV]|YO|ZE)"
    "[0-9][0-9ABEHMNPRVWXY]? [0-9][ABDEFGHJLNPQRSTUWXYZ][ABDEFGHJLNPQRSTUWXYZ]$";

}  // namespace

unsigned FindTitleFault(std::string_view title) {
  if (std::ssize(title) > kLongestTitle) return text::kTooManyCharacters;
  if (Trim(title).empty()) return text::kTitleMissing;
  return EqualsNoCase(title, LoadString(text::kOtherTitle)) ? text::kTitleIsOther : 0;
}

unsigned FindPostcodeFault(std::string_view postcode) {
  constexpr std::size_t kShortest = 5;
  // Static, so that the pattern is built once, at the first call.
  static const message::RegExp pattern(kPostcodePattern);
  if (Trim(postcode).empty()) return text::kPostcodeMissing;
  if (std::ssize(postcode) > kLongestPostcode) return text::kTooManyCharacters;
  if (postcode.size() < kShortest) return text::kPostcodeTooShort;
  return pattern.Match(postcode) ? 0 : text::kPostcodeInvalid;
}

unsigned FindSecurityPhraseFault(std::string_view phrase) {
  const auto is_allowed = [](char c) {
    // A character counts as a letter if its small and capital forms differ.
    return ToLower(c) != ToUpper(c) || IsDigit(c) || IsBlank(c) || c == ',' || c == '.';
  };
  if (Trim(phrase).empty()) return text::kPhraseMissing;
  if (std::ssize(phrase) > kLongestPhrase) return text::kTooManyCharacters;
  return std::ranges::all_of(phrase, is_allowed) ? 0 : text::kPhraseInvalid;
}

unsigned FindCardNumberFault(std::string_view number) {
  constexpr int kFewestDigits = 13;
  number = Trim(number);
  if (number.empty()) return text::kCardNumberMissing;
  // Only digits count towards the minimum, while the maximum below also counts blanks between
  // groups: "4111 1111 1111 1111" has 16 digits but 19 characters.
  if (std::ranges::count_if(number, IsDigit) < kFewestDigits) return text::kCardNumberTooShort;
  if (std::ssize(number) > kLongestCardNumber) return text::kTooManyCharacters;
  return number.starts_with('4') || number.starts_with('5') ? 0 : text::kWrongCardType;
}

unsigned FindExpiryMonthFault(std::string_view month) {
  if (month.empty()) return text::kExpiryMissing;
  const std::uint32_t number = ParseNumber(month);
  return number >= 1 && number <= std::size(kMonthNames) ? 0 : text::kExpiryMonthInvalid;
}

unsigned FindExpiryFault(unsigned month, std::string_view two_digit_year, const DateFields& today) {
  constexpr int kCentury = 100, kLongestValidity = 10;
  if (two_digit_year.empty()) return text::kExpiryMissing;
  int years_ahead = static_cast<int>(ParseNumber(two_digit_year) % kCentury) - today.year % kCentury;
  // Moves the difference to the nearest century. In 1999, "09" gives 9 - 99 = -90 and becomes 10,
  // just within the limit; "50" gives -49, stays as it is and counts as past.
  if (years_ahead <= -kCentury / 2)
    years_ahead += kCentury;
  else if (years_ahead >= kCentury / 2)
    years_ahead -= kCentury;
  if (years_ahead > kLongestValidity) return text::kExpiryOutOfRange;
  if (years_ahead > 0) return 0;
  // The month matters only when the card ends in the current year; in a later year it is not
  // looked at.
  if (years_ahead < 0 || static_cast<int>(month) < today.month) return text::kCardExpired;
  return static_cast<int>(month) == today.month ? text::kCardExpiresSoon : 0;
}

char CheckLetter(std::string_view password) {
  constexpr std::size_t kAlphabet = 26;
  std::size_t sum = 0;
  // Every second byte counts double, so that swapping neighbours changes the sum. "abc" gives 97 +
  // 196 + 99 = 392, which leaves 2 and so 'C'; "bac" gives 391 and so 'B'.
  for (std::size_t at = 0; at < password.size(); ++at) sum += static_cast<unsigned char>(password[at]) * (1 + at % 2);
  return sum > 0 ? static_cast<char>('A' + sum % kAlphabet) : ' ';
}

bool IsSalesLineOpen(const DateFields& now) {
  constexpr int kFriday = 4;
  constexpr std::pair kOpens{9, 0}, kCloses{17, 30};
  // Pairs compare by hour first and then by minute, so 17:29 is still open and 17:30 is not.
  const std::pair time{now.hour, now.minute};
  return now.weekday <= kFriday && time >= kOpens && time < kCloses;
}

}  // namespace duvariv
