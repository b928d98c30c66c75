#include "games/client/dialogs/card_fail_dlg.h"

#include "outside/languages/english/common.h"
#include "outside/languages/english/skin.h"
#include "outside/skin/pictures.h"

namespace games {

skin::Form CCardFailDlg::Layout() {
  using namespace skin;
  constexpr SIZE kSize{375, 246};
  return {Form::Shape::kPopup, kSize,
          Column({Row({Picture(picture::kSkinWarning, kMessagePicture), Note(text::kCardNotValidated)}).Gap(kMargin),
                  Note(text::kCardNotOpened), Note(text::kCardOtherComputer), Note(text::kCardHelpDesk).GrowDown(),
                  Buttons({Button(IDOK, text::kClose).Default()}).Centre()})};
}

}  // namespace games
