// Goes through the rows of a tray without its window, and holds only a few of them at a time.
//
//   for (TrayWalk walk(mail, ListingOf(tray, TrayKind::kOutTray)); const items::MessageItem* item = walk.Next();) ...
#pragma once

#include "mailapp/windows/trays/tray_list_model.h"

namespace mailapp {

class DocTray;

// What the tray, or that pane of a mail box, lists now.
TrayListing ListingOf(DocTray& tray, TrayKind kind);

class TrayWalk {
 public:
  // Starts at the key's row, or at the first row without a key.
  TrayWalk(items::OfflineMailBase& mail, TrayListing listing, const ItemDisplay& from = {});

  const items::MessageItem* Next();  // null after the last; it lasts until the next call

 private:
  TrayListModel model_;
  const ItemDisplay from_;
  uikit::RowPlace place_;
  bool started_ = false;
};

}  // namespace mailapp
