/*
 * Builds and reads the keys under which items lie in the tray indexes. A table gives each tray its
 * two index numbers, its key length and the size of its owner field, and the other methods go by
 * it. The out tray has a layout of its own, with the owner in front and no time, so whatever
 * touches the bytes asks for it first.
 */
#include "store/mail/tray_key.h"

namespace store {

namespace {

// The index numbers for both orders, the key length, and the bytes of the owner: 0, 2 or 4.
struct TrayIndex {
  std::uint8_t by_arrival, by_sent, length, owner_length;
};
constexpr std::size_t kOwner = 11;  // where it begins

// The rows follow the values of Tray, which begin at 1. kPending is 3 and takes the third row:
// indexes 14 and 28, and 11 + 4 = 15 bytes. A new tray needs its row at the matching place.
const TrayIndex& FormOf(Tray tray) {
  static constexpr TrayIndex kForms[] = {
      {15, 16, 11, 0}, {13, 27, 15, 4}, {14, 28, 15, 4}, {18, 18, 8, 2},
      {19, 30, 13, 2}, {17, 29, 15, 4}, {25, 31, 15, 4},
  };
  return kForms[static_cast<int>(tray) - 1];
}

}  // namespace

TrayKey::TrayKey(Tray tray, std::uint32_t owner) : tray_(tray) { SetOwner(owner); }

TrayKey TrayKey::OfItem(Tray tray, std::uint32_t owner, const ItemRecord& item, TrayOrder order) {
  TrayKey key(tray, owner);
  key.SetItem(item.message(), item.recipient());
  key.SetTime(order == TrayOrder::kArrival ? item.arrival() : item.sent(), item.sent_zone());
  return key;
}

unsigned TrayKey::IndexOf(Tray tray, TrayOrder order) {
  return order == TrayOrder::kArrival ? FormOf(tray).by_arrival : FormOf(tray).by_sent;
}
std::size_t TrayKey::LengthOf(Tray tray) { return FormOf(tray).length; }

// Several states share kFiled, and a state in no tray gives nothing, so callers must check the
// result.
std::optional<Tray> TrayKey::OfState(std::uint8_t state) {
  switch (state) {
    case 13:
      return Tray::kInTray;
    case 14:
      return Tray::kPending;
    case 15:
    case 16:
    case 17:
    case 25:
      return Tray::kFiled;
    case 18:
      return Tray::kOutTray;
    case 19:
      return Tray::kWasteBasket;
  }
  return std::nullopt;
}

// Not a full inverse of OfState: all items, tags and mailing lists give kFiled too.
ItemState TrayKey::StateOf(Tray tray) {
  switch (tray) {
    case Tray::kInTray:
      return ItemState::kInTray;
    case Tray::kPending:
      return ItemState::kPending;
    case Tray::kOutTray:
      return ItemState::kOutTray;
    case Tray::kWasteBasket:
      return ItemState::kWasteBasket;
    default:
      return ItemState::kFiled;
  }
}

std::uint32_t TrayKey::owner() const {
  const char* at = &bytes_[IsOutTray() ? 0 : kOwner];
  switch (FormOf(tray_).owner_length) {
    case 2:
      return LoadLittle<std::uint16_t>(at);
    case 4:
      return LoadLittle<std::uint32_t>(at);
  }
  return 0;
}

// For kAll nothing is stored, and owner() then gives 0. Two-byte owners keep only the low 16 bits.
void TrayKey::SetOwner(std::uint32_t owner) {
  char* at = &bytes_[IsOutTray() ? 0 : kOwner];
  switch (FormOf(tray_).owner_length) {
    case 2:
      return StoreLittle(at, static_cast<std::uint16_t>(owner));
    case 4:
      return StoreLittle(at, owner);
  }
}

void TrayKey::SetItem(std::uint32_t message, std::uint16_t recipient) {
  StoreLittle(&bytes_[IsOutTray() ? 2 : 0], recipient);
  StoreLittle(&bytes_[IsOutTray() ? 4 : 2], message);
}

TimeValue TrayKey::time() const { return IsOutTray() ? TimeValue() : LoadLittle<TimeValue>(&bytes_[7]); }

// Ignored for the out tray, where these bytes belong to the message number and beyond the key.
void TrayKey::SetTime(TimeValue time, std::int8_t zone) {
  if (IsOutTray()) return;
  StoreLittle(&bytes_[6], zone);
  StoreLittle(&bytes_[7], time);
}

// Fills the 11 bytes before the owner and leaves the owner alone. In the out tray the owner lies
// among those bytes and would be overwritten.
void TrayKey::MoveTo(char fill) {
  if (!IsOutTray()) std::fill_n(bytes_.begin(), kOwner, fill);
}

}  // namespace store
