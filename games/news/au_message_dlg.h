// One line about what the client is doing, for a step that serves no messages. Its owner holds it.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CAuMessageDlg : public CTSDialog {
 public:
  explicit CAuMessageDlg(CWnd* parent) : CTSDialog(parent, kDragStyle | kKeptStyle) {}
  void SetText(std::string_view text);  // shown at once

 private:
  skin::Form Layout() override;

  CTSText text_{CTSText::kNote};
};

}  // namespace games
