// The rules for the answers of a sign-up. Each Find...Fault returns the number of the text that says what is wrong,
// or 0.
#pragma once

#include <string_view>

#include "core/base/time_value.h"
#include "duvariv/namespace.h"

namespace duvariv {

inline constexpr int kLongestTitle = 7, kLongestPostcode = 9, kLongestCardNumber = 20, kLongestPhrase = 30;
inline constexpr std::size_t kMostAddressLines = 5;

unsigned FindTitleFault(std::string_view title);
unsigned FindPostcodeFault(std::string_view postcode);  // in capitals
unsigned FindSecurityPhraseFault(std::string_view phrase);
unsigned FindCardNumberFault(std::string_view number);
unsigned FindExpiryMonthFault(std::string_view month);
unsigned FindExpiryFault(unsigned month, std::string_view two_digit_year, const DateFields& today);

// The sales line reads it out with the password, so that a mistake in hearing or typing shows.
char CheckLetter(std::string_view password);
bool IsSalesLineOpen(const DateFields& now);

}  // namespace duvariv
