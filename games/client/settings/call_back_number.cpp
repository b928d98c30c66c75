/*
 * Checks a number against the settings' minimum length first and their area codes second, and
 * returns the message for the first rule that it breaks.
 */
#include "games/client/settings/call_back_number.h"

#include <algorithm>

#include "games/client/texts.h"
#include "outside/languages/english/details.h"

namespace games {

std::string CallBackNumberFault(const CTSRegistry& settings, std::string_view number) {
  if (number.empty()) return {};
  if (number.size() < settings.min_digits) return ClientText(text::kCallBackTooShort, settings.min_digits);
  const CTSStringArray& codes = settings.area_codes;
  const bool known = std::ranges::any_of(codes, [&](const std::string& code) { return number.starts_with(code); });
  // With no area codes in the settings, any area passes.
  return known || codes.empty() ? "" : ClientText(text::kCallBackWrongArea);
}

}  // namespace games
