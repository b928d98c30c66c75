// Messages that are also in a mailbox on a server, and those that other mail programs collect from here.
#include <map>

#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

// Whether a Message-ID is a word, a dot and the mailbox. A dot within the word is in quotes; without, it belongs to the
// name of another mailbox.
bool IsOfMailbox(std::string_view id, std::string_view mailbox) {
  if (id.size() < mailbox.size() + 2 || !id.ends_with(mailbox)) return false;
  id.remove_suffix(mailbox.size());
  if (!id.ends_with('.')) return false;
  id.remove_suffix(1);
  return id.starts_with('"') ? id.ends_with('"') : id.find('.') == id.npos;
}

}  // namespace

// Tells whether anybody still has the message or something that was made of it. Copies outside
// waste baskets count at once; those in waste baskets count through the later message that their
// whole() names. No value means that reading failed, while a message without items is just not
// wanted.
std::optional<MailBase::ServerCopy> MailBase::CheckServerCopy(std::uint32_t message) {
  ServerCopy copy;
  std::set<std::uint32_t> wholes;
  bool is_waste_mirrored = false;
  bool done = VisitItems(message, [&](const StoredRecord& record) {
    ItemRecord item(record.bytes);
    if (item.state() == ItemState::kWasteBasket) {
      wholes.insert(item.whole());
      is_waste_mirrored = item.Is(ItemRecord::kMirrored);
      return true;
    }
    copy.is_wanted = true;
    copy.is_mirrored = copy.is_mirrored || item.Is(ItemRecord::kMirrored);
    copy.is_requested = copy.is_requested || item.Is(ItemRecord::kMarkedNew);
    return true;
  });
  if (!done) return std::nullopt;
  // A message that has the text of others is newer than they are.
  for (auto whole = wholes.upper_bound(message); whole != wholes.end() && !copy.is_wanted; ++whole) {
    // The search starts above the message's own number, so the numbers rise with each call and the
    // recursion ends even if the links are wrong.
    const std::optional<ServerCopy> later = CheckServerCopy(*whole);
    if (!later) return std::nullopt;
    // The flags of the later message don't matter here: what is mirrored is this message, as its
    // copy in the waste basket says.
    if (later->is_wanted) copy = {.is_wanted = true, .is_mirrored = is_waste_mirrored};
  }
  return copy;
}

// Notes in this copy that the message "whole" was made of it, by putting that number into a chain
// that rises. If 10 names 20, 20 names 40, and 30 is added to 10, the loop stops at 20, which then
// names 30, and the call at the end lets 30 name 40.
bool MailBase::ReplaceCopy(std::uint32_t message, std::uint16_t recipient, std::uint32_t whole) {
  FileTransaction change({this});
  StoredRecord record;
  if (!change || FindItem(message, recipient, record) != Found::kFound) return false;
  // What was made of this copy earlier may still be here. Each names the next one, in the order of their numbers, so
  // that a damaged base can't lead in circles. A message with a lower number than this one can't be named.
  if (whole <= message) return change.Commit();
  std::uint32_t next = ItemRecord(record.bytes).whole();
  for (bool goes_on = true; goes_on && next > ItemRecord(record.bytes).message() && next < whole;
       next = ItemRecord(record.bytes).whole()) {
    // Stays false if the next message has no items any more. The link to it is then overwritten
    // with the new one.
    goes_on = false;
    if (!VisitItems(next, [&](const StoredRecord& later) {
          record = later;
          goes_on = true;
          return false;
        }))
      return false;
  }
  ItemRecord(record.bytes).whole() = whole;
  if (!SaveItem(record)) return false;
  // Stays 0 if the new message has no item yet. There is then nothing that could name the rest of
  // the chain.
  std::uint16_t first = 0;
  if (next > whole && !VisitItems(whole, [&](const StoredRecord& item) {
        first = ItemRecord(item.bytes).recipient();
        return false;
      }))
    return false;
  return (first == 0 || ReplaceCopy(whole, first, next)) && change.Commit();
}

// Turns the links round: the key is the later message, the value the copy that names it. Several
// copies can name the same message.
std::optional<MailBase::Replaced> MailBase::ListReplaced() {
  Replaced replaced;
  const bool is_read = VisitAllItems([&](const ItemRecord& item) {
    if (item.whole() != 0) replaced.emplace(item.whole(), std::pair(item.message(), item.recipient()));
    return true;
  });
  return is_read ? std::optional(std::move(replaced)) : std::nullopt;
}

// Called when a copy leaves, to keep the chains through it intact. With 10, 20 and 30 in a chain,
// 10 names 30 once the last copy of 20 leaves. kFound means that older copies name this message
// and another copy of it remains, so that their links stay as they are.
Found MailBase::PassOnText(const ItemRecord& leaving, std::optional<Replaced>& replaced) {
  // Reading all items is slow, so the list is made at the first call and the caller keeps it for
  // the next ones.
  if (!replaced && !(replaced = ListReplaced())) return Found::kFailed;
  std::vector<StoredRecord> older;
  const auto [begin, end] = replaced->equal_range(leaving.message());
  for (auto copy = begin; copy != end; ++copy) {
    StoredRecord record;
    const Found found = FindItem(copy->second.first, copy->second.second, record);
    if (found == Found::kFailed) return found;
    // The list isn't corrected when a link changes, so an entry counts only if the record still
    // says the same.
    if (found == Found::kFound && ItemRecord(record.bytes).whole() == leaving.message())
      older.push_back(std::move(record));
  }
  if (older.empty()) return Found::kNone;
  bool has_others = false;
  if (!VisitItems(leaving.message(), [&](const StoredRecord& copy) {
        has_others = ItemRecord(copy.bytes).recipient() != leaving.recipient();
        return !has_others;
      }))
    return Found::kFailed;
  if (has_others) return Found::kFound;
  for (StoredRecord& record : older) {
    ItemRecord item(record.bytes);
    item.whole() = leaving.whole();
    if (!SaveItem(record)) return Found::kFailed;
    // Without this entry, the older copy would not be found when the message it names now leaves
    // in its turn.
    replaced->emplace(item.whole(), std::pair(item.message(), item.recipient()));
  }
  return Found::kNone;
}

