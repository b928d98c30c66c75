#include "mailapp/windows/trays/tray_list_model.h"

#include <algorithm>
#include <climits>
#include <tuple>

#include "items/offline_mail_base.h"
#include "mailapp/windows/trays/tray_page.h"

namespace mailapp {
namespace {

using items::MessageItem;
using uikit::RowPlace;

// A list of up to so many rows is read whole, so that its scroll bar is exact.
constexpr int kShortList = 250;

std::vector<MessageItem>& RowsOf(uikit::RowArray* page) { return static_cast<TrayPage*>(page)->rows(); }

}  // namespace

ItemDisplay DisplayOf(const MessageItem& item) {
  return {item.message, item.recipient, item.out_row.number, item.arrival, item.sent, item.sent_zone};
}

// ---- TrayListing

bool TrayListing::Shows(const MessageItem& item) const {
  return shown == ShownDirection::kAll || item.Is(MessageItem::kOutgoing) == (shown == ShownDirection::kOutgoing);
}

core::TimeValue TrayListing::SortDate(const ItemDisplay& key) const {
  return order == store::TrayOrder::kArrival ? key.arrival : key.sent;
}

bool TrayListing::IsBefore(const ItemDisplay& a, const ItemDisplay& b) const {
  const auto rank = [this](const ItemDisplay& key) {
    const bool has_date = kind != TrayKind::kOutTray;
    return std::tuple(has_date ? SortDate(key) : core::TimeValue(), std::uint8_t(has_date ? key.sent_zone : 0), key.id,
                      key.recipient, key.delivery);
  };
  return IsReversed() ? rank(b) < rank(a) : rank(a) < rank(b);
}

// ---- The loaded rows

std::unique_ptr<uikit::RowArray> TrayListModel::NewNode() { return std::make_unique<TrayPage>(*this); }

void TrayListModel::Configure(TrayListing listing) {
  Clear();
  listing_ = std::move(listing);
  has_hidden_ = false;
}

const std::vector<TrayListModel::Anchor>& TrayListModel::Anchors() {
  if (anchored_generation_ == generation()) return anchors_;
  anchors_.clear();
  int row = 0;
  for (uikit::RowArray* page = head(); page; row += page->count(), page = page->next())
    anchors_.push_back({static_cast<TrayPage*>(page), row});
  anchored_generation_ = generation();
  return anchors_;
}

// The last page that doesn't begin behind the key; else the first.
const TrayListModel::Anchor* TrayListModel::AnchorNear(const ItemDisplay& key) {
  if (Anchors().empty()) return nullptr;
  const auto behind = std::partition_point(anchors_.begin() + 1, anchors_.end(), [&](const Anchor& anchor) {
    return !listing_.IsBefore(key, DisplayOf(anchor.page->rows().front()));
  });
  return &behind[-1];
}

MessageItem* TrayListModel::RowItem(int row) {
  if (row < 0 || row >= row_count()) return nullptr;
  const Anchor& anchor = std::ranges::upper_bound(Anchors(), row, {}, &Anchor::first_row)[-1];
  return &anchor.page->rows()[row - anchor.first_row];
}

std::optional<int> TrayListModel::RowOfDisplay(const ItemDisplay& key) {
  const Anchor* anchor = AnchorNear(key);
  if (!anchor) return std::nullopt;
  const std::vector<MessageItem>& rows = anchor->page->rows();
  const auto row = std::ranges::find(rows, key, DisplayOf);
  return row == rows.end() ? std::nullopt : std::optional(anchor->first_row + int(row - rows.begin()));
}

MessageItem* TrayListModel::FindLoaded(const ItemDisplay& key) { return RowItem(RowOfDisplay(key).value_or(-1)); }

// ---- Walking

MessageItem& TrayListModel::ItemAt(const RowPlace& place) { return RowsOf(place.node)[place.offset]; }

bool TrayListModel::Step(RowPlace& place, int direction) {
  const int offset = place.offset + direction;
  if (offset >= 0 && offset < place.node->count()) {
    place.offset = offset;
    return true;
  }
  uikit::RowArray* page = direction > 0 ? Next(place.node) : Prev(place.node);
  if (page) place = {page, direction > 0 ? 0 : page->count() - 1};
  return page;
}

RowPlace TrayListModel::Locate(const ItemDisplay& key) {
  // The search for the page begins at the cursor.
  if (const Anchor* near = anchored_generation_ == generation() ? AnchorNear(key) : nullptr) SetCursor({near->page});
  RowPlace place{Find(TrayPage::KeyOf(listing_, key), false)};
  if (!place) return {};
  while (listing_.IsBefore(DisplayOf(ItemAt(place)), key) && Step(place, 1)) continue;
  SetCursor(place);
  return place;
}

// ---- Loading

void TrayListModel::Preload(RowPlace place, int rows) {
  if (!place) return;
  for (const int direction : {1, -1}) {
    RowPlace reached = place;
    for (int i = 0; i < rows && Step(reached, direction); i++) continue;
  }
}

void TrayListModel::LoadTop(int rows) {
  const core::FileReadLock lock(mail_.base());
  Preload({First()}, listing_.kind == TrayKind::kOutTray ? INT_MAX : std::max(rows, kShortList));
  Preload({Last()}, rows);
}

ItemDisplay TrayListModel::LoadAround(const ItemDisplay& key, int rows) {
  const core::FileReadLock lock(mail_.base());
  const RowPlace place = Locate(key);
  if (!place) return {};
  const ItemDisplay found = DisplayOf(ItemAt(place));
  Preload(place, rows);
  return found;
}

void TrayListModel::ExtendTo(const ItemDisplay& from, const ItemDisplay& to) {
  const core::FileReadLock lock(mail_.base());
  const bool is_forward = listing_.IsBefore(from, to);
  RowPlace place = Locate(is_forward ? from : to);
  while (place && listing_.IsBefore(DisplayOf(ItemAt(place)), is_forward ? to : from) && Step(place, 1)) continue;
}

// ---- The scroll bar

namespace {

// Rows lie between the two ends by their dates; when all have the same, by their numbers.
class Scale {
 public:
  Scale(const TrayListing& listing, const ItemDisplay& first, const ItemDisplay& last)
      : listing_(listing), first_(first), by_date_(listing.SortDate(first) != listing.SortDate(last)) {
    span_ = Value(last) - Value(first);
  }

