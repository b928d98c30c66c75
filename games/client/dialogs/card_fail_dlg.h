// Tells the player that the credit card account could not be validated.
#pragma once

#include "games/client/dialogs/message_box.h"

namespace games {

class CCardFailDlg : public CIFMessageBox {
 public:
  int Show(std::string_view, MessageStyle) override { return Run(); }

 private:
  skin::Form Layout() override;
};

}  // namespace games
