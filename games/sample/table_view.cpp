/*
 * Paints a duel that it only reads: a panel for each player at the left and right edges, and the
 * score in the space between them. Each paint works out pictures, wins and highlighting afresh
 * from the duel and passes them to PaintSide as two Side values. No state of the game is kept
 * here, so Update has nothing to do but ask for a redraw.
 */
#include "games/sample/table_view.h"

#include "games/sample/hand_button.h"
#include "games/sample/pictures.h"
#include "games/sample/strings.h"
#include "outside/skin/drawing.h"

namespace games::sample {
namespace {

using namespace skin;

constexpr SIZE kSide{128, 148}, kPictureSize{88, 88};
constexpr int kScoreWidth = 72, kLamp = 10, kLitEdge = 2;

}  // namespace

Control::Fitting TableView::Fit() const {
  // Two sides of 128 and a score of 72 make a least width of 328. Any extra width goes to the
  // score, as the sides keep theirs.
  return {.least = {2 * kSide.cx + kScoreWidth, kSide.cy}, .grows_across = true};
}

void TableView::Paint(HDC dc) {
  const Duel::Score score = duel_.score();
  const unsigned other_waits = duel_.OpponentHasChosen() ? picture::kSampleHidden : picture::kSampleThinking;
  Side own{text::kSampleYou, picture::kSampleThinking, score.own},
      other{text::kSampleOpponent, other_waits, score.other};
  // A finished throw stays on the table until the player chooses again.
  if (const std::optional<Hand> pending = duel_.PendingHand()) {
    // Only the player's own hand is shown now. The other side keeps the picture chosen above,
    // which tells whether the opponent has chosen but not what.
    own.picture = PictureOf(*pending);
  } else if (const std::optional<Duel::Throw> last = duel_.LastThrow()) {
    own = {own.name, PictureOf(last->own), own.wins, Beats(last->own, last->other)};
    other = {other.name, PictureOf(last->other), other.wins, Beats(last->other, last->own)};
  }

  const RECT area = GetClientRect();
  PaintSide(dc, {0, 0, kSide.cx, area.bottom}, own);
  PaintSide(dc, {area.right - kSide.cx, 0, area.right, area.bottom}, other);
  DrawLine(dc, {kSide.cx, 0, area.right - kSide.cx, area.bottom},
           std::to_string(score.own) + " : " + std::to_string(score.other), Face::kTitle, color::kText, DT_CENTER);
}

void TableView::PaintSide(HDC dc, const RECT& area, const Side& side) const {
  FillFramed(dc, area, color::kField, side.lit ? color::kAccent : color::kField, kLitEdge, 2 * kCorner);
  DrawLine(dc, {area.left, area.top + kGrid, area.right, area.top + kGrid + kTitleHeight}, LoadText(side.name),
           Face::kLabel, color::kQuietText, DT_CENTER);
  DrawPicture(dc, Centred(area, kPictureSize), side.picture);

  const int lamps = duel_.WinsNeeded(), step = kLamp + kGap;
  // No gap follows the last lamp, hence one kGap less: three lamps take 3 * 10 + 2 * kGap.
  const RECT row =
      Centred({area.left, area.bottom - kTitleHeight - kGap, area.right, area.bottom}, {lamps * step - kGap, kLamp});
  for (int lamp = 0; lamp < lamps; ++lamp)
    FillRounded(dc, {row.left + lamp * step, row.top, row.left + lamp * step + kLamp, row.bottom},
                lamp < side.wins ? color::kAccent : color::kButton, kLamp / 2);
}

}  // namespace games::sample
