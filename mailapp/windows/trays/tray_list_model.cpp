/*
 * Holds the loaded part of a tray as a chain of pages in the order of its TrayListing, and
 * translates between rows, display keys and scroll positions. Configure sets the listing and
 * empties the chain; the Load functions then take a read lock and step outwards from a place,
 * which brings in pages. Row numbers count from the first loaded page, so they may change with
 * every load, while a key stays good. The scroll bar works with keys spread over the whole tray
 * and not with loaded rows.
 */
#include "mailapp/windows/trays/tray_list_model.h"

#include <algorithm>
#include <climits>
#include <tuple>

#include "items/offline_mail_base.h"
#include "mailapp/windows/trays/tray_page.h"
#include "message/header/message_header.h"
#include "store/records/address_book.h"

namespace mailapp {
namespace {

using items::MessageItem;
using uikit::RowPlace;

// A list of up to so many rows is read whole, so that its scroll bar is exact.
constexpr int kShortList = 250;

// At most 63 messages between the first and the last become stops, so there are no more than 65
// stops.
constexpr std::uint64_t kScrollParts = 64;

// The cast holds because NewNode makes every page of the chain a TrayPage.
std::vector<MessageItem>& RowsOf(uikit::RowArray* page) { return static_cast<TrayPage*>(page)->rows(); }

// Everybody has the same address book, but whom a user writes to is nobody else's business. Blind recipients stay so
// for all who may read the message, but for its writer.
bool IsListedForUser(const MessageItem& item, const std::vector<std::uint32_t>& entries) {
  if (!item.IsVisibleToUser()) return false;
  if (!item.Is(MessageItem::kOutgoing) || item.IsWrittenByUser()) return true;
  const auto recipients = item.mail().GetRecipients(item.message, item.recipient);
  const auto is_blind = [](const auto& recipient) { return recipient.status & store::Envelope::kBcc; };
  // If the recipients can't be read, nobody can tell whether one is blind, so the message stays
  // hidden.
  if (!recipients) return false;
  // Without blind recipients there is nothing to conceal, and the costlier look into the address
  // book is spared.
  if (std::ranges::none_of(*recipients, is_blind)) return true;

  message::MessageHeader open;
  // After a rebuild without the old index, the first recipient may be the only one that is still known.
  for (const std::optional<store::TextPair>& person : {item.GetSender(), item.GetRecipient()})
    if (person) open.to.push_back({person->first, person->second});
  for (const auto& recipient : *recipients)
    if (!is_blind(recipient)) open.to.push_back({recipient.address.first, recipient.address.second});
  // Only the open addresses are looked up, so a blind recipient adds no match of its own. If the
  // lookup fails, the message is left out.
  const auto named = item.mail().installation().addresses->ExpandRecipients(open, store::AddressBook::Learn::kNobody);
  return named && std::ranges::any_of(*named, [&](std::uint32_t entry) { return store::ContainsId(entries, entry); });
}

}  // namespace

ItemDisplay DisplayOf(const MessageItem& item) {
  return {item.message, item.recipient, item.out_row.number, item.arrival, item.sent};
}

// ---- TrayListing

bool TrayListing::Shows(const MessageItem& item) const {
  if (kind == TrayKind::kMailList && !IsListedForUser(item, owners)) return false;
  return shown == ShownDirection::kAll || item.Is(MessageItem::kOutgoing) == (shown == ShownDirection::kOutgoing);
}

// Any order but kArrival sorts by the date of sending.
core::TimeValue TrayListing::SortDate(const ItemDisplay& key) const {
  return order == store::TrayOrder::kArrival ? key.arrival : key.sent;
}

// A strict order, on which the binary searches below depend. Equal dates are decided by number,
// recipient and delivery, so distinct rows never tie. In the out tray the date is the same for
// all, and the number comes first. Reversing swaps the ties too: with the same date, 5 stands
// before 9, and 9 before 5 when reversed.
bool TrayListing::IsBefore(const ItemDisplay& a, const ItemDisplay& b) const {
  const auto rank = [this](const ItemDisplay& key) {
    return std::tuple(kind != TrayKind::kOutTray ? SortDate(key) : core::TimeValue(), key.id, key.recipient,
                      key.delivery);
  };
  return IsReversed() ? rank(b) < rank(a) : rank(a) < rank(b);
}

// ---- The loaded rows

std::unique_ptr<uikit::RowArray> TrayListModel::NewNode() { return std::make_unique<TrayPage>(*this); }

// The stops are dropped as well, since their order and their dates belong to the old listing.
void TrayListModel::Configure(TrayListing listing) {
  Clear();
  listing_ = std::move(listing);
  scroll_stops_.clear();
  has_hidden_ = false;
}

// The first row of each loaded page, counted anew only when the generation has changed. Pages of
// 20, 15 and 30 rows give 0, 20 and 35.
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
  // Starting at the second page keeps behind[-1] valid, even for a key before everything loaded.
  // Each page must hold at least one row, as its front is read.
  const auto behind = std::partition_point(anchors_.begin() + 1, anchors_.end(), [&](const Anchor& anchor) {
    return !listing_.IsBefore(key, DisplayOf(anchor.page->rows().front()));
  });
  return &behind[-1];
}

