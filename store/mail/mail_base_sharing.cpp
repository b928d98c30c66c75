// Items that lie in the boxes of several users, and what becomes of them when one user deletes theirs.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

// A box that no longer exists has no owner and is passed over. Only a failed read gives no value.
std::optional<std::vector<std::uint16_t>> MailBase::OwnersOf(const std::vector<std::uint32_t>& boxes) {
  std::vector<std::uint16_t> owners;
  for (std::uint32_t id : boxes) {
    MailBox box;
    const Found found = FindBox(id, box);
    if (found == Found::kFailed) return std::nullopt;
    if (found == Found::kFound) AddIds(owners, {box.owner});
  }
  return owners;
}

std::optional<std::vector<std::uint16_t>> MailBase::GetHolders(const ItemRecord& item) {
  if (item.Is(ItemRecord::kSeveralBoxes)) return OwnersOf(item.boxes());
  return std::vector{item.seat().value()};
}

// The item stays with the others. When only one box is left, it lies there like any other.
bool MailBase::TakeOffBoxes(StoredRecord& record, std::uint16_t seat) {
  // The lists are taken out of the record, changed and put back as a whole, because their lengths
  // decide how long the record is.
  ItemLists lists{ItemRecord(record.bytes)};
  std::vector<std::uint32_t> left;
  std::uint16_t owner = 0;
  for (std::uint32_t id : lists.boxes) {
    MailBox box;
    const Found found = FindBox(id, box);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound && box.owner == seat) {
      const ItemRecord item(record.bytes);
      // The keys of the user's boxes go while the record still shows whether it is read, as
      // SetBoxKeys is told that too.
      if (!SetBoxKeys(false, Tray::kInTray, id, item, item.Is(ItemRecord::kRead))) return false;
    } else {
      left.push_back(id);
      // Matters when a single box is left, whose owner then gets the item.
      owner = box.owner;
    }
  }
  lists.boxes = left;
  lists.PutInto(record.bytes);
  return left.size() == 1 ? MakeOwnItem(record, owner, left.front()) : SaveItem(record);
}

// Unlike a claimed item, this one can't go back to the others.
bool MailBase::MakeOwnItem(StoredRecord& record, std::uint16_t seat, std::uint32_t box) {
  // ClaimRecord hands back the boxes that lose the item, which nobody needs to know here.
  std::vector<std::uint32_t> other_boxes;
  if (ClaimRecord(seat, box, ItemRecord(record.bytes).Is(ItemRecord::kRead), record, other_boxes) != Found::kFound)
    return false;
  ItemLists lists{ItemRecord(record.bytes)};
  // What remains in the list after a claim is where the item would return to. Clearing it together
  // with kSeatFromClaim makes the claim final.
  lists.boxes.clear();
  lists.PutInto(record.bytes);
  ItemRecord(record.bytes).flags() &= static_cast<std::uint16_t>(~ItemRecord::kSeatFromClaim);
  return SaveItem(record);
}

// Counts a further item that refers to all that this one does.
bool MailBase::AddReferencesOf(const ItemRecord& item) {
  // Adds one to a count of the message: to its holders for the item's own message, to its mentions
  // for those it refers to. A message that can't be found makes the whole call fail.
  const auto count = [this](std::uint32_t number, bool as_holder) {
    StoredRecord record;
    if (FindMessageNumber(number, record) != Found::kFound) return false;
    MessageRecord message(record.bytes);
    as_holder ? ++message.holders() : ++message.mentions();
    return SaveRecord(record, {});
  };
  bool done = count(item.message(), true);
  for (std::uint32_t reference : {item.id_reference().value(), item.reply_reference().value(), item.set().value()})
    done = done && (reference == 0 || count(reference, false));
  for (std::uint32_t id : {item.sender().value(), item.address().value()}) {
    TextPair pair;
    // Interning a text that exists must give its old number again. Any other number would mean
    // that the use was counted for a text to which the item doesn't refer.
    done = done && (id == 0 || (ReadNamePair(id, pair) && InternSender(pair) == id));
  }
  std::string subject;
  return done &&
         (item.subject() == 0 || (GetSubject(item.subject(), subject) && InternSubject(subject) == item.subject()));
}

// Gives the user a copy of their own and returns its recipient number. The result is 0 if the item
// is gone or no longer lies in this box together with others, and no value on failure.
std::optional<std::uint16_t> MailBase::SplitItem(std::uint32_t message, std::uint16_t recipient, std::uint16_t seat,
                                                 std::uint32_t box) {
  FileTransaction change({this});
  StoredRecord record;
  const Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return std::nullopt;
  const ItemRecord item(record.bytes);
  std::uint16_t own = 0;
  if (found == Found::kFound && item.state() == ItemState::kInTray && item.Is(ItemRecord::kSeveralBoxes) &&
      ContainsId(item.boxes(), box)) {
    const std::optional<std::vector<std::uint16_t>> holders = GetHolders(item);
    if (!holders) return std::nullopt;
    // A single holder needs no second copy: the item keeps its number and just becomes an ordinary
    // one.
    own = recipient;
    if (holders->size() > 1) {
      std::string copy = record.bytes;
      const bool is_read = VisitItems(message, [&](const StoredRecord& other) {
        // Ends as the highest number in use, so that with copies 1 and 2 the new one becomes 3.
        own = std::max<std::uint16_t>(own, ItemRecord(other.bytes).recipient());
        return true;
      });
      ItemLists lists{item};
      lists.boxes = {box};
      lists.PutInto(copy);
      ItemRecord(copy).recipient() = ++own;
      // The copy was made before this, because TakeOffBoxes rewrites the record. Afterwards the
      // record is filled with the stored copy, on which MakeOwnItem goes on to work.
      if (!is_read || !TakeOffBoxes(record, seat) || !AddReferencesOf(ItemRecord(copy)) || !AddItem(std::move(copy)) ||
          FindItem(message, own, record) != Found::kFound)
        return std::nullopt;
    }
    if (!MakeOwnItem(record, seat, box)) return std::nullopt;
  }
  return change.Commit() ? std::optional(own) : std::nullopt;
}

}  // namespace store
