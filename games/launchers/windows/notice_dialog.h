// The launcher's message box, in the look of the games client's.
#pragma once

#include "outside/languages/english/common.h"
#include "outside/skin/pictures.h"
#include "outside/skin/skin.h"

namespace games {

class NoticeDialog : public skin::Dialog {
 public:
  explicit NoticeDialog(std::string_view text) { text_.SetCaption(text); }

 private:
  skin::Form Layout() override {
    using namespace skin;
    return {Form::Shape::kPopup, kMessageBox,
            Column({Picture(picture::kSkinWarning, kMessagePicture).Centre(), Space(), text_, Space(),
                    Buttons({Button(IDOK, text::kOk).Default()}).Centre()})};
  }

  CTSText text_{CTSText::kNote, CTSText::kCentre};
};

}  // namespace games