// The first of a page's rows that doesn't lie before the key; their number if there is none.
int TrayListModel::RowFrom(const std::vector<MessageItem>& rows, const ItemDisplay& key) const {
  const auto is_before = [&](const MessageItem& row) { return listing_.IsBefore(DisplayOf(row), key); };
  return int(std::ranges::partition_point(rows, is_before) - rows.begin());
}

// With anchors at 0, 20 and 35, row 25 lies at offset 5 of the second page. The first anchor is at
// row 0, so a valid row has one before its upper bound. The pointer is good only as long as its
// page is loaded.
MessageItem* TrayListModel::RowItem(int row) {
  if (row < 0 || row >= row_count()) return nullptr;
  const Anchor& anchor = std::ranges::upper_bound(Anchors(), row, {}, &Anchor::first_row)[-1];
  return &anchor.page->rows()[row - anchor.first_row];
}

// Looks only at loaded rows and wants an exact match, so a message that exists but isn't loaded
// gives nothing.
std::optional<int> TrayListModel::RowOfDisplay(const ItemDisplay& key) {
  const Anchor* anchor = AnchorNear(key);
  if (!anchor) return std::nullopt;
  const std::vector<MessageItem>& rows = anchor->page->rows();
  const int row = RowFrom(rows, key);
  return row == int(rows.size()) || DisplayOf(rows[row]) != key ? std::nullopt : std::optional(anchor->first_row + row);
}

// A key that isn't found becomes row -1, for which RowItem returns null.
MessageItem* TrayListModel::FindLoaded(const ItemDisplay& key) { return RowItem(RowOfDisplay(key).value_or(-1)); }

// ---- Walking

MessageItem& TrayListModel::ItemAt(const RowPlace& place) { return RowsOf(place.node)[place.offset]; }

// The direction must be 1 or -1. From offset 19 of a page with 20 rows, a step forward leads to
// offset 0 of the next page; from offset 0, a step back leads to the last row of the page before.
// At either end of the list, the place stays as it is and the result is false.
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
  place.offset = RowFrom(RowsOf(place.node), key);
  // The key lies behind the whole page, so the row wanted is the first of the next one. The offset
  // goes back to a real row first: if there is no next page, Step fails and the place remains on
  // the last row.
  if (place.offset == place.node->count()) {
    --place.offset;
    Step(place, 1);
  }
  SetCursor(place);
  return place;
}

// ---- Loading

void TrayListModel::Preload(RowPlace place, int rows) {
  if (!place) return;
  // Both directions start from the same place. The steps themselves do the work, as Step fetches
  // the neighbouring page when it runs off the current one.
  for (const int direction : {1, -1}) {
    RowPlace reached = place;
    for (int i = 0; i < rows && Step(reached, direction); i++) continue;
  }
}

void TrayListModel::LoadTop(int rows) {
  const core::FileReadLock lock(mail_.base());
  // For 40 wanted rows, 250 are still stepped through, so a short list is complete. The out tray
  // is read to its end whatever its length.
  Preload({First()}, listing_.kind == TrayKind::kOutTray ? INT_MAX : std::max(rows, kShortList));
  // The end is loaded too, because ScrollStops takes the last row of the tail as the end of the
  // scroll bar.
  Preload({Last()}, rows);
}

// If the key's message is gone, the row after it is found, or the last one if none follows. The
// caller must go on with the returned key, which is empty for an empty tray.
ItemDisplay TrayListModel::LoadAround(const ItemDisplay& key, int rows) {
  const core::FileReadLock lock(mail_.base());
  const RowPlace place = Locate(key);
  if (!place) return {};
  const ItemDisplay found = DisplayOf(ItemAt(place));
  Preload(place, rows);
  return found;
}

// Loads all rows between the two keys, such as for a selection over a long stretch. The walk runs
// forwards even if `to` comes first, so the earlier key is always the start.
void TrayListModel::ExtendTo(const ItemDisplay& from, const ItemDisplay& to) {
  const core::FileReadLock lock(mail_.base());
  const bool is_forward = listing_.IsBefore(from, to);
  RowPlace place = Locate(is_forward ? from : to);
  while (place && listing_.IsBefore(DisplayOf(ItemAt(place)), is_forward ? to : from) && Step(place, 1)) continue;
}

// ---- The scroll bar

namespace {

// Rows lie between two others by their dates; when both have the same, by their numbers.
class Scale {
 public:
  Scale(const TrayListing& listing, const ItemDisplay& first, const ItemDisplay& last)
      : listing_(listing), first_(first), by_date_(listing.SortDate(first) != listing.SortDate(last)) {
    // Set in the body, as Value needs by_date_ to be known.
    span_ = Value(last) - Value(first);
  }

