/*
 * Reads what is left of a mail base that may be damaged and answers questions about it. Read finds
 * the records of each kind by an index and a function that judges a record by its own bytes; it
 * keeps the places of items and addresses, but copies boxes, tags and rules into memory. The
 * lookups load records again from those places, so they belong between Read and Close, while the
 * copied maps stay usable afterwards. Message and recipient are joined into one number, whose
 * order the lookups rely on.
 */
#include "store/setup/old_mail.h"

#include <algorithm>

#include "core/file/path_names.h"
#include "store/mail/rule_record.h"
#include "store/records/message_record.h"
#include "store/records/text_record.h"
#include "store/setup/salvage_steps.h"

namespace store {
namespace {

constexpr std::size_t kIdKey = 8, kItemKey = 10;

// The recipient takes the low 16 bits, so numbers sort by message first: message 5, recipient 2
// gives 5 * 65536 + 2 = 327682.
std::uint64_t ItemNumber(std::uint32_t message, std::uint16_t recipient) {
  return std::uint64_t{message} << 16 | recipient;
}

bool IsZero(std::string_view bytes) { return bytes.find_first_not_of('\0') == bytes.npos; }

// ---- How the records are told from each other

std::optional<std::uint64_t> RecogniseItem(std::string& bytes) {
  if (bytes.size() < ItemRecord::kFixedLength) return std::nullopt;
  const ItemRecord item(bytes);
  // The length must fit the record's own counts exactly: an envelope of 20 bytes and 3 list
  // entries need 32 bytes after the fixed part.
  const std::size_t lists = std::size_t{item.tag_count()} + item.mail_list_count() + item.box_count();
  const bool is_item = bytes.size() == ItemRecord::kFixedLength + item.envelope_length() + 4 * lists &&
                       item.message() && item.recipient() &&
                       TrayKey::OfState(static_cast<std::uint8_t>(item.state().value()));
  return is_item ? std::optional(ItemNumber(item.message(), item.recipient())) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseBox(std::string& bytes) {
  constexpr std::size_t kUnusedAt = 33, kUnused = 9;
  if (bytes.size() < MailBoxRecord::kFixedLength) return std::nullopt;
  const MailBoxRecord box(bytes);
  const std::size_t length = MailBoxRecord::kFixedLength + box.name_length() + std::size_t{4} * box.tag_count();
  // Nine bytes from position 33 must be zero, which rules out other bytes whose length happens to
  // fit.
  const bool is_box = bytes.size() == length && box.id() && box.owner() && box.name_length() &&
                      IsZero(std::string_view(bytes).substr(kUnusedAt, kUnused));
  return is_box ? std::optional<std::uint64_t>(box.id()) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseTag(std::string& bytes) {
  constexpr std::size_t kUnusedAt = 6, kUnused = 6;
  if (bytes.size() < TagRecord::kFixedLength) return std::nullopt;
  const TagRecord tag(bytes);
  const std::size_t length = TagRecord::kFixedLength + tag.name_length() + std::size_t{2} * tag.access_count();
  const bool is_tag = bytes.size() == length && tag.id() && tag.owner() && tag.name_length() &&
                      IsZero(std::string_view(bytes).substr(kUnusedAt, kUnused));
  return is_tag ? std::optional<std::uint64_t>(tag.id()) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseAddress(std::string& bytes) {
  const TextRecord pair(bytes);
  // One text of the pair may be empty, but not both, and a pair without uses is refused.
  const bool is_pair = bytes.size() == TextRecord::kPairHead + pair.length() + pair.second_length() && pair.uses() &&
                       pair.id() && pair.length() + pair.second_length() > 0;
  return is_pair ? std::optional<std::uint64_t>(pair.id()) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseRules(std::string& bytes) {
  const RuleRecord page(bytes);
  if (bytes.size() <= RulePage::kHeadLength || page.count() == 0) return std::nullopt;
  // The entries are unpacked and packed again. An accepted page gives the same count and the same
  // bytes, followed by nothing but zeros.
  const std::vector<RulePage> packed = PackRules(UnpackRules(page.count(), page.entries()));
  const bool is_page = packed.size() == 1 && packed.front().count == page.count() &&
                       page.entries().starts_with(packed.front().entries) &&
                       IsZero(page.entries().substr(packed.front().entries.size()));
  return is_page ? std::optional<std::uint64_t>(page.owner()) : std::nullopt;
}

}  // namespace

void OldMail::Read(const std::string& path, PairedSpool& spool) {
  // If the file is missing or can't be opened, a new object stays empty and is_known() is false.
  if (!PathExists(path) || !base_.Open(path, kSalvageFlags, spool)) return;
  // A damaged base isn't asked; callers have FindHighestNumbers for that case.
  if (!base_.is_damaged()) last_numbers_ = base_.GetLastNumbers();
  DamagedFile file(base_);
  items_ = file.Find(mail_index::kItems, kItemKey, RecogniseItem);
  addresses_ = file.Find(mail_index::kSenderIds, kIdKey, RecogniseAddress);
  ReadBoxesAndTags(file);
  ReadRules(file);
}

MailBase::LastNumbers OldMail::FindHighestNumbers() const {
  MailBase::LastNumbers highest;
  if (!items_.places.empty()) highest.message = static_cast<std::uint32_t>(items_.places.rbegin()->first >> 16);
  if (!boxes_.empty()) highest.box = boxes_.rbegin()->first;
  if (!tags_.empty()) highest.tag = tags_.rbegin()->first;
  return highest;
}

void OldMail::Close() {
  if (base_.IsOpen()) base_.Abandon();
}

void OldMail::ReadBoxesAndTags(DamagedFile& file) {
  StoredRecord record;
  const DamagedFile::Records boxes = file.Find(mail_index::kBoxIds, kIdKey, RecogniseBox);
  knows_all_boxes_ = boxes.is_complete;
  for (const auto& [id, place] : boxes.places) {
    // A listed box that can't be loaded, or now gives another id, makes the list incomplete: a box
    // that isn't there can then no longer count as deleted.
    if (base_.LoadRecord(place, record) && RecogniseBox(record.bytes) == id)
      boxes_.emplace(id, MailBoxRecord(record.bytes).ToBox());
    else
      knows_all_boxes_ = false;
  }
  for (const auto& [id, place] : file.Find(mail_index::kTagIds, kIdKey, RecogniseTag).places)
    if (base_.LoadRecord(place, record) && RecogniseTag(record.bytes) == id)
      tags_.emplace(id, TagRecord(record.bytes).ToTag());
}

// The pages of an owner follow each other by their places. What refuses mail has an owner for each page.
void OldMail::ReadRules(DamagedFile& file) {
  StoredRecord record;
  for (const auto& [owner, place] : file.Find(mail_index::kRules, kIdKey, RecogniseRules).places) {
    if (!base_.LoadRecord(place, record) || RecogniseRules(record.bytes) != owner) continue;
    const RuleRecord page(record.bytes);
    // Places are sorted by owner, so pages that share a key below are appended in order. Owner
    // kFirstMailPage + 2, if still below kFirstEnvelopePage, goes under kFirstMailPage.
    auto first = static_cast<std::uint32_t>(owner);
    if (first >= RuleSink::kFirstMailPage && first < RuleSink::kMailingLists)
      first = first >= RuleSink::kFirstEnvelopePage ? RuleSink::kFirstEnvelopePage : RuleSink::kFirstMailPage;
    Rules& rules = rules_[first];
    rules.seat = page.seat();
    for (RuleText& rule : UnpackRules(page.count(), page.entries())) rules.texts.push_back(std::move(rule));
  }
}

Found OldMail::FindItem(std::string& stored_copy, std::string& item) {
  constexpr std::size_t kUnchanged = 28;  // from the message's number to its dates
  const ItemRecord copy(stored_copy);
  const auto known = items_.places.find(ItemNumber(copy.message(), copy.recipient()));
  // A missing item counts as deleted only if all items are known; otherwise it may just be
  // unreadable.
  if (known == items_.places.end()) return items_.is_complete ? Found::kNone : Found::kFailed;
  StoredRecord record;
  // The first 28 bytes must match the copy. If they differ, the number belongs to something else,
  // and kFailed is returned without touching item.
  if (!base_.LoadRecord(known->second, record) || record.bytes.size() < ItemRecord::kFixedLength ||
      record.bytes.compare(0, kUnchanged, stored_copy, 0, kUnchanged) != 0)
    return Found::kFailed;
  item = std::move(record.bytes);
  return Found::kFound;
}

Found OldMail::FindWaiting(const ItemRecord& copy) {
  TrayKey key(Tray::kOutTray);
  key.SetItem(copy.message(), copy.recipient());
  const Found found = base_.IsOpen() && base_.HasIndexes() ? key.Seek(base_, TrayOrder::kArrival) : Found::kFailed;
  // The seek may stop at a neighbour. Asked for message 5, recipient 1, and standing at recipient
  // 2, it means that the list doesn't name the copy.
  const bool is_other = key.message() != copy.message() || key.recipient() != copy.recipient();
  return found == Found::kFound && is_other ? Found::kNone : found;
}

std::vector<std::string> OldMail::FindLaterItems(const std::string& last_copy) {
  std::vector<std::string> items;
  std::string copy = last_copy, item;
  const std::uint32_t message = ItemRecord(copy).message();
  auto later = items_.places.upper_bound(ItemNumber(message, ItemRecord(copy).recipient()));
  for (; later != items_.places.end() && later->first >> 16 == message;
       later = items_.places.upper_bound(later->first)) {
    // The copy is changed to the next recipient, the low 16 bits of the number, so that FindItem
    // looks for that one and still compares the rest of the head.
    ItemRecord(copy).recipient() = static_cast<std::uint16_t>(later->first);
    if (FindItem(copy, item) == Found::kFound) items.push_back(item);
  }
  return items;
}

std::optional<std::size_t> OldMail::CountItems(std::uint32_t message) {
  constexpr std::uint16_t kLastCopy = 0xFFFF;
  // For message 5 this counts the places from 327680 to 393215 without loading them, so unreadable
  // items count too.
  if (items_.is_complete)
    return std::distance(items_.places.lower_bound(ItemNumber(message, 0)),
                         items_.places.upper_bound(ItemNumber(message, kLastCopy)));
  StoredRecord record;
  const bool is_known =
      base_.IsOpen() && base_.HasIndexes() && base_.FindMessageNumber(message, record) == Found::kFound;
  return is_known ? std::optional<std::size_t>(MessageRecord(record.bytes).holders()) : std::nullopt;
}

TextPair OldMail::ReadAddress(std::uint32_t id) {
  StoredRecord record;
  const auto place = id ? addresses_.places.find(id) : addresses_.places.end();
  const bool is_read = place != addresses_.places.end() && base_.LoadRecord(place->second, record);
  return is_read ? TextRecord(record.bytes).pair() : TextPair();
}

}  // namespace store
