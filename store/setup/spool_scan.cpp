/*
 * Goes through a spool from front to back and gathers a key for each block of text that it
 * recognizes by its contents alone. ScanSpool does the work for mail and news alike, and a
 * BlockReader decides whether a record is a block of text. At each position it looks for such a
 * block, then for a page of keys, then for free space or a damaged record whose length can be
 * believed, and otherwise tries the next byte. While it is in step, meaning that something surely
 * begins at the current position, it believes lengths more readily.
 */
#include "store/setup/spool_scan.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <tuple>

#include "core/records/header_page.h"
#include "core/records/key_page.h"
#include "store/spool/mail_block.h"
#include "store/spool/news_block.h"

namespace store {

namespace {

// A file from the front to the end, with the next 65 KB always at hand.
class Window {
 public:
  explicit Window(XFile& file, std::uint32_t length) : file_(file), length_(length) {}

  bool MoveTo(std::uint32_t position) {
    // A record takes at most 4 + 65535 bytes, so kAhead always covers a whole one. On a move
    // forward, the next 1 MB is read once less than that is left in the buffer, unless the buffer
    // already reaches the end of the file.
    constexpr std::size_t kAhead = 65536 + 4, kStep = 1 << 20;
    at_ = position - start_;
    if (bytes_.size() >= at_ + kAhead || start_ + bytes_.size() >= length_) return true;
    start_ = position;
    at_ = 0;
    bytes_.resize(std::min<std::size_t>(kStep, length_ - position));
    file_.SetPosition(position);
    return file_.Read(bytes_.data(), static_cast<std::uint32_t>(bytes_.size()));
  }
  // The view points into the buffer and holds only until the next MoveTo.
  std::string_view rest() const { return std::string_view(bytes_).substr(std::min(at_, bytes_.size())); }

