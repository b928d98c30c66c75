/*
 * Turns a tray's state into a listing and walks that listing through a private list model, handing
 * out the item of one row at a time.
 */
#include "mailapp/windows/trays/tray_walk.h"

#include <utility>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"

namespace mailapp {

TrayListing ListingOf(DocTray& tray, TrayKind kind) {
  TrayListing listing{kind, tray.order(), tray.shown()};
  // The owners depend on the pane: a box pane uses its box id, other unfiled kinds the seat, and
  // filed kinds the selector. A filed kAll keeps them empty.
  if (IsBoxPane(ClassOf(kind)))
    listing.owners = {tray.box_id()};
  else if (ClassOf(kind) != TrayClass::kFiled)
    listing.owners = {GetApp().seat()};
  else if (kind != TrayKind::kAll)
    listing.owners = tray.Selector();
  return listing;
}

TrayWalk::TrayWalk(items::OfflineMailBase& mail, TrayListing listing, const ItemDisplay& from)
    : model_(mail), from_(from) {
  model_.Configure(std::move(listing));
}

const items::MessageItem* TrayWalk::Next() {
  if (!std::exchange(started_, true)) {
    place_ = from_ ? model_.Locate(from_) : uikit::RowPlace{model_.First()};
    // If the row found sorts before the key, the walk ends at once. An empty place stays empty, so
    // later calls return null too.
    if (place_ && from_ && model_.listing().IsBefore(DisplayOf(TrayListModel::ItemAt(place_)), from_)) place_ = {};
  } else if (place_ && !model_.Step(place_, 1)) {
    place_ = {};
  }
  model_.Trim(1, place_);
  return place_ ? &TrayListModel::ItemAt(place_) : nullptr;
}

}  // namespace mailapp
