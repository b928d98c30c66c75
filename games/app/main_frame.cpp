/*
 * Paints the background of the main window. Paint fills the band and border first, if there is a
 * band, then the inside: a picture above the button during a game, otherwise the backdrop with the
 * wordmark on top.
 */
#include "games/app/main_frame.h"

#include "games/app/pictures.h"
#include "games/client/texts.h"
#include "outside/languages/english/client.h"
#include "outside/skin/drawing.h"
#include "outside/skin/pictures.h"

namespace games {
namespace {

using namespace skin;

constexpr SIZE kBackdropSize{640, 480};

// Between the large buttons and the toolbar, where no panel covers it.
void PaintWordmark(HDC dc, const RECT& inside) {
  constexpr std::string_view kWordmark = "T E S S A R I L";
  constexpr int kLogoSize = 28, kLift = 16, kShift = 36;
  const int width = kLogoSize + kMargin + TextWidth(kWordmark, Face::kTitle);
  // Logo, gap and text are centred as one block and then moved right. In an area from 0 to 640, a
  // block 240 wide starts at 200 + 36 = 236.
  const int left = (inside.left + inside.right - width) / 2 + kShift, bottom = inside.bottom - kLift;
  DrawPicture(dc, {left, bottom - kLogoSize, left + kLogoSize, bottom}, picture::kTessarilIcon);
  DrawLine(dc, {left + kLogoSize + kMargin, bottom - kLogoSize, inside.right, bottom}, kWordmark, Face::kTitle,
           color::kPanel);
}

void PaintBand(HDC dc, const RECT& band, bool with_title) {
  constexpr int kLogoSize = 12;
  const RECT logo =
      Centred({band.left, band.top, band.left + 2 * kFrameBorder + kLogoSize, band.bottom}, {kLogoSize, kLogoSize});
  DrawPicture(dc, logo, picture::kSkinLogo);
  if (with_title)
    DrawLine(dc, {logo.right + kGap, band.top, band.right, band.bottom}, ClientText(text::kClientTitle), Face::kLabel,
             color::kText);
}

}  // namespace

void MainFrame::Paint(HDC dc, const RECT& client) const {
  // Without a band there is no border either, and the inside is the whole client area.
  const int border = band_height ? kFrameBorder : 0;
  const RECT inside{border, band_height, client.right - border, client.bottom - border};
  if (band_height) {
    const int saved = SaveDC(dc);
    // Keeps the fill off the inside, which is painted separately. The clip has to be undone by
    // RestoreDC before that, or nothing would appear there.
    ExcludeClipRect(dc, inside);
    FillSolidRect(dc, client, color::kField);
    PaintBand(dc, {0, 0, client.right, band_height}, !in_game);
    RestoreDC(dc, saved);
  }
  FillSolidRect(dc, inside, in_game ? color::kPanel : color::kBackdrop);
  if (in_game) {
    constexpr int kPictureSize = 36;
    // Leaves out the strip that the button takes at the bottom, so the picture is centred in the
    // rest.
    const RECT above_button{inside.left, inside.top, inside.right, inside.bottom - kButtonHeight - kGrid};
    return DrawPicture(dc, Centred(above_button, {kPictureSize, kPictureSize}), picture::kSkinGames);
  }
  // Drawn at a fixed size from the top left corner; a larger window shows the fill colour beyond
  // it.
  DrawPicture(dc, {inside.left, inside.top, inside.left + kBackdropSize.cx, inside.top + kBackdropSize.cy},
              picture::kTessarilBackdrop);
  PaintWordmark(dc, inside);
}

}  // namespace games
