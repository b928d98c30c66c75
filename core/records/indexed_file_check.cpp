// Whether the space of a file adds up: each byte behind the header belongs to one record, free extent or key page, or
// is counted as waste.
#include <algorithm>

#include "core/base/format.h"
#include "core/records/indexed_file.h"
#include "core/records/key_page.h"

namespace core {
namespace {

struct Place {
  std::uint32_t position = 0, size = 0;
  const char* what = "";
  std::uint64_t end() const { return std::uint64_t{position} + size; }
};

constexpr std::uint32_t kRecordHead = 4;
constexpr char kRecordMark = '\xFF';

}  // namespace

std::optional<std::vector<std::uint32_t>> IndexedFile::ListRecords(std::vector<std::string>& faults) {
  std::lock_guard guard(lock());
  if (BeginRead() != LockResult::kLocked) return std::nullopt;
  auto report = [&](const char* what, std::uint64_t where) {
    faults.push_back(FormatStr("%1!s! at %2!lu!", what, where));
  };
  const std::uint32_t start = header_.header_end(), end = header_.used_end();
  std::vector<Place> places;
  auto add = [&](std::uint32_t position, std::uint32_t size, const char* what) {
    places.push_back({position, size, what});
    if (position < start || places.back().end() > end) report("place outside the file", position);
    return position >= start && places.back().end() <= end;
  };

  std::uint32_t free = 0, extents[2] = {};
  for (unsigned index : {0, 1}) {
    std::uint32_t key[2] = {};
    std::span<char> bytes(reinterpret_cast<char*>(key), sizeof key);
    KeyResult found = FirstKey(index, bytes);
    for (; found == KeyResult::kFound; found = NextKey(index, bytes), ++extents[index]) {
      const std::uint32_t low = LoadLittle<std::uint32_t>(&bytes[0]), high = LoadLittle<std::uint32_t>(&bytes[4]);
      if (index == 0) continue;
      free += low;
      add(high, low, "free extent");
    }
    if (found == KeyResult::kFailed) report("unreadable index of free space", index);
  }
  if (extents[0] != extents[1]) report("two indexes of free space differ by their numbers", extents[0]);
  for (unsigned i = 0; i < header_.reserve_count(); ++i) add(header_.reserve(i), kPageSize, "reserve page");

  const std::function<void(const IndexDescriptor&, std::uint32_t, unsigned)> visit =
      [&](const IndexDescriptor& index, std::uint32_t position, unsigned level) {
        KeyPage page;
        if (!add(position, kPageSize, "key page")) return;
        if (!cache().EngineRead(block(), position, page.at(0), kPageSize) || !page.IsSound(level, index.number()))
          return report("damaged key page", position);
        for (unsigned at = 1; level > 0 && at + 3 <= page.used(); at += index.key_length() + 3u)
          visit(index, (*page.at(at) | *page.at(at + 1) << 8 | *page.at(at + 2) << 16) * kPageSize, level - 1);
      };
  for (unsigned i = 0; i < header_.index_count() + header_.further_count(); ++i) {
    IndexDescriptor index = IndexDescriptorOf(i);
    if (index.root()) visit(index, index.root(), index.height());
  }

  // What lies between these are the records. A damaged position may lie gigabytes behind the file's end.
  const std::uint32_t file_length = cache().EngineFileLength(block()).value_or(0);
  std::ranges::sort(places, {}, &Place::position);
  places.push_back({end, 0, "end"});
  std::vector<std::uint32_t> records;
  std::uint64_t position = start, waste = 0;
  std::string data;
  for (const Place& place : places) {
    if (place.position < position) report(place.what, place.position), faults.back() += " overlaps";
    while (position < std::min(place.position, file_length)) {
      char head[kRecordHead] = {};
      const std::uint64_t room = place.position - position;
      std::uint16_t length = 0;
      bool is_record = room >= kRecordHead &&
                       cache().EngineRead(block(), static_cast<std::uint32_t>(position), head, kRecordHead) &&
                       head[0] == kRecordMark && (length = LoadLittle<std::uint16_t>(head + 1)) + kRecordHead <= room;
      if (is_record) {
        data.resize(length);
        std::uint16_t read = length;
        const auto record = static_cast<std::uint32_t>(position);
        if (engine_.EngineReadRecord(header_, record, data.data(), &read) > 1) report("damaged record", position);
        records.push_back(record);
        position += kRecordHead + length;
      } else {
        ++position;
        ++waste;
      }
    }
    position = std::max(position, place.end());
  }
  if (header_.waste() != free + waste) report("wrong waste, which should be", free + waste);
  return EndRead() ? std::optional(std::move(records)) : std::nullopt;
}

}  // namespace core
