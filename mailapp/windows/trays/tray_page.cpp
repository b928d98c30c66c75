/*
 * Fits the rows of a tray to the paged index reading of RowArray. Keys travel as raw bytes and are
 * parsed into a TrayKey to read or change a part; a cursor is the position of an owner in the
 * listing, so a key of one owner can be rewritten for another. PlaceRecord turns accepted keys
 * into rows, and OnBlockRead then puts these in the order of the list.
 */
#include "mailapp/windows/trays/tray_page.h"

#include <algorithm>
#include <tuple>

#include "items/offline_mail_base.h"

namespace mailapp {
namespace {

using store::TrayKey;

constexpr std::uint16_t kLastRecipient = 0xFFFF;
constexpr std::int8_t kLastZone = -1;  // The index compares it as a byte without a sign.

std::string BytesOf(const TrayKey& key) { return {key.bytes().begin(), key.bytes().end()}; }

int Sign(std::strong_ordering order) { return order < 0 ? -1 : order > 0; }

}  // namespace

// Direction and intersection are fixed here, so the model must have its listing before a page is
// made. Tags intersect because a message must have all of them.
TrayPage::TrayPage(TrayListModel& model)
    : RowArray((model.listing().IsReversed() ? kReversed : 0) |
               (model.listing().kind == TrayKind::kTag ? kIntersection : 0)),
      model_(model) {}

std::string TrayPage::KeyOf(const TrayListing& listing, const ItemDisplay& row) {
  TrayKey key(listing.kind);
  key.SetItem(row.id, row.recipient);
  key.SetTime(listing.SortDate(row), 0);
  return BytesOf(key);
}

// The length comes from the key, not from the view, so bytes must hold at least a whole key of
// this kind.
TrayKey TrayPage::Parse(std::string_view bytes) const {
  TrayKey key(listing().kind);
  std::copy_n(bytes.begin(), key.bytes().size(), key.bytes().begin());
  return key;
}

core::IndexedFile* TrayPage::File() const { return listing().owners.empty() ? nullptr : &model_.mail_.base(); }

// ---- Keys

int TrayPage::CompareRecords(std::string_view a, std::string_view b) const {
  // Only the time counts, so records of one second are equal and share a page. Times 10 and 20
  // give -1, or 1 in a reversed list.
  const int order = Sign(Parse(a).time() <=> Parse(b).time());
  return Is(kReversed) ? -order : order;
}

int TrayPage::CompareKeys(std::string_view a, std::string_view b) const {
  const auto without_owner = [](const TrayKey& key) {
    // The owner is left out so that keys from different cursors can be compared. As a byte without
    // a sign, zone -1 is 255 and sorts behind 0.
    return std::tuple(key.time(), std::uint8_t(key.zone()), key.message(), key.recipient());
  };
  return Sign(without_owner(Parse(a)) <=> without_owner(Parse(b)));
}

bool TrayPage::PrepareFirst(std::string& key, int cursor) const {
  key = BytesOf(TrayKey(listing().kind, listing().owners[cursor]));
  return true;
}

bool TrayPage::PrepareLast(std::string& key, int cursor) const {
  TrayKey last(listing().kind, listing().owners[cursor]);
  last.MoveToEnd();
  last.SetItem(~std::uint32_t{0}, kLastRecipient);
  key = BytesOf(last);
  return true;
}

void TrayPage::SetRangeKey(std::string& key, int cursor, bool lowest) const {
  // The time stays, and the bounds enclose all that the index has for it under this owner: from
  // zone 0, message 0, recipient 0 up to kLastZone and the highest numbers.
  TrayKey bound = Parse(key);
  bound.SetOwner(listing().owners[cursor]);
  bound.SetTime(bound.time(), lowest ? std::int8_t{} : kLastZone);
  bound.SetItem(lowest ? 0 : ~std::uint32_t{0}, lowest ? std::uint16_t{} : kLastRecipient);
  key = BytesOf(bound);
}

void TrayPage::MakeKey(std::string_view from, bool, std::string& key, int cursor, bool lowest) const {
  key = from;
  SetRangeKey(key, cursor, lowest);
}

void TrayPage::MoveToRange(std::string& key, int cursor) const {
  TrayKey moved = Parse(key);
  moved.SetOwner(listing().owners[cursor]);
  key = BytesOf(moved);
}

// In the out tray the seats are mixed; elsewhere another owner's key lies beyond the list.
bool TrayPage::Reject(const std::string& key, int cursor, bool* stop) const {
  const bool is_foreign = Parse(key).owner() != listing().owners[cursor];
  *stop = is_foreign && listing().kind != TrayKind::kOutTray;
  return is_foreign;
}

// ---- Rows

void TrayPage::Clear() {
  // The rows and the places that refer to them must go together.
  RowArray::Clear();
  rows_.clear();
}

std::optional<uikit::RowArray::Place> TrayPage::PlaceRecord(const std::string& key) {
  std::optional<std::vector<items::MessageItem>> items = model_.mail_.LoadItemsForKey(Parse(key));
  if (!items || items->empty() || items->front().IsPendingDelivery()) return std::nullopt;
  // The first item decides for all items of the key. Only this test sets has_hidden_; keys without
  // items and pending deliveries are dropped without a trace.
  if (!listing().Shows(items->front())) {
    model_.has_hidden_ = true;
    return std::nullopt;
  }
  rows_.insert(rows_.end(), items->begin(), items->end());
  // One key may bring several rows: with a count of 5 and 3 items, the place is {5, 3}.
  return Place{count(), int(items->size())};
}

// The keys may stay as they are, since any of them stands for the page.
void TrayPage::OnBlockRead() {
  // Sorting moves the items within rows_, so a pointer taken before may show another message
  // afterwards.
  std::ranges::sort(
      rows_, [this](const ItemDisplay& a, const ItemDisplay& b) { return listing().IsBefore(a, b); }, DisplayOf);
}

}  // namespace mailapp
