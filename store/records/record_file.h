// An indexed file whose records are found by values, and that keeps tables of texts.
//
//   StoredRecord record;
//   switch (file.FindRecord({21, box_id}, record)) ...    the record under that key
//   MailBoxRecord(record.bytes).owner() = 3;
//   if (!file.SaveRecord(record, keys)) return false;     a record that grew gets a new number, so its keys follow
//
// A text table holds each text once, with a count of those who use it (text_record.h); it is found by its id or by its
// hash.
//
// The header's own fields begin alike in every file of the store (StoreHeader).
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "store/records/name_hash.h"
#include "store/records/stored_key.h"

namespace store {

struct StoredRecord {
  std::uint32_t number = 0;
  std::string bytes;
  std::size_t stored_length = 0;
};

// Where a record is found: the index, and what its key has behind the record number.
struct RecordKey {
  template <RecordValue T>
  RecordKey(unsigned index, T value) : index(index), value(sizeof value, '\0') {
    StoreLittle(this->value.data(), value);
  }
  RecordKey(unsigned index, std::string value) : index(index), value(std::move(value)) {}

  std::string Bytes(std::uint32_t record) const;

  unsigned index;
  std::string value;
};
using RecordKeys = std::vector<RecordKey>;

//    0  u16  kind of the file
//    2  u16  version of its format
//   20  u32  when the file was made
//   24  u32  last message number given out (bases), or change counter of the base (their companions)
class StoreHeader : public RecordView {
 public:
  static constexpr std::uint16_t kSize = 128;

  using RecordView::RecordView;
  auto kind() const { return At<std::uint16_t>(0); }
  auto version() const { return At<std::uint16_t>(2); }
  auto created() const { return At<TimeValue>(20); }
  auto last_message() const { return At<std::uint32_t>(24); }
  auto base_counter() const { return At<std::uint32_t>(24); }
  auto counter(std::size_t offset) const { return At<std::uint32_t>(offset); }
};

struct TextPair {
  std::string first, second;
  bool operator==(const TextPair&) const = default;
};

class RecordFile : public IndexedFile {
 public:
  using IndexedFile::IndexedFile;

  [[nodiscard]] bool LoadRecord(std::uint32_t number, StoredRecord& record);
  [[nodiscard]] bool AppendRecord(StoredRecord& record, const RecordKeys& keys);
  [[nodiscard]] bool SaveRecord(StoredRecord& record, const RecordKeys& keys);
  [[nodiscard]] bool DeleteRecord(const StoredRecord& record, const RecordKeys& keys);
  using IndexedFile::DeleteRecord;

  // The first record under this key, or the first one there that matches.
  using Matches = std::function<bool(const StoredRecord&)>;
  [[nodiscard]] Found FindRecord(const RecordKey& key, StoredRecord& record, const Matches& matches = {});
  // Visits each record under this key until `visit` returns false. Under the writer lock, `visit` may delete the
  // record.
  [[nodiscard]] bool VisitRecords(const RecordKey& key, const std::function<bool(StoredRecord&)>& visit);

  // Adds 1 to a counter in the header and returns it. Needs the writer lock.
  std::uint32_t NextSerial(std::size_t offset) { return ++own_header().counter(offset); }

  struct TextTable {
    unsigned by_hash, by_id;  // indexes
    std::size_t last_id;      // counter in the header
    bool keeps_case = false;  // "Hello" and "HELLO" are two texts
  };
  // Ids start at 1, and 0 means that there is no such text. These return nothing after a failure. Texts are cut to 255
  // characters.
  [[nodiscard]] std::optional<std::uint32_t> InternText(const TextTable& table, std::string_view text, int uses = 1);
  [[nodiscard]] std::optional<std::uint32_t> FindText(const TextTable& table, std::string_view text);
  [[nodiscard]] bool GetText(const TextTable& table, std::uint32_t id, std::string& text);  // "" when unknown
  [[nodiscard]] bool ReleaseText(const TextTable& table, std::uint32_t id);

  [[nodiscard]] std::optional<std::uint32_t> InternPair(const TextTable& table, const TextPair& pair, int uses = 1);
  [[nodiscard]] bool GetPair(const TextTable& table, std::uint32_t id, TextPair& pair);
  [[nodiscard]] bool ReleasePair(const TextTable& table, std::uint32_t id);

 protected:
  // A subclass can encipher single texts. Their length must not change.
  virtual void EncodeText(std::span<char>) const {}
  virtual void DecodeText(std::span<char>) const {}

  StoreHeader own_header() { return StoreHeader(own_fields()); }

 private:
  struct Texts;  // what single texts and pairs have in common

  std::optional<std::uint32_t> Intern(const TextTable& table, const Texts& texts, int uses);
  bool Release(const TextTable& table, std::uint32_t id, const std::function<std::uint32_t(const StoredRecord&)>& hash);
  std::string SingleText(const StoredRecord& record) const;

  RecordBuffer buffer_{16384};
};

}  // namespace store