bool MailBase::SetMirrored(const std::vector<std::uint32_t>& messages, bool on) {
  if (messages.empty()) return true;
  FileTransaction change({this});
  if (!change) return false;
  for (std::uint32_t message : messages) {
    // Stopping the visit isn't an error to VisitItems, so a failed save has to be remembered
    // separately.
    bool saved = true;
    const bool visited = VisitItems(message, [&](StoredRecord& record) {
      auto flags = ItemRecord(record.bytes).second_flags();
      // Both flags go in either case, so a message that is mirrored again is no longer leaving.
      flags &= static_cast<std::uint16_t>(~(ItemRecord::kMirrored | ItemRecord::kLeavingServer));
      if (on) flags |= ItemRecord::kMirrored;
      return saved = SaveItem(record);
    });
    if (!visited || !saved) return false;
  }
  return change.Commit();
}

std::optional<std::map<std::uint32_t, std::string>> MailBase::FindServerCopies(std::string_view mailbox) {
  const std::string name = NormaliseAddress(mailbox);
  // One entry for each message, however many items it has.
  std::map<std::uint32_t, std::string> copies;
  const bool is_read = VisitAllItems([&](const ItemRecord& item) {
    if (!item.MayBeOnServer()) return true;
    const std::optional<MessageIdText> id = GetMessageIdText(item.message());
    if (id && IsOfMailbox(NormaliseAddress(BareMessageId(id->text)), name))
      copies.try_emplace(item.message(), id->text);
    return id.has_value();
  });
  return is_read ? std::optional(std::move(copies)) : std::nullopt;
}

// Takes the list as complete: a message of this mailbox that isn't in it has gone from the server.
// An empty list therefore means that all of them have gone.
bool MailBase::UpdateMailboxIds(std::string_view mailbox, const std::vector<std::string>& message_ids) {
  std::set<std::string> present;
  for (const std::string& id : message_ids) present.insert(NormaliseAddress(BareMessageId(id)));
  const std::optional<std::map<std::uint32_t, std::string>> copies = FindServerCopies(mailbox);
  if (!copies) return false;
  std::vector<std::uint32_t> gone;
  for (const auto& [message, id] : *copies)
    if (!present.contains(NormaliseAddress(BareMessageId(id)))) gone.push_back(message);
  // What lies in nobody's waste basket has only waited for this.
  return SetMirrored(gone, false) && (gone.empty() || EmptyWasteBasket(0, {}));
}

std::optional<std::vector<MailBase::UserMessage>> MailBase::WalkUserMessages(std::uint16_t seat) {
  FileReadLock lock(*this);
  std::optional<std::vector<MailBox>> boxes = lock ? GetSeatBoxes(seat) : std::nullopt;
  if (!boxes) return std::nullopt;
  // An item that lies in several boxes of this user comes once, with the box that was listed
  // first. The map also puts the result in the order of message and recipient.
  std::map<std::pair<std::uint32_t, std::uint16_t>, UserMessage> items;
  StoredRecord record;
  for (const MailBox& box : *boxes) {
    std::optional<std::vector<TrayKey>> keys = ListTray(Tray::kInTray, box.id);
    if (!keys) return std::nullopt;
    for (const TrayKey& key : *keys) {
      // The lock is held throughout, so a key without its item is an error and not another
      // program's doing.
      if (FindItem(key.message(), key.recipient(), record) != Found::kFound) return std::nullopt;
      items.try_emplace({key.message(), key.recipient()}, UserMessage{key.message(), key.recipient(), box.id,
                                                                      ItemRecord(record.bytes).Is(ItemRecord::kRead)});
    }
  }
  std::vector<UserMessage> messages;
  for (const auto& [key, message] : items) messages.push_back(message);
  return messages;
}

bool MailBase::RemoveUserCopy(const UserMessage& copy, std::uint16_t seat) {
  FileTransaction change({this, &spool()->file()});
  StoredRecord record;
  const Found found = change ? FindItem(copy.message, copy.recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return false;
  std::uint16_t recipient = copy.recipient;
  if (found == Found::kFound && ItemRecord(record.bytes).Is(ItemRecord::kSeveralBoxes)) {
    // The others keep the item, and this user gets a copy that can be moved by itself. It may have
    // a new recipient number, with which the rest has to work.
    const std::optional<std::uint16_t> own = SplitItem(copy.message, copy.recipient, seat, copy.box);
    if (!own) return false;
    recipient = *own;
  }
  // Nobody may ever empty the user's own waste basket. In nobody's, it waits until it has gone from its server.
  const MoveResult moved =
      MoveItem(copy.message, recipient, {ItemState::kInTray, ItemState::kWasteBasket, 0, copy.box});
  // Another result, such as that the copy has already gone, leaves nothing to delete and counts as
  // success.
  if (moved == MoveResult::kFailed) return false;
  if (moved == MoveResult::kMoved && DeleteItem(copy.message, recipient, false) == DeleteResult::kFailed) return false;
  return change.Commit();
}

}  // namespace store
