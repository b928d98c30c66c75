/*
 * Answers whether a seat still has mail, and gathers the boxes of all users. The search goes from
 * cheap to dear: first the counts of the seat's boxes, then a walk over every item, and last the
 * kept texts. It stops at the first hit, and a failed read is reported as kFailed, never as
 * "nothing there".
 */
#include "store/mail/seat_mail.h"

#include <algorithm>

namespace store {

namespace {

// A letter that waits in the mail base until its writer goes on with it.
Found FindUnsentText(MailBase& base, std::uint16_t seat) {
  // The seat lies inside the key, so the keys are read one by one until one has it or the index
  // ends.
  constexpr std::size_t kKeyLength = 16, kSeatAt = 4;
  std::string key(kKeyLength, '\0');
  Found found = base.FirstKey(mail_index::kKeptTexts, key);
  while (found == Found::kFound && LoadLittle<std::uint16_t>(&key[kSeatAt]) != seat)
    found = base.NextKey(mail_index::kKeptTexts, key);
  return found;
}

}  // namespace

Found FindMailOfSeat(MailBase& base, std::uint16_t seat) {
  constexpr std::size_t kItemKeyLength = 10;  // it begins with the record's number
  FileReadLock lock(base);
  const auto boxes = lock ? base.GetSeatBoxes(seat) : std::nullopt;
  if (!boxes) return Found::kFailed;
  // A box that isn't empty settles the question without reading an item.
  if (!std::ranges::all_of(*boxes, &MailBox::IsEmpty)) return Found::kFound;

  StoredRecord record;
  std::string key(kItemKeyLength, '\0');
  Found found = base.FirstKey(mail_index::kItems, key);
  for (; found == Found::kFound; found = base.NextKey(mail_index::kItems, key)) {
    if (!base.LoadRecord(LoadLittle<std::uint32_t>(key.data()), record)) return Found::kFailed;
    const ItemRecord item(record.bytes);
    // Skipped before the owner is compared, so such an item doesn't count even for the seat that
    // owns it.
    if (item.state() == ItemState::kWasteBasket && item.seat() == 0) continue;  // nobody's, whoever had it
    const bool in_seat_tray = item.state() == ItemState::kOutTray || item.state() == ItemState::kWasteBasket;
    if (item.owner() == seat || (in_seat_tray && item.seat() == seat)) break;
  }
  // A hit leaves the loop as kFound, and a read error stays kFailed. Only a complete walk without
  // a hit goes on to the kept texts.
  return found == Found::kNone ? FindUnsentText(base, seat) : found;
}

std::optional<std::vector<MailBox>> ReadUserBoxes(MailBase& base) {
  std::vector<MailBox> all;
  for (std::uint16_t user = 1; user <= kLastUser; user++) {
    const auto boxes = base.GetSeatBoxes(user);
    if (!boxes) return std::nullopt;
    all.insert(all.end(), boxes->begin(), boxes->end());
  }
  return all;
}

}  // namespace store
