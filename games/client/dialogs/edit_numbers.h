// Numbers and dates in edit boxes.
#pragma once

#include <string>

class CTSEditBox;

namespace games {

std::string ZeroPad(std::string text, int width);  // A longer text stays as it is.
std::string FormatNumber(unsigned long value, int width);

void SetEditNumber(CTSEditBox& box, long value, int width = 0);  // -7 in width 3 is "-007"
long GetEditNumber(const CTSEditBox& box);                       // 0 for a text that is no number
void ZeroPadEdit(CTSEditBox& box, int width);
// The box's number. One that is negative or above the maximum is replaced by the maximum.
unsigned long ClampEditValue(CTSEditBox& box, unsigned long maximum);

bool IsValidDate(int year, int month, int day);
constexpr bool InRange(long value, long least, long most) { return value >= least && value <= most; }

}  // namespace games
