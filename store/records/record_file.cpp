/*
 * Finds records through index keys that end in a value, and builds tables of counted texts on top
 * of that. A search starts from record number 0 and steps from key to key while the value stays
 * the same. Interning looks for an entry by hash, lets a comparison settle collisions, and then
 * raises the entry's count or appends a new entry under both its hash and its id; releasing goes
 * the other way. The methods call one another under their own locks, and a change of several steps
 * gives up at the first that fails.
 */
#include "store/records/record_file.h"

#include "store/records/text_record.h"

namespace store {

namespace {

// Pairs that SamePair takes for equal need the same hash, or Intern would store them twice.
// Without a separator, "ab" with "c" and "a" with "bc" can collide, which SamePair then settles.
std::uint32_t PairHash(const TextPair& pair) { return RotXorHash(pair.first + NormaliseAddress(pair.second)); }

bool SamePair(const TextPair& a, const TextPair& b) {
  return a.first == b.first && SameAddressText(a.second, b.second);
}

bool IsSameText(const RecordFile::TextTable& table, std::string_view a, std::string_view b) {
  return table.keeps_case ? a == b : SameName(a, b);
}

}  // namespace

// What Intern needs to know of a text. The callers' `matches` refer to their local variables, so
// it must not be kept beyond the call.
struct RecordFile::Texts {
  std::uint32_t hash;
  Matches matches;
  std::string bytes;  // behind the id
};

// The number comes first, in little-endian order: the 16-bit value 5 in record 258 gives 02 01 00
// 00 05 00.
std::string RecordKey::Bytes(std::uint32_t record) const {
  std::string bytes(4, '\0');
  StoreLittle(bytes.data(), record);
  return bytes + value;
}

// ---- Records with their keys

bool RecordFile::LoadRecord(std::uint32_t number, StoredRecord& record) {
  FileReadLock lock(*this);
  if (!lock) return false;
  buffer_.set_record(number);
  if (!ReadRecord(buffer_)) return false;
  record.number = number;
  // A copy, because the next load uses the same buffer again.
  record.bytes.assign(buffer_.bytes().begin(), buffer_.bytes().end());
  // SaveRecord compares this with the later length to see whether the record can stay where it is.
  record.stored_length = record.bytes.size();
  return true;
}

bool RecordFile::AppendRecord(StoredRecord& record, const RecordKeys& keys) {
  FileWriteLock lock(*this);
  std::optional<std::uint32_t> number = lock ? AddRecordData(record.bytes) : std::nullopt;
  if (!number) return false;
  record.number = *number;
  record.stored_length = record.bytes.size();
  // The keys can only be built now, since they contain the number just given out.
  for (const RecordKey& key : keys)
    if (!AddKey(key.index, key.Bytes(record.number))) return false;
  return lock.End();
}

bool RecordFile::SaveRecord(StoredRecord& record, const RecordKeys& keys) {
  // With its length unchanged the record keeps its number, so its keys stay valid and `keys` isn't
  // looked at.
  if (record.bytes.size() == record.stored_length) return WriteRecordAt(record.number, record.bytes);
  FileWriteLock lock(*this);
  // The old keys must go first: AppendRecord overwrites the number from which they are built. The
  // same list serves to delete and to add, so its values must be those already in the index.
  return lock && DeleteRecord(record, keys) && AppendRecord(record, keys) && lock.End();
}

bool RecordFile::DeleteRecord(const StoredRecord& record, const RecordKeys& keys) {
  FileWriteLock lock(*this);
  if (!lock) return false;
  for (const RecordKey& key : keys)
    if (!DeleteKey(key.index, key.Bytes(record.number))) return false;
  return DeleteRecord(record.number) && lock.End();
}

// Tries the candidates in `record` itself, so after kNone it may hold one that didn't match.
Found RecordFile::FindRecord(const RecordKey& key, StoredRecord& record, const Matches& matches) {
  FileReadLock lock(*this);
  if (!lock) return Found::kFailed;
  std::string at = key.Bytes(0);
  Found found = SeekKey(key.index, at);
  for (; found == Found::kFound && at.compare(4, at.npos, key.value) == 0; found = NextKey(key.index, at)) {
    if (!LoadRecord(LoadLittle<std::uint32_t>(at.data()), record)) return Found::kFailed;
    if (!matches || matches(record)) return Found::kFound;
  }
  // A key with another value ends the loop as well, still with kFound, and means that there is no
  // such record.
  return found == Found::kFailed ? found : Found::kNone;
}

// The position is kept in `at`, apart from the record given to `visit`. Stopping early counts as
// success; only a failure to lock, seek or load returns false.
bool RecordFile::VisitRecords(const RecordKey& key, const std::function<bool(StoredRecord&)>& visit) {
  FileReadLock lock(*this);
  if (!lock) return false;
  std::string at = key.Bytes(0);
  StoredRecord record;
  Found found = SeekKey(key.index, at);
  for (; found == Found::kFound && at.compare(4, at.npos, key.value) == 0; found = NextKey(key.index, at)) {
    if (!LoadRecord(LoadLittle<std::uint32_t>(at.data()), record)) return false;
    if (!visit(record)) return true;
  }
  return found != Found::kFailed;
}

// ---- Tables of texts

std::optional<std::uint32_t> RecordFile::Intern(const TextTable& table, const Texts& texts, int uses) {
  // Held from the search to the end, so that no other writer can add the same text in between;
  // NextSerial needs it too.
  FileWriteLock lock(*this);
  if (!lock) return std::nullopt;
  StoredRecord record;
  Found found = FindRecord({table.by_hash, texts.hash}, record, texts.matches);
  if (found == Found::kFailed) return std::nullopt;
  std::uint32_t id = 0;
  bool done = false;
  if (found == Found::kFound) {
    TextRecord view(record.bytes);
    id = view.id();
    view.uses() += static_cast<std::uint32_t>(uses);
    // Only the count has changed, not the length, so no keys are needed.
    done = SaveRecord(record, {});
  } else {
    id = NextSerial(table.last_id);
    // The eight zeros make room for count and id, which are filled in through the view. A single
    // text of 2 characters gives 8 + 1 + 2 = 11 bytes.
    record.bytes = std::string(8, '\0') + texts.bytes;
    TextRecord view(record.bytes);
    view.uses() = static_cast<std::uint32_t>(uses);
    view.id() = id;
    done = AppendRecord(record, {{table.by_hash, texts.hash}, {table.by_id, id}});
  }
  return done && lock.End() ? std::optional(id) : std::nullopt;
}

bool RecordFile::Release(const TextTable& table, std::uint32_t id,
                         const std::function<std::uint32_t(const StoredRecord&)>& hash) {
  FileWriteLock lock(*this);
  if (!lock) return false;
  StoredRecord record;
  Found found = FindRecord({table.by_id, id}, record);
  // An unknown id has nothing to release and counts as success.
  if (found != Found::kFound) return found == Found::kNone;
  TextRecord view(record.bytes);
  if (view.uses() > 1) {
    --view.uses();
    return SaveRecord(record, {}) && lock.End();
  }
  // The last use takes the entry away. It doesn't contain its hash, so `hash` works it out again
  // from the stored text, and must do so as it was done for interning, or the key won't be found.
  return DeleteRecord(record, {{table.by_hash, hash(record)}, {table.by_id, id}}) && lock.End();
}

std::string RecordFile::SingleText(const StoredRecord& record) const {
  // Decoding works in place, hence on a copy: the record must keep its stored form in case it is
  // saved.
  std::string text(TextRecord(record.bytes).text());
  DecodeText(text);
  return text;
}

std::optional<std::uint32_t> RecordFile::FindText(const TextTable& table, std::string_view text) {
  // Cut as in InternText, or a text of 300 characters would never be found under the hash of its
  // first 255.
  text = text.substr(0, kLongestText);
  StoredRecord record;
  Found found = FindRecord({table.by_hash, NameHash(text)}, record,
                           [&](const StoredRecord& other) { return IsSameText(table, SingleText(other), text); });
  if (found == Found::kFailed) return std::nullopt;
  return found == Found::kFound ? TextRecord(record.bytes).id().value() : 0;
}

std::optional<std::uint32_t> RecordFile::InternText(const TextTable& table, std::string_view text, int uses) {
  text = text.substr(0, kLongestText);
  // Only the stored bytes are encoded. Hash and length are those of the plain text, and candidates
  // are decoded before they are compared.
  std::string encoded(text);
  EncodeText(encoded);
  return Intern(table,
                {NameHash(text), [&](const StoredRecord& other) { return IsSameText(table, SingleText(other), text); },
                 char(text.size()) + encoded},
                uses);
}

bool RecordFile::GetText(const TextTable& table, std::uint32_t id, std::string& text) {
  text.clear();
  StoredRecord record;
  Found found = FindRecord({table.by_id, id}, record);
  if (found == Found::kFound) text = SingleText(record);
  return found != Found::kFailed;
}

bool RecordFile::ReleaseText(const TextTable& table, std::uint32_t id) {
  return Release(table, id, [this](const StoredRecord& record) { return NameHash(SingleText(record)); });
}

// Pairs are stored without EncodeText. When an equal pair is already there, its id is returned and
// its spelling stays, even if the address was given in another form.
std::optional<std::uint32_t> RecordFile::InternPair(const TextTable& table, const TextPair& given, int uses) {
  TextPair pair{given.first.substr(0, kLongestText), given.second.substr(0, kLongestText)};
  std::string lengths{char(pair.first.size()), char(pair.second.size())};
  return Intern(
      table,
      {PairHash(pair), [&](const StoredRecord& other) { return SamePair(TextRecord(other.bytes).pair(), pair); },
       lengths + pair.first + pair.second},
      uses);
}

bool RecordFile::GetPair(const TextTable& table, std::uint32_t id, TextPair& pair) {
  pair = {};
  StoredRecord record;
  Found found = FindRecord({table.by_id, id}, record);
  if (found == Found::kFound) pair = TextRecord(record.bytes).pair();
  return found != Found::kFailed;
}

bool RecordFile::ReleasePair(const TextTable& table, std::uint32_t id) {
  return Release(table, id, [](const StoredRecord& record) { return PairHash(TextRecord(record.bytes).pair()); });
}

}  // namespace store
