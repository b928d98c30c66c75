// Messages that came in fragments, and the sets that these make.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

using Copy = MailBase::FragmentCopy;

constexpr std::uint32_t kNewest = UINT32_MAX;  // above every message's number

// `copies` has the latest arrival first.
MailBase::FragmentSet Assemble(const std::vector<Copy>& copies, bool replace_duplicates, bool with_introduction) {
  std::map<std::uint16_t, const Copy*> places;
  std::uint16_t last = 0;
  for (const Copy& copy : copies) {
    const Copy*& place = places[copy.number];
    if (place && !replace_duplicates) continue;
    place = &copy;
    if (copy.is_last) last = copy.number;
  }
  MailBase::FragmentSet set;
  set.has_introduction = with_introduction && places.contains(0);
  const Copy *earliest = nullptr, *latest = nullptr;
  for (unsigned number = set.has_introduction ? 0 : 1; last > 0 && number <= last; ++number) {
    auto place = places.find(static_cast<std::uint16_t>(number));
    if (place == places.end()) return {};
    const Copy* copy = place->second;
    set.messages.push_back(copy->message);
    if (!earliest || copy->arrival < earliest->arrival) earliest = copy;
    if (!latest || copy->arrival >= latest->arrival) latest = copy;
  }
  if (set.messages.empty()) return {};
  set.earliest = earliest->number;
  set.latest = latest->number;
  return set;
}

// A letter's sections are stored in a row when it is posted: it ends where the numbers begin again. `copies` has the
// latest first.
void KeepPostedWith(std::uint32_t message, std::vector<Copy>& copies) {
  const auto given = std::ranges::find(copies, message, &Copy::message);
  if (given == copies.end()) return;
  auto latest = given, earliest = given;
  while (latest != copies.begin() && std::prev(latest)->number > latest->number) --latest;
  while (std::next(earliest) != copies.end() && std::next(earliest)->number < earliest->number) ++earliest;
  copies = std::vector<Copy>(latest, std::next(earliest));
}

std::uint32_t SecondsBetween(TimeValue one, TimeValue other) {
  return std::max(one, other).Seconds() - std::min(one, other).Seconds();
}

}  // namespace

std::optional<Copy> MailBase::FindFragmentCopy(std::uint32_t message, bool incoming) {
  Copy copy;
  bool done = VisitItems(message, [&](const StoredRecord& record) {
    ItemRecord item(record.bytes);
    if (item.Is(ItemRecord::kOutgoing) == incoming || item.Is(ItemRecord::kAwaitsDelivery) ||
        item.state() == ItemState::kWasteBasket)
      return true;
    copy = {.message = message,
            .recipient = item.recipient(),
            .number = static_cast<std::uint16_t>(item.fragment() & ItemRecord::kFragmentNumber),
            .is_last = (item.fragment() & ItemRecord::kLastFragment) != 0,
            .set = item.set(),
            .sender = item.sender(),
            .sent = item.sent(),
            .arrival = item.arrival()};
    return false;
  });
  return done ? std::optional(copy) : std::nullopt;
}

// Subjects with a part counter are no proof: anyone may write one. Such a set is known by its subject, in quotes.
MailBase::SetKind MailBase::ReadSetKind(std::uint32_t set) {
  std::optional<MessageIdText> id = GetMessageIdText(set);
  if (!id) return SetKind::kFailed;
  return id->text.starts_with("<\"") && id->text.ends_with("\">") ? SetKind::kCountedBySubject : SetKind::kMimePartial;
}

// The latest comes first. Under a subject like "RAID 2/2 disks OK" there may be thousands of messages that are no
// fragments. Real ones arrive close together, so only those around the given message are looked at.
std::optional<std::vector<Copy>> MailBase::GetSet(std::uint32_t set, SetKind kind, std::uint32_t message,
                                                  bool incoming) {
  constexpr std::size_t kMostStrays = 64, kMostForEachPart = 4;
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
      if (kind == SetKind::kCountedBySubject && ++seen > kMostStrays + kMostForEachPart * highest) break;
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
  const SetKind kind = ReadSetKind(given->set);
  std::optional<std::vector<Copy>> copies;
  if (kind != SetKind::kFailed) copies = GetSet(given->set, kind, message, incoming);
  if (!copies) return std::nullopt;
  if (kind == SetKind::kCountedBySubject)
    std::erase_if(*copies, [&](const Copy& copy) { return copy.sender != given->sender; });
  if (!incoming) KeepPostedWith(message, *copies);
  std::ranges::stable_sort(*copies, {}, [&](const Copy& copy) {
    return std::tuple(copy.number, copy.message != message, SecondsBetween(copy.sent, given->sent));
  });
  std::vector<std::uint32_t> messages;
  for (const Copy& copy : *copies) messages.push_back(copy.message);
  return messages;
}

std::optional<MailBase::FragmentSet> MailBase::CollectFragmentSet(std::uint32_t set, bool incoming,
                                                                  bool replace_duplicates, bool with_introduction) {
  FileReadLock lock(*this);
  const SetKind kind = lock ? ReadSetKind(set) : SetKind::kFailed;
  std::optional<std::vector<Copy>> copies;
  if (kind != SetKind::kFailed) copies = GetSet(set, kind, kNewest, incoming);
  if (!copies) return std::nullopt;
  if (kind == SetKind::kMimePartial) return Assemble(*copies, replace_duplicates, with_introduction);
  while (!copies->empty()) {
    auto others = std::ranges::stable_partition(
        *copies, [sender = copies->front().sender](const Copy& copy) { return copy.sender == sender; });
    FragmentSet found = Assemble({copies->begin(), others.begin()}, replace_duplicates, with_introduction);
    if (!found.messages.empty()) return found;
    copies->erase(copies->begin(), others.begin());
  }
  return FragmentSet();
}

bool MailBase::DiscardMessages(const std::vector<std::uint32_t>& messages) {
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
      std::uint16_t seat = item.seat();
      if (seat == 0) {  // that of the first box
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
