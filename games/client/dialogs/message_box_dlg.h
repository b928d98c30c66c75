// The general message box: a picture, a text, perhaps a field or a list, and one or two buttons.
#pragma once

#include "games/client/dialogs/message_box.h"
#include "outside/skin/skin.h"
#include "outside/skin/typing_pause.h"

namespace games {

// One object can be shown several times. Each Show that displays a box replaces the text and the
// style, while the rows stay until SetList and the input until SetInput or a button of a password
// box changes it.
class CMessageBoxDlg : public CIFMessageBox {
 public:
  enum : unsigned {
    kCloseButton = 5000,
    kMessageText = 5001,
    kFirstButton = 5002,
    kSecondButton = 5003,
    kInputField = 5004,
    kList = 5007,
  };
  static constexpr unsigned kCloseTimer = 14;

  int Show(std::string_view text, MessageStyle style) override;
  // Layout copies this into the field, so it has to be set before Show.
  void SetInput(std::string_view text) override { input_ = text; }
  std::string GetInput() const override { return input_; }
  void SetList(std::vector<std::string> rows) override { rows_ = std::move(rows); }

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 private:
  skin::Form Layout() override;
  skin::Items Answers();
  bool OnInitDialog() override;
  void OnFirst();
  void OnSecond();
  void OnClose() { EndDialog(IDOK); }
  // Follows each change of the field, so that OK is enabled just while there is something to
  // return.
  void OnInputChanged() { first_.SetEnabled(!field_.GetText().empty()); }

  std::string text_, input_;
  std::vector<std::string> rows_;
  MessageStyle style_ = MessageStyle::kPlain;
  skin::TypingPause typing_;
  CTSText message_{CTSText::kNote, CTSText::kCentre};
  CTSButton first_;
  CTSEditBox field_;
  CTSListBox list_;
};

}  // namespace games