  double PositionOf(const ItemDisplay& key) const { return span_ ? (Value(key) - Value(first_)) / span_ : 0; }

  ItemDisplay KeyAt(double position) const {
    const auto value = std::uint32_t(Value(first_) + position * span_);
    ItemDisplay key = first_;
    if (!by_date_) {
      key.id = value;
      return key;
    }
    key.arrival = key.sent = core::TimeValue(value);
    key.id = listing_.IsReversed() ? ~std::uint32_t{0} : 0;
    key.sent_zone = listing_.IsReversed() ? -1 : 0;
    return key;
  }

 private:
  double Value(const ItemDisplay& key) const { return by_date_ ? listing_.SortDate(key).Seconds() : key.id; }

  const TrayListing& listing_;
  const ItemDisplay first_;
  const bool by_date_;
  double span_;
};

Scale ScaleOf(const TrayListModel& model) {
  return {model.listing(), DisplayOf(RowsOf(model.head()).front()), DisplayOf(RowsOf(model.tail()).back())};
}

}  // namespace

double TrayListModel::RowToScrollPos(int row) {
  const MessageItem* item = RowItem(row);
  return item ? std::clamp(ScaleOf(*this).PositionOf(DisplayOf(*item)), 0.0, 1.0) : 0;
}

ItemDisplay TrayListModel::ScrollPosToDate(double position) {
  return head() ? ScaleOf(*this).KeyAt(std::clamp(position, 0.0, 1.0)) : ItemDisplay();
}

}  // namespace mailapp