  // In a reversed list both differences are negative and the quotient is still positive: from 1000
  // to 200, the value 800 lies at 0.25. Equal ends give 0 and no division by zero.
  double PositionOf(const ItemDisplay& key) const { return span_ ? (Value(key) - Value(first_)) / span_ : 0; }

  ItemDisplay KeyAt(double position) const {
    const auto value = std::uint32_t(Value(first_) + position * span_);
    ItemDisplay key = first_;
    if (!by_date_) {
      key.id = value;
      return key;
    }
    key.arrival = key.sent = core::TimeValue(value);
    // This number puts the key before the messages with the same date: the lowest in a rising
    // list, the highest in a reversed one.
    key.id = listing_.IsReversed() ? ~std::uint32_t{0} : 0;
    return key;
  }

 private:
  // A double, so that differences in a reversed list become negative and don't wrap around.
  double Value(const ItemDisplay& key) const { return by_date_ ? listing_.SortDate(key).Seconds() : key.id; }

  const TrayListing& listing_;
  const ItemDisplay first_;
  const bool by_date_;
  double span_;
};

}  // namespace

// A first collection brings thousands of messages within minutes, and then come a few each day. Numbers are given out
// evenly, but imported mail has new numbers and old dates. So every so many numbers a message becomes a stop, and the
// stops stand in the order of the list.
const std::vector<ItemDisplay>& TrayListModel::ScrollStops() {
  // Needs a loaded page, which both callers make sure of. The stops are kept as long as the first
  // and last loaded rows are the same.
  const ItemDisplay first = DisplayOf(RowsOf(head()).front()), last = DisplayOf(RowsOf(tail()).back());
  if (!scroll_stops_.empty() && scroll_stops_.front() == first && scroll_stops_.back() == last) return scroll_stops_;
  // Two stops stand even for a single message, so the callers can divide by the number of stops
  // less one.
  scroll_stops_ = {first, last};
  if (listing_.order != store::TrayOrder::kArrival || listing_.kind == TrayKind::kOutTray) return scroll_stops_;

  store::MailBase& base = mail_.base();
  const core::FileReadLock lock(base);
  const std::uint64_t highest = base.GetLastNumbers().value_or(store::MailBase::LastNumbers()).message;
  const auto add_if_listed = [&](store::StoredRecord& record) {
    const store::ItemRecord item(record.bytes);
    const auto key = store::TrayKey::OfItem(listing_.kind, listing_.owners.front(), item, listing_.order);
    store::TrayKey found = key;
    // A record that isn't found under its own key in this tray belongs elsewhere; true goes on to
    // the next one, and false ends the visit.
    if (found.Seek(base, listing_.order) != store::Found::kFound || found != key) return true;
    const ItemDisplay stop{
        .id = item.message(), .recipient = item.recipient(), .arrival = item.arrival(), .sent = item.sent()};
    if (listing_.IsBefore(first, stop) && listing_.IsBefore(stop, last)) scroll_stops_.push_back(stop);
    return false;
  };
  // With 6400 as the highest number, the probes start at 100, 200 and so on up to 6300. The
  // product is taken in 64 bits, as 63 times a large number would overflow 32.
  for (std::uint64_t i = 1; i < kScrollParts; i++)
    if (!base.VisitItems(std::uint32_t(highest * i / kScrollParts), add_if_listed)) break;
  std::ranges::sort(scroll_stops_,
                    [this](const ItemDisplay& a, const ItemDisplay& b) { return listing_.IsBefore(a, b); });
  return scroll_stops_;
}

// With five stops, a row halfway between the third and the fourth gives (2 + 0.5) / 4 = 0.625. The
// search leaves out the first and last stop, so `next` always has a stop before it and is never
// the end.
double TrayListModel::RowToScrollPos(int row) {
  const MessageItem* item = RowItem(row);
  if (!item) return 0;
  const ItemDisplay key = DisplayOf(*item);
  const std::vector<ItemDisplay>& stops = ScrollStops();
  const auto next = std::partition_point(stops.begin() + 1, stops.end() - 1,
                                         [&](const ItemDisplay& stop) { return !listing_.IsBefore(key, stop); });
  const double within = std::clamp(Scale(listing_, next[-1], *next).PositionOf(key), 0.0, 1.0);
  return (double(next - stops.begin() - 1) + within) / double(stops.size() - 1);
}

// The reverse of RowToScrollPos: 0.625 with five stops gives 2.5, the middle of the third part.
// The key needn't belong to a message; LoadAround finds the row nearest behind it.
ItemDisplay TrayListModel::ScrollPosToDate(double position) {
  if (!head()) return {};
  const std::vector<ItemDisplay>& stops = ScrollStops();
  const double place = std::clamp(position, 0.0, 1.0) * double(stops.size() - 1);
  // Position 1 would begin a part behind the last stop, so it counts as the end of the last part.
  const std::size_t part = std::min(std::size_t(place), stops.size() - 2);
  return Scale(listing_, stops[part], stops[part + 1]).KeyAt(place - double(part));
}

}  // namespace mailapp
