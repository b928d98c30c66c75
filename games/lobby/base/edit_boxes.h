// Edit boxes for nicknames and numbers.
#pragma once

#include <string>

#include "games/client/dialogs/edit_numbers.h"
#include "outside/skin/controls/edit_box.h"

namespace games {

class NicknameBox : public CTSEditBox {
 public:
  static constexpr int kLongest = 20;

  NicknameBox() {
    SetConvertCase(kCapitals);
    SetFilter(std::string(skin::kLettersAndDigits) + ' ');
    SetMaxLength(kLongest);
  }
};

class TwoDigitBox : public CTSEditBox {
 public:
  static constexpr int kDigits = 2, kWidth = 32;

  TwoDigitBox() {
    // The namespace is needed here, since kDigits alone is the count above.
    SetFilter(skin::kDigits);
    SetMaxLength(kDigits);
  }
  // The filter and the length let the player type 0 to 99; a narrower range, as for hours, is the
  // caller's to check.
  int Get() const { return static_cast<int>(GetEditNumber(*this)); }
  void Set(int number) { SetEditNumber(*this, number, kDigits); }
};

}  // namespace games
