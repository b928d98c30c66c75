#include "games/client/dialogs/edit_numbers.h"

#include <chrono>
#include <cstdlib>

#include "outside/skin/controls/edit_box.h"

namespace games {

std::string ZeroPad(std::string text, int width) {
  if (int(text.size()) < width) text.insert(0, size_t(width) - text.size(), '0');
  return text;
}

std::string FormatNumber(unsigned long value, int width) { return ZeroPad(std::to_string(value), width); }

void SetEditNumber(CTSEditBox& box, long value, int width) {
  const auto bits = static_cast<unsigned long>(value);
  box.SetText(value < 0 ? "-" + FormatNumber(0 - bits, width) : FormatNumber(bits, width));
}

long GetEditNumber(const CTSEditBox& box) { return std::strtol(box.GetText().c_str(), nullptr, 10); }

void ZeroPadEdit(CTSEditBox& box, int width) { box.SetText(ZeroPad(box.GetText(), width)); }

unsigned long ClampEditValue(CTSEditBox& box, unsigned long maximum) {
  const auto value = static_cast<unsigned long>(GetEditNumber(box));
  if (value <= maximum) return value;
  box.SetText(std::to_string(maximum));
  return maximum;
}

bool IsValidDate(int year, int month, int day) {
  constexpr int kMonths = 12, kMostDays = 31;
  return InRange(month, 1, kMonths) && InRange(day, 1, kMostDays) && (std::chrono::year(year) / month / day).ok();
}

}  // namespace games
