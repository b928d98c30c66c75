// The rows of a mail tray, in their order. Only those are read that somebody has looked at.
//
//   row   0 1 2 3          4 5 6 7 8          9 10 11
//         [start] . . gap . . [middle] . . gap . . [end]
//
// Row numbers count the loaded rows, so loading renumbers those behind it, and it may replace items. Across any call
// that loads, keep an ItemDisplay, not a number or a pointer.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "items/message_item.h"
#include "mailapp/shell/lists/item_display.h"
#include "mailapp/windows/boxes/tray_kind.h"
#include "uikit/lists/list_model.h"

namespace mailapp {

class TrayPage;

ItemDisplay DisplayOf(const items::MessageItem& item);

// What a tray lists.
struct TrayListing {
  TrayKind kind = TrayKind::kAll;
  store::TrayOrder order = store::TrayOrder::kArrival;
  ShownDirection shown = ShownDirection::kAll;
  // The box, or the seat of an out tray or waste basket; the tags that a message must all have; or the entries of the
  // address book of which it must have one. For all mail: one 0.
  std::vector<std::uint32_t> owners = {0};

  bool IsReversed() const { return ClassOf(kind) == TrayClass::kFiled; }  // the newest comes first
  // By its direction. Under an entry of the address book, only what the user may know of.
  bool Shows(const items::MessageItem& item) const;
  core::TimeValue SortDate(const ItemDisplay& key) const;
  bool IsBefore(const ItemDisplay& a, const ItemDisplay& b) const;
};

class TrayListModel : public uikit::ListModel {
 public:
  explicit TrayListModel(items::OfflineMailBase& mail) : mail_(mail) {}

  void Configure(TrayListing listing);  // Also forgets all rows.
  const TrayListing& listing() const { return listing_; }
  bool has_hidden() const { return has_hidden_; }  // A message was left out.

  // ---- The loaded rows

  items::MessageItem* RowItem(int row);  // null for a row that doesn't exist
  std::optional<int> RowOfDisplay(const ItemDisplay& key);
  items::MessageItem* FindLoaded(const ItemDisplay& key);

  // ---- Loading. `rows` is how many are wanted on each side.

  void LoadTop(int rows);  // both ends; the out tray and short lists whole
  // Returns the key itself, or for one that isn't listed that of the row which took its place; none without rows.
  ItemDisplay LoadAround(const ItemDisplay& key, int rows);
  void ExtendTo(const ItemDisplay& from, const ItemDisplay& to);  // all between them

  // ---- The scroll bar of a list with gaps goes by the dates sent, or in the order of arrival by the messages'
  // numbers. Its positions run from 0 to 1.

  double RowToScrollPos(int row);
  ItemDisplay ScrollPosToDate(double position);  // a key for LoadAround

  // ---- Walking: the place of the key's row, or of the next one; of the last one if there is none behind it.
  uikit::RowPlace Locate(const ItemDisplay& key);
  static items::MessageItem& ItemAt(const uikit::RowPlace& place);
  bool Step(uikit::RowPlace& place, int direction);  // by 1 or -1; false, and unchanged, at the end

 protected:
  std::unique_ptr<uikit::RowArray> NewNode() override;

 private:
  friend class TrayPage;

  struct Anchor {
    TrayPage* page;
    int first_row;
  };
  const std::vector<Anchor>& Anchors();
  const Anchor* AnchorNear(const ItemDisplay& key);
  int RowFrom(const std::vector<items::MessageItem>& rows, const ItemDisplay& key) const;
  void Preload(uikit::RowPlace place, int rows);
  const std::vector<ItemDisplay>& ScrollStops();

  items::OfflineMailBase& mail_;
  TrayListing listing_;
  bool has_hidden_ = false;
  std::vector<Anchor> anchors_;  // one for each loaded page
  std::optional<unsigned> anchored_generation_;
  std::vector<ItemDisplay>
      scroll_stops_;  // from the first row to the last; the scroll bar has as much room for each part
};

}  // namespace mailapp
