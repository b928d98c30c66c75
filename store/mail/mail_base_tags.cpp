// Tags.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"
#include "store/records/id_list.h"

namespace store {

using namespace mail_index;

namespace {

Tag TagOf(const StoredRecord& record) { return TagRecord(record.bytes).ToTag(); }

// The first letters, backwards: keys are ordered by their last byte first.
std::string OrderOf(std::string_view name) {
  // "Beta" is folded, filled up with a zero to five bytes and reversed, so that its first letter
  // is compared first. The zeros put "alp" before "alpha". Names with the same first five letters
  // share a key.
  std::string order = FoldCase(name.substr(0, 5));
  order.resize(5);
  std::ranges::reverse(order);
  return order;
}

// Built from the record itself, so that deleting names the same keys as appending did.
RecordKeys KeysOf(const StoredRecord& record) {
  TagRecord tag(record.bytes);
  return {{kTagNames, NameHash(tag.name())}, {kTagIds, tag.id().value()}, {kTagOrder, OrderOf(tag.name())}};
}

}  // namespace

Found MailBase::FindTagById(std::uint32_t id, Tag& tag) {
  StoredRecord record;
  Found found = FindRecord({kTagIds, id}, record);
  if (found == Found::kFound) tag = TagOf(record);
  return found;
}

// Gives 0 if the owner has no such tag, and no value if the search failed.
std::optional<std::uint32_t> MailBase::FindTagByName(std::string_view name, std::uint16_t owner) {
  return FindOwned<TagRecord>(kTagNames, owner, name);
}

bool MailBase::VisitTags(const std::function<bool(const Tag&)>& visit) {
  FileReadLock lock(*this);
  if (!lock) return false;
  // Four bytes of record number, then the five of OrderOf.
  StoredKey<9> key;
  StoredRecord record;
  Found found = key.First(*this, kTagOrder);
  for (; found == Found::kFound; found = key.Next(*this, kTagOrder)) {
    if (!LoadRecord(LoadLittle<std::uint32_t>(key.bytes().data()), record)) return false;
    // A visitor that has seen enough ends the walk, which is still a success.
    if (!visit(TagOf(record))) return true;
  }
  return found != Found::kFailed;
}

bool MailBase::AddTagRecord(const Tag& tag) {
  std::string_view name = std::string_view(tag.name).substr(0, kLongestText);
  // Access to a tag of everyone needs no list, so what the caller gave is dropped.
  std::vector<std::uint16_t> access = tag.owner == kEveryone ? std::vector<std::uint16_t>() : tag.access;
  StoredRecord record;
  record.bytes.resize(TagRecord::kFixedLength);
  TagRecord stored(record.bytes);
  stored.id() = tag.id;
  stored.owner() = tag.owner;
  stored.access_count() = static_cast<std::uint16_t>(access.size());
  // The length has one byte, into which the shortened name must fit. The fixed fields are written
  // before the name is added, as growing may move the bytes.
  stored.name_length() = static_cast<std::uint8_t>(name.size());
  record.bytes += name;
  AppendIds(record.bytes, access);
  auto last = own_header().counter(kLastTag);  // a tag of another base brings its own id
  // With a counter at 10, a tag 25 raises it to 25 and a tag 4 leaves it, so NextSerial doesn't
  // give out a number that came from elsewhere.
  last = std::max(last.value(), tag.id);
  return AppendRecord(record, KeysOf(record)) && BumpChangeSerial();
}

// Returns the tag that the owner already has by this name, or makes it. The access list is used
// only for a new one.
std::optional<MailBase::MadeEntry> MailBase::WriteNamedEntry(std::string_view name, std::uint16_t owner,
                                                             const std::vector<std::uint16_t>& access) {
  FileTransaction change({this});
  if (!change) return std::nullopt;
  std::optional<std::uint32_t> id = FindTagByName(name, owner);
  if (!id) return std::nullopt;
  bool exists = *id != 0;
  if (!exists && !AddTagRecord({* id = NextSerial(kLastTag), owner, std::string(name), access})) return std::nullopt;
  return change.Commit() ? std::optional(MadeEntry{*id, !exists}) : std::nullopt;
}

// The tag keeps its number, so whatever refers to it stays valid. One that doesn't exist is simply
// added, because DeleteTag takes that for success.
bool MailBase::ReplaceTag(const Tag& tag) {
  FileTransaction change({this});
  return change && DeleteTag(tag.id) && AddTagRecord(tag) && change.Commit();
}

bool MailBase::DeleteTag(std::uint32_t id) {
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  Found found = FindRecord({kTagIds, id}, record);
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  return DeleteRecord(record, KeysOf(record)) && BumpChangeSerial() && change.Commit();
}

// Adds the numbers to those already in ids. They are good only if this returns true, because a
// failure also takes back the tags made before it.
bool MailBase::AddNewsTags(const std::vector<std::string>& names, std::vector<std::uint32_t>& ids) {
  FileTransaction change({this});
  if (!change) return false;
  for (const std::string& name : names) {
    std::optional<MadeEntry> tag = WriteNamedEntry(name, kNewsOwner, {});
    if (!tag) return false;
    AddIds(ids, {tag->id});
  }
  return change.Commit();
}

}  // namespace store
