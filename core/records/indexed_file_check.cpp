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
constexpr unsigned kPagePointer = 3;
constexpr char kRecordMark = '\xFF';
constexpr std::uint8_t kFreeMark = 0xFE;

}  // namespace

// One pass over the file. The caller holds the read lock.
class IndexedFile::SpaceCheck {
 public:
  SpaceCheck(IndexedFile& file, std::vector<std::string>& faults)
      : file_(file), header_(file.header_), faults_(faults), start_(header_.header_end()), end_(header_.used_end()) {}

  // Returns the positions of the records.
  std::vector<std::uint32_t> Run() {
    AddFreeExtents();
    for (unsigned i = 0; i < header_.reserve_count(); ++i) Add(header_.reserve(i), kPageSize, "reserve page");
    for (unsigned i = 0; i < header_.index_count() + header_.further_count(); ++i) {
      IndexDescriptor index = file_.IndexDescriptorOf(i);
      if (index.root()) AddKeyPages(index, index.root(), index.height());
    }
    std::vector<std::uint32_t> records = FindRecords();
    if (header_.waste() != free_ + waste_) Report("wrong waste, which should be", free_ + waste_);
    return records;
  }

 private:
  void Report(const char* what, std::uint64_t where) { faults_.push_back(FormatStr("%1!s! at %2!lu!", what, where)); }

  // Returns false for a place outside the used space.
  bool Add(std::uint32_t position, std::uint32_t size, const char* what) {
    places_.push_back({position, size, what});
    const bool inside = position >= start_ && places_.back().end() <= end_;
    if (!inside) Report("place outside the file", position);
    return inside;
  }

  void AddFreeExtents() {
    std::uint32_t extents[2] = {};
    for (unsigned index : {0, 1}) {
      std::uint32_t key[2] = {};
      std::span<char> bytes(reinterpret_cast<char*>(key), sizeof key);
      KeyResult found = file_.FirstKey(index, bytes);
      for (; found == KeyResult::kFound; found = file_.NextKey(index, bytes), ++extents[index]) {
        if (index == 0) continue;
        const std::uint32_t size = LoadLittle<std::uint32_t>(&bytes[0]);
        free_ += size;
        Add(LoadLittle<std::uint32_t>(&bytes[4]), size, "free extent");
      }
      if (found == KeyResult::kFailed) Report("unreadable index of free space", index);
    }
    if (extents[0] != extents[1]) Report("two indexes of free space differ by their numbers", extents[0]);
  }

  void AddKeyPages(const IndexDescriptor& index, std::uint32_t position, unsigned level) {
    KeyPage page;
    if (!Add(position, kPageSize, "key page")) return;
    if (!file_.cache().EngineRead(file_.block(), position, page.at(0), kPageSize) ||
        !page.IsSound(level, index.number()))
      return Report("damaged key page", position);
    for (unsigned at = 1; level > 0 && at + kPagePointer <= page.used(); at += index.key_length() + kPagePointer)
      AddKeyPages(index, (*page.at(at) | *page.at(at + 1) << 8 | *page.at(at + 2) << 16) * kPageSize, level - 1);
  }

  // The records lie between the known places. A damaged position may lie gigabytes past the file's end.
  std::vector<std::uint32_t> FindRecords() {
    const std::uint32_t file_length = file_.cache().EngineFileLength(file_.block()).value_or(0);
    std::ranges::sort(places_, {}, &Place::position);
    places_.push_back({end_, 0, "end"});
    std::vector<std::uint32_t> records;
    std::uint64_t position = start_;
    for (const Place& place : places_) {
      if (place.position < position) Report(place.what, place.position), faults_.back() += " overlaps";
      while (position < std::min(place.position, file_length)) {
        const auto record = static_cast<std::uint32_t>(position);
        if (const auto size = CheckRecord(record, place.position - record)) {
          if (record != header_.further_record()) records.push_back(record);
          position += *size;
        } else {
          const std::uint32_t lost = IsLostPage(record, place.position - record) ? kPageSize : 1;
          position += lost;
          waste_ += lost;
        }
      }
      position = std::max(position, place.end());
    }
    return records;
  }

  // Returns the record's size with its head, or nothing if no record that fits into `room` begins here.
  std::optional<std::uint32_t> CheckRecord(std::uint32_t position, std::uint32_t room) {
    char head[kRecordHead] = {};
    if (room < kRecordHead || !file_.cache().EngineRead(file_.block(), position, head, kRecordHead))
      return std::nullopt;
    const auto length = LoadLittle<std::uint16_t>(head + 1);
    if (head[0] != kRecordMark || length + kRecordHead > room) return std::nullopt;
    data_.resize(length);
    std::uint16_t read = length;
    const bool is_sound = file_.engine_.EngineReadRecord(header_, position, data_.data(), &read) <= 1;
    if (!is_sound && !is_in_step_) return std::nullopt;
    if (!is_sound) Report("damaged record", position);
    const std::uint32_t size = kRecordHead + length;
    // Its sum may be right by chance. Unless something begins where it ends, records may still lie inside.
    if (!is_in_step_ && length > 0 && size < room && !IsMarked(position + size)) return 1;
    is_in_step_ = is_in_step_ || length > 0;
    return size;
  }

  // Whether it looks as if a record or free space began here.
  bool IsMarked(std::uint32_t position) {
    char mark = 0;
    return file_.cache().EngineRead(file_.block(), position, &mark, 1) &&
           (mark == kRecordMark || static_cast<std::uint8_t>(mark) == kFreeMark);
  }

  // A key page for which the reserve had no room. The keys that it still holds must not be taken for records.
  bool IsLostPage(std::uint32_t position, std::uint32_t room) {
    KeyPage page;
    if (position % kPageSize != 0 || room < kPageSize ||
        !file_.cache().EngineRead(file_.block(), position, page.at(0), kPageSize))
      return false;
    const bool is_unused = *page.at(0) == kFreeMark && LoadLittle<std::uint32_t>(page.at(1)) == kPageSize;
    return is_unused || page.IsSound();
  }

  IndexedFile& file_;
  HeaderPage& header_;
  std::vector<std::string>& faults_;
  const std::uint32_t start_, end_;
  std::vector<Place> places_;
  std::uint32_t free_ = 0;
  std::uint64_t waste_ = 0;
  // Behind a damaged header, nothing tells where the records begin. What is left of it may look like a damaged one,
  // whose "length" would lead past sound ones.
  bool is_in_step_ = !file_.header_is_guessed_;
  std::string data_;
};

std::optional<std::vector<std::uint32_t>> IndexedFile::ListRecords(std::vector<std::string>& faults) {
  std::lock_guard guard(lock());
  if (BeginRead() != LockResult::kLocked) return std::nullopt;
  std::vector<std::uint32_t> records = SpaceCheck(*this, faults).Run();
  return EndRead() ? std::optional(std::move(records)) : std::nullopt;
}

}  // namespace core
