/*
 * Draws one of the player's choices as a button with its key in the top row, its picture in the
 * middle and its caption at the bottom. PictureOf serves the table view as well, so a hand looks
 * the same in both places.
 */
#include "games/sample/hand_button.h"

#include "games/sample/pictures.h"
#include "outside/skin/drawing.h"

namespace games::sample {
namespace {

constexpr SIZE kButtonSize{104, 80}, kPictureSize{48, 48};

}  // namespace

unsigned PictureOf(Hand hand) {
  // The order has to follow the values of Hand, since the hand itself is the index and its range
  // isn't checked.
  constexpr unsigned kPictures[kHands] = {picture::kSampleStone, picture::kSamplePaper, picture::kSampleScissors};
  return kPictures[int(hand)];
}

skin::Control::Fitting HandButton::Fit() const { return {.least = kButtonSize, .grows_across = true}; }

void HandButton::Paint(HDC dc) {
  using namespace skin;
  PaintFace(dc, color::kButton);
  const RECT inside = InflateRect(GetClientRect(), -kGap, -kGrid);
  const int name_top = inside.bottom - kFieldHeight;
  DrawLine(dc, {inside.left, inside.top, inside.right, inside.top + kRowHeight}, std::string(1, KeyOf(hand_)),
           Face::kLabel, Shade(color::kQuietText));
  DrawPicture(dc, Centred({inside.left, inside.top + kGrid, inside.right, name_top}, kPictureSize), PictureOf(hand_),
              GetEnabled() ? Tint::kPlain : Tint::kFaded);
  DrawLine(dc, {inside.left, name_top, inside.right, inside.bottom}, GetCaption(), Face::kLabel, Shade(color::kText),
           DT_CENTER);
}

}  // namespace games::sample
