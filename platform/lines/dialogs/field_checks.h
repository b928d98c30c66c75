// What the dialogs of this folder share.
#pragma once

#include <algorithm>
#include <string>

#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"

constexpr WPARAM kCountryCodeDigits = 4, kAreaCodeDigits = 10;

inline std::string FieldText(HWND dialog, unsigned field) {
  std::string text = GetDlgItemText(dialog, field);
  text.erase(text.find_last_not_of(' ') + 1);
  return text.erase(0, text.find_first_not_of(' '));
}

inline bool HoldsOnlyDigits(HWND dialog, unsigned field) {
  return std::ranges::all_of(FieldText(dialog, field), IsDigit);
}

// Says what is wrong and puts the focus there. Returns false, so that a check can end with it.
inline bool Refuse(HWND dialog, unsigned field, unsigned text) {
  MessageBox(dialog, LoadString(text), GetWindowText(dialog), MB_ICONWARNING);
  SetFocus(GetDlgItem(dialog, field));
  SendDlgItemMessage(dialog, field, EM_SETSEL, 0, -1);
  return false;
}
