// Messages that came in fragments, and the sets that these make.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

using Copy = FragmentCopy;

constexpr std::uint32_t kNewest = UINT32_MAX;  // above every message's number

std::uint32_t SecondsBetween(TimeValue one, TimeValue other) {
  return std::max(one, other).Seconds() - std::min(one, other).Seconds();
}

// A letter's sections are stored in a row when it is posted: it ends where the numbers begin again, or time has passed.
// `copies` has the latest first.
void KeepPostedWith(std::uint32_t message, std::vector<Copy>& copies) {
  const auto given = std::ranges::find(copies, message, &Copy::message);
  if (given == copies.end()) return;
  constexpr std::uint32_t kLongestPause = 30;
  const auto precedes = [](const Copy& copy, const Copy& next) {
    return copy.number < next.number && SecondsBetween(copy.sent, next.sent) <= kLongestPause;
  };
  auto latest = given, earliest = given;
  while (latest != copies.begin() && precedes(*latest, *std::prev(latest))) --latest;
  while (std::next(earliest) != copies.end() && precedes(*std::next(earliest), *earliest)) ++earliest;
  copies = std::vector<Copy>(latest, std::next(earliest));
}

}  // namespace

std::optional<Copy> MailBase::FindFragmentCopy(std::uint32_t message, bool incoming) {
  Copy copy;
  bool is_read = true;
  const bool is_visited = VisitItems(message, [&](const StoredRecord& record) {
    const ItemRecord item(record.bytes);
    if (item.Is(ItemRecord::kOutgoing) == incoming || item.Is(ItemRecord::kAwaitsDelivery) ||
        item.state() == ItemState::kWasteBasket)
      return true;
    const auto holders = item.box_count() ? OwnersOf(item.boxes()) : std::vector{item.seat().value()};
    is_read = holders.has_value();
    if (!is_read) return false;
    copy.holders.insert(*holders);
    // Without a seat, it is for nobody here, and the program has filed it.
    copy.is_put_away |= item.state() != ItemState::kInTray && item.seat() != 0;
    if (copy.recipient) return true;
    copy.message = message;
    copy.recipient = item.recipient();
    copy.number = static_cast<std::uint16_t>(item.fragment() & ItemRecord::kFragmentNumber);
    copy.is_last = (item.fragment() & ItemRecord::kLastFragment) != 0;
    copy.set = item.set();
    copy.sender = item.sender();
    copy.sent = item.sent();
    copy.arrival = item.arrival();
    return true;
  });
  return is_visited && is_read ? std::optional(copy) : std::nullopt;
}

// The latest comes first. Under a subject like "RAID 2/2 disks OK" there may be thousands of messages that are no
// fragments. Real ones arrive close together, so only those around the given message are looked at.
std::optional<std::vector<Copy>> MailBase::GetSet(std::uint32_t set, std::uint32_t message, bool incoming) {
  constexpr std::size_t kMostStrays = 64, kMostForEachPart = 16;
  std::vector<Copy> copies;
  const auto collect = [&](Found (IndexKey::*step)(IndexedFile&, unsigned), std::uint32_t from) {
    IndexKey key(set, from);
    std::size_t seen = 0, highest = 0;
    Found found = (key.*step)(*this, kRelations);
    for (; found == Found::kFound && key.value() == set; found = (key.*step)(*this, kRelations)) {
      const std::optional<Copy> copy = FindFragmentCopy(key.record(), incoming);
      if (!copy) return false;
      if (copy->recipient && copy->set == set) copies.push_back(*copy);
      highest = std::max<std::size_t>(highest, copy->number);
      if (++seen > kMostStrays + kMostForEachPart * highest) break;
    }
    return found != Found::kFailed;
  };
  if (message != kNewest && !collect(&IndexKey::Next, message)) return std::nullopt;
  std::ranges::reverse(copies);
  if (!collect(&IndexKey::Prev, message == kNewest ? message : message + 1)) return std::nullopt;
  return copies;
}

std::optional<std::vector<std::uint32_t>> MailBase::GetFragments(std::uint32_t message, bool incoming) {
  FileReadLock lock(*this);
  std::optional<Copy> given = lock ? FindFragmentCopy(message, incoming) : std::nullopt;
  if (!given) return std::nullopt;
  if (!given->set) return std::vector<std::uint32_t>();
  std::optional<std::vector<Copy>> copies = GetSet(given->set, message, incoming);
  if (!copies) return std::nullopt;
  std::erase_if(*copies, [&](const Copy& copy) { return copy.sender != given->sender; });
  if (!incoming) KeepPostedWith(message, *copies);
  std::ranges::stable_sort(*copies, {}, [&](const Copy& copy) {
    return std::tuple(copy.number, copy.message != message, SecondsBetween(copy.sent, given->sent));
  });
  std::vector<std::uint32_t> messages;
  for (const Copy& copy : *copies) messages.push_back(copy.message);
  return messages;
}

std::optional<MailBase::FragmentSet> MailBase::CollectFragmentSet(std::uint32_t set) {
  FileReadLock lock(*this);
  const std::optional<MessageIdText> id = lock ? GetMessageIdText(set) : std::nullopt;
  if (!id) return std::nullopt;
  std::optional<std::vector<Copy>> copies = GetSet(set, kNewest, true);
  if (!copies) return std::nullopt;
  // The subject with the total, such as <"Minutes [3]">, stands for the id that other fragments have.
  return FragmentSet{std::move(*copies), id->text.ends_with("]\">")};
}

bool MailBase::DiscardFragments(const std::vector<std::uint32_t>& messages, std::uint32_t whole) {
  FileTransaction change({this});
  if (!change) return false;
  for (std::uint32_t message : messages) {
    std::vector<StoredRecord> items;
    bool visited = VisitItems(message, [&](const StoredRecord& record) {
      ItemRecord item(record.bytes);
      if (!item.Is(ItemRecord::kOutgoing) && item.state() != ItemState::kWasteBasket) items.push_back(record);
      return true;
    });
    if (!visited) return false;
    for (StoredRecord& record : items) {
      ItemRecord item(record.bytes);
      item.whole() = whole;
      std::uint16_t seat = item.Is(ItemRecord::kMirrored) ? 0 : item.seat().value();
      if (seat == 0 && !item.Is(ItemRecord::kMirrored)) {  // that of the first box
        MailBox box;
        std::uint32_t id =
            item.Is(ItemRecord::kSeveralBoxes) && !item.boxes().empty() ? item.boxes()[0] : item.box().value();
        if (FindBox(id, box) == Found::kFailed) return false;
        seat = box.owner;
      }
      Move move{item.state(), ItemState::kWasteBasket, seat, item.box()};
      if (MoveRecord(record, move) == MoveResult::kFailed) return false;
    }
  }
  return change.Commit();
}

}  // namespace store
