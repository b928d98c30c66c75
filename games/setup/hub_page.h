// A page of the setup hub that opens dialogs of its own. While one is open, the page and the hub are disabled.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class HubPage : public CTSDialog {
 public:
  HubPage(CWnd* hub, CTSDIALOG_ID id) : CTSDialog(hub, kNotCentredStyle | kDragStyle, id) {}
  const MessageMap& Messages() override;

  // A row with a text on the left and the buttons that it explains on the right.
  static skin::Item Explained(skin::Item note, skin::Items buttons);

 protected:
  void OpenDialog(CTSDialog* dialog);  // It becomes the chained child.
  void CloseDialog();
  LRESULT UpdateAccess(WPARAM enable, LPARAM = 0);
};

}  // namespace games
