// A large button that shows a hand, its name and its key.
#pragma once

#include "games/sample/duel.h"
#include "outside/skin/controls/pressable.h"

namespace games::sample {

unsigned PictureOf(Hand hand);
constexpr char KeyOf(Hand hand) { return char('1' + int(hand)); }

class HandButton : public skin::Pressable {
 public:
  explicit HandButton(Hand hand) : hand_(hand) {}

  Hand hand() const { return hand_; }
  Fitting Fit() const override;

 private:
  void Paint(HDC dc) override;

  const Hand hand_;
};

}  // namespace games::sample
