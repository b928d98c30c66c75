/*
 * Lays out the pop-up that shows the product's logo and version above a page; PageDlg supplies the
 * page view and the way back.
 */
#include "games/news/about_dlg.h"

#include <algorithm>

#include "games/client/texts.h"
#include "outside/languages/english/news.h"
#include "outside/skin/pictures.h"

namespace games {

skin::Form CAboutDlg::Layout() {
  using namespace skin;
  constexpr SIZE kSize{376, 264};
  std::string version = settings().version;
  // Works on a copy, so the setting keeps its spaces: "1.0 beta" is shown as "1.0.beta".
  std::ranges::replace(version, ' ', '.');
  return Popup(TitleRow(Title(text::kAboutTitle)),
               {Row({Picture(picture::kSkinLogo, kMessagePicture),
                     Column({Label(text::kAboutProduct), Note(ClientText(text::kAboutVersion, version))})})
                    .Gap(kMargin),
                View()},
               {Button(kCloseButton, text::kClose).Default()}, kSize);
}

}  // namespace games
