#include "outside/skin/controls/bitmap_button.h"

#include <numeric>

#include "outside/skin/drawing.h"
#include "outside/skin/pictures.h"
#include "platform/base/letters.h"

using namespace skin;

namespace {

constexpr struct {
  std::string_view name;
  unsigned picture;
} kGraphics[] = {
    {"Refresh", picture::kSkinRefresh},   {"Back", picture::kSkinBack},
    {"Forward", picture::kSkinForward},   {"Up", picture::kSkinUp},
    {"Add", picture::kSkinAdd},           {"Remove", picture::kSkinRemove},
    {"Close", picture::kSkinClose},       {"Maximise", picture::kSkinMaximise},
    {"Restore", picture::kSkinRestore},   {"Minimise", picture::kSkinMinimise},
    {"Home", picture::kSkinHome},         {"Print", picture::kSkinPrint},
    {"Games Setup", picture::kSkinGames}, {"Your Details", picture::kSkinDetails},
    {"Modem Setup", picture::kSkinModem}, {"Channel Setup", picture::kSkinChannels},
    {"Parental", picture::kSkinParental}, {"Setup", picture::kSkinSetup},
    {"Clubs", picture::kSkinClubs},       {"Friends", picture::kSkinFriends},
    {"About", picture::kSkinInformation}, {"Mail", picture::kSkinMail},
    {"What's On", picture::kSkinWhatsOn}, {"Pager", picture::kSkinPager},
    {"News", picture::kSkinNews},         {"Offers", picture::kSkinOffers},
    {"Competitions", picture::kSkinCup},  {"Help", picture::kSkinQuestion},
    {"Quit", picture::kSkinQuit},         {"Channels", picture::kSkinChannels},
    {"Disconnect", picture::kSkinUnplug},
};
constexpr unsigned kChannelPictures[] = {picture::kSkinGames, picture::kSkinRocket, picture::kSkinDice,
                                         picture::kSkinFlag};

unsigned PictureOf(std::string_view name) {
  for (const auto& graphics : kGraphics)
    if (CompareNoCase(graphics.name, name) == 0) return graphics.picture;
  return kChannelPictures[std::accumulate(name.begin(), name.end(), size_t{0}) % std::size(kChannelPictures)];
}

}  // namespace

void CTSBitmapButton::Paint(HDC dc) {
  PaintFace(dc, highlighted_ ? color::kAccent : RestingColor());
  RECT area = GetClientRect();
  if (const std::string caption = ShownCaption(); !caption.empty()) {
    const RECT line{0, area.bottom - kRowHeight - kGrid, area.right, area.bottom - kGrid};
    const Face face = TextWidth(caption, Face::kLabel) + 2 * kGap <= Width(line) ? Face::kLabel : Face::kText;
    DrawLine(dc, line, caption, Width(line) > kLargeButton.cx ? face : Face::kText,
             Shade(highlighted_ ? color::kField : color::kText), DT_CENTER);
    area = {0, kGrid, area.right, line.top + kGrid / 2};
  }
  const int side = std::min(Width(area), Height(area));
  const int size = side <= kRowHeight ? side : side * 3 / 4 / kGrid * kGrid;
  const Tint tint = !GetEnabled() ? Tint::kFaded : highlighted_ ? Tint::kOnAccent : Tint::kPlain;
  DrawPicture(dc, Centred(area, {size, size}), PictureOf(graphics_), tint);
}
