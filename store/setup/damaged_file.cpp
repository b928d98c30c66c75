/*
 * Collects the places of records from an index, and if the index can't be read to its end, adds
 * those recognised by their bytes among all records of the file. The list of all records is made
 * once and kept for later calls.
 */
#include "store/setup/damaged_file.h"

#include <algorithm>
#include <cstring>
#include <set>

namespace store {

DamagedFile::Records DamagedFile::Find(unsigned index, std::size_t key_length, Recognise recognise) {
  constexpr std::size_t kNumberAt = 4;  // behind the record
  Records records;
  std::string key(key_length, '\0');
  Found found = file_.HasIndexes() ? file_.FirstKey(index, key) : Found::kFailed;
  for (; found == Found::kFound; found = file_.NextKey(index, key)) {
    std::uint64_t number = 0;
    // A key has the record's place in its first four bytes and the number behind it. Of a 6-byte
    // key, two bytes are copied and the rest of the number stays zero.
    std::memcpy(&number, &key[kNumberAt], std::min(key_length - kNumberAt, sizeof number));
    records.places.emplace_hint(records.places.end(), number, LoadLittle<std::uint32_t>(key.data()));
  }
  if (found == Found::kNone) return records;

  records.is_complete = false;
  std::vector<std::string> faults;
  if (!all_) all_ = file_.ListRecords(faults).value_or(std::vector<std::uint32_t>());
  const std::multimap<std::uint64_t, std::uint32_t> listed = records.places;
  StoredRecord record;
  for (std::uint32_t place : *all_) {
    const std::optional<std::uint64_t> number =
        file_.LoadRecord(place, record) ? recognise(record.bytes) : std::nullopt;
    if (number && !listed.contains(*number)) records.places.emplace(*number, place);
  }
  return records;
}

}  // namespace store