 private:
  XFile& file_;
  const std::uint32_t length_;
  std::string bytes_;
  std::size_t start_ = 0, at_ = 0;
};

// The mark, a length of two bytes with the low one first, and a check byte, which is the sum of
// the data modulo 256.
constexpr std::size_t kHead = 4;
constexpr char kRecordMark = '\xFF', kFreeMark = '\xFE';

// The record that begins here; "" when none does.
std::string_view RecordAt(std::string_view bytes) {
  // The bytes FF 02 00 83 41 42 hold the record "AB", since 0x41 + 0x42 = 0x83. A record without
  // data also gives "", so it counts as none.
  if (bytes.size() < kHead || bytes[0] != kRecordMark) return {};
  const std::size_t length = LoadLittle<std::uint16_t>(&bytes[1]);
  if (length > bytes.size() - kHead) return {};
  std::string_view data = bytes.substr(kHead, length);
  const unsigned sum = std::accumulate(data.begin(), data.end(), 0u,
                                       [](unsigned total, char c) { return total + static_cast<std::uint8_t>(c); });
  return static_cast<std::uint8_t>(sum) == static_cast<std::uint8_t>(bytes[3]) ? data : std::string_view();
}

bool IsKeyPage(std::string_view bytes) {
  KeyPage page;
  if (bytes.size() < kPageSize) return false;
  std::copy_n(bytes.begin(), kPageSize, page.at(0));
  return page.IsSound();
}

// How a block of text is told from any other record.
using BlockReader = std::optional<TextKey> (*)(std::string_view data, std::uint32_t record);

bool IsWhole(const SpoolBlock& block, std::size_t least, std::size_t length) {
  // The header and the packed text must fill the record exactly, as 40 + 500 bytes do in a record
  // of 540. Blocks count from 0, so the number stays below the count.
  return block.header_length() >= least && std::size_t{block.header_length()} + block.packed_length() == length &&
         block.number() < block.count();
}

std::optional<TextKey> ReadMailBlock(std::string_view data, std::uint32_t record) {
  std::string head(data.substr(0, MailBlock::kFixedLength));
  if (head.size() < MailBlock::kFixedLength) return std::nullopt;
  MailBlock block(head);
  ItemRecord item(head.data() + MailBlock::kItems, ItemRecord::kHeadLength);
  const TextKind kind = item.text_kind();
  // Any sound record gets here, not only text, so each field is tested before a key is made of it.
  // The message and the kind come from the item at kItems.
  if (!IsWhole(block, head.size(), data.size()) || item.message() == 0 ||
      (kind != TextKind::kWhole && kind != TextKind::kStoredCopy))
    return std::nullopt;
  return TextKey(item.message(), kind, block.number(), record);
}

std::optional<TextKey> ReadNewsBlock(std::string_view data, std::uint32_t record) {
  std::string head(data.substr(0, NewsBlock::kBodyLength));
  if (head.size() < NewsBlock::kBodyLength) return std::nullopt;
  NewsBlock block(head);
  if (!IsWhole(block, head.size(), data.size()) || block.message() == 0 || block.kind() > TextKind::kWhole)
    return std::nullopt;
  return TextKey(block.message(), block.kind(), block.number(), record);
}

// Where the records begin. A damaged header doesn't tell.
std::optional<std::uint32_t> FindFirstRecord(std::string_view bytes) {
  std::string header(bytes.substr(0, HeaderPage::kFixedLength));
  if (header.size() < HeaderPage::kFixedLength) return std::nullopt;
  const std::uint32_t end = HeaderPage(header.data(), header.size()).header_end();
  // The header gives its end as a position in the file, while `bytes` begins at kPosition. An end
  // before that would wrap round to a huge length, which the next line rejects.
  const std::size_t length = std::size_t{end} - HeaderPage::kPosition;
  if (length < HeaderPage::kFixedLength || length > bytes.size()) return std::nullopt;
  header = bytes.substr(0, length);
  return HeaderPage(header.data(), length).HasSoundCheckByte() ? std::optional(end) : std::nullopt;
}

// A record, or a page of keys, perhaps behind some bytes that were too few for anything. What follows free space for
// certain may also be unused.
bool IsKnown(std::string_view bytes, std::uint32_t position, bool may_be_unused) {
  if (may_be_unused && (bytes.starts_with('\0') || bytes.starts_with(kFreeMark))) return true;
  std::size_t gap = 0;
  while (gap < kHead && gap < bytes.size() && bytes[gap] == '\0') ++gap;
  bytes.remove_prefix(gap);
  // Pages of keys lie only at multiples of kPageSize, counted from the start of the file, so the
  // skipped zeros, four at most, are added to the position.
  return !RecordAt(bytes).empty() || ((position + gap) % kPageSize == 0 && IsKeyPage(bytes));
}

std::optional<FoundTexts> ScanSpool(const std::string& path, BlockReader read_block) {
  XFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN))
    return std::nullopt;
  // Has to come before the first read: what the disk can't read then counts as zeros and is noted,
  // so the scan goes on behind it.
  file.SetLostIsZero();
  std::optional<std::uint32_t> length = file.GetLength();
  if (!length) return std::nullopt;
  // Sorts the keys by message, kind and block. If a block is found twice, the one further back in
  // the file wins.
  std::map<std::tuple<std::uint32_t, TextKind, std::uint16_t>, TextKey> found;
  Window window(file, *length);
  std::uint32_t position = HeaderPage::kPosition;
  if (position >= *length) return FoundTexts();
  if (!window.MoveTo(position)) return std::nullopt;
  const std::optional<std::uint32_t> first = FindFirstRecord(window.rest());
  // With a damaged header the scan starts at the header itself and out of step, so that no text is
  // missed.
  position = first.value_or(position);
  // Whether something begins here for certain, since what came before it ends here.
  bool is_in_step = first.has_value();
  while (position < *length) {
    if (!window.MoveTo(position)) return std::nullopt;
    const std::string_view bytes = window.rest();
    // Copied, because a later MoveTo may refill the buffer that `bytes` and `data` point into.
    const char mark = bytes[0];
    const std::string_view data = RecordAt(bytes);
    std::uint32_t size = 0;
    if (std::optional<TextKey> key = read_block(data, position)) {
      found.insert_or_assign({key->message(), key->kind(), key->block()}, *key);
      size = static_cast<std::uint32_t>(kHead + data.size());
    } else if (position % kPageSize == 0 && IsKeyPage(bytes)) {
      size = kPageSize;
    } else if (bytes.size() > kHead) {
      // What is left of deleted texts lies in free space, which begins with its length. So does a damaged record. But a
      // part of a damaged text may look like either, and its "length" would lead past sound ones.
      if (mark == kFreeMark) size = LoadLittle<std::uint32_t>(&bytes[1]);
      if (mark == kRecordMark && is_in_step) size = kHead + LoadLittle<std::uint16_t>(&bytes[1]);
      // Subtracting from the length avoids an overflow that position + size could have. A size up
      // to kHead would cover no data.
      const bool is_inside = size > kHead && size < *length - position;
      if (is_inside && !window.MoveTo(position + size)) return std::nullopt;
      // The length is believed only if something known follows. Free space at 5000 with length 300
      // is skipped if 5300 begins a record; otherwise the scan goes on at 5001.
      if (!is_inside || !IsKnown(window.rest(), position + size, is_in_step && mark == kFreeMark)) size = 0;
    }
    // Zeros between two things don't lose the step, but any other byte that can't be explained
    // does.
    is_in_step = size > 0 || (is_in_step && mark == '\0');
    position += std::max(size, 1u);
  }
  FoundTexts texts{.has_unread = file.HasLost()};
  for (const auto& [place, key] : found) texts.keys.push_back(key);
  return texts;
}

}  // namespace

std::optional<FoundTexts> ScanMailSpool(const std::string& path) { return ScanSpool(path, ReadMailBlock); }
std::optional<FoundTexts> ScanNewsSpool(const std::string& path) { return ScanSpool(path, ReadNewsBlock); }

}  // namespace store
