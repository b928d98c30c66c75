/*
 * Reads and writes bundles: a banner, a header of 24 bytes, a packed table of entries and the
 * packed texts. Load checks the banner, the header and the table and keeps the entries; the file
 * stays open, since ReadText expands the joined texts only when the first one is wanted and then
 * cuts each out of memory. WriteBundle goes the other way, through Pack, which stores bytes
 * without shortening them.
 */
#include "core/kit/bundle_file.h"

#include <charconv>

#include "core/base/format.h"
#include "core/base/little_endian.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "core/kit/expand_bundle.h"
#include "core/kit/strings.h"

namespace core {
namespace {

constexpr std::uint16_t kKind = 2, kVersion = 2;
// WriteBundle refuses what exceeds these, and the reader takes them as limits for expanding.
constexpr std::size_t kLongestTable = 0xFFFF, kLongestTexts = 64 << 20;

// A view of bytes held elsewhere: assigning to a field changes them, so the string must outlive
// it.
class BundleHeader : public RecordView {
 public:
  static constexpr std::uint32_t kSize = 24;
  using RecordView::RecordView;
  auto table() { return At<std::uint32_t>(0); }
  auto table_packed() { return At<std::uint32_t>(4); }
  auto table_length() { return At<std::uint32_t>(8); }
  auto texts() { return At<std::uint32_t>(12); }
  auto texts_packed() { return At<std::uint32_t>(16); }
};

// "identity",time,offset,length,file name
std::optional<BundleEntry> ParseEntry(std::string_view line) {
  std::size_t quote = line.find("\",", 1);
  if (!line.starts_with('"') || quote == line.npos) return std::nullopt;
  std::string rest(line.substr(quote + 2));
  // The tokens are cut off rest in this order, so a comma in the file name stays in it.
  std::string time = CutToken(rest, ','), offset = CutToken(rest, ','), length = CutToken(rest, ',');
  std::uint32_t seconds = 0;
  auto [end, error] = std::from_chars(time.data(), time.data() + time.size(), seconds, 16);
  std::optional<std::uint32_t> offset_value = ParseWholeNumber(offset), length_value = ParseWholeNumber(length);
  // The time must be hexadecimal to its last character: ABC gives 2748, ABCG is refused.
  if (error != std::errc() || end != time.data() + time.size() || !offset_value || !length_value) return std::nullopt;
  return BundleEntry{std::string(line.substr(1, quote - 1)), TimeValue(seconds), *offset_value, *length_value, rest};
}

std::optional<std::vector<BundleEntry>> ParseTable(std::string_view table) {
  std::vector<BundleEntry> entries;
  while (!table.empty()) {
    std::size_t end = table.find("\r\n");
    std::optional<BundleEntry> entry = ParseEntry(table.substr(0, end));
    // A last line without CR LF counts as damage; an empty table gives an empty list.
    if (end == table.npos || !entry) return std::nullopt;
    entries.push_back(std::move(*entry));
    table.remove_prefix(end + 2);
  }
  return entries;
}

std::optional<std::string> ExpandFileRange(XFile& file, std::uint32_t position, std::uint32_t packed_length,
                                           std::size_t limit) {
  std::uint32_t length = file.GetLength().value_or(0);
  // Subtracting avoids a sum that wraps: with a length of 1000, position 200 and packed length
  // 0xFFFFFFFF would add up to 199.
  if (position > length || packed_length > length - position) return std::nullopt;
  std::string packed(packed_length, '\0'), text;
  file.SetPosition(position);
  if (!file.Read(packed.data(), packed_length) || ExpandBundle(packed, limit, text) != ExpandResult::kDone)
    return std::nullopt;
  return text;
}

// In the mode for plain bytes.
std::string Pack(std::string_view text) {
  // The text must not be empty. 300 bytes give 300 - 129 = 171, stored as 80 AB; 20000 give 19871,
  // less 0x4000 is 3487, stored as C0 0D 9F.
  std::string packed;
  auto length = std::uint32_t(text.size());
  if (length <= 0x80) {
    packed = char(length - 1);
  } else {
    length -= 0x81;
    int more = length < 0x4000 ? 1 : length < 0x200000 ? 2 : 3;
    length -= more == 2 ? 0x4000 : more == 3 ? 0x204000 : 0;
    for (int i = more; i >= 0; --i) packed += char(length >> 8 * i);
    packed[0] = char(packed[0] | (more == 1 ? 0x80 : more == 2 ? 0xC0 : 0xE0));
  }
  std::uint16_t checksum = BundleChecksum(text);
  packed += char(checksum >> 8);
  packed += char(checksum);
  packed += '\xF7';
  return packed + std::string(text);
}

}  // namespace

bool BundleFile::Load(std::string_view name) {
  std::lock_guard guard(lock());
  // Dropped before anything can fail, so a failed Load leaves no entries of an earlier bundle.
  entries_.clear();
  text_.reset();
  std::string path = IsFullPath(name) ? std::string(name) : SplitPath(GetModuleFileName()).folder + std::string(name);
  if (!Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN)) return false;
  std::optional<FileBanner> banner = ReadBanner();
  if (!banner || banner->kind() != kKind) return ReportError(text::kInvalidBundle);
  if (banner->version() != kVersion) return ReportError(text::kIncompatibleBundle);

  std::string bytes(BundleHeader::kSize, '\0');
  // Tested after the version, so that a short file of another version is called incompatible, not
  // invalid.
  if (GetLength().value_or(0) < FileBanner::kSize + BundleHeader::kSize) return ReportError(text::kInvalidBundle);
  if (!Read(bytes.data(), BundleHeader::kSize)) return false;
  BundleHeader header(bytes);
  std::optional<std::string> table = ExpandFileRange(*this, header.table(), header.table_packed(), kLongestTable);
  if (!table || table->size() != header.table_length()) return ReportError(text::kInvalidBundle);
  std::optional<std::vector<BundleEntry>> entries = ParseTable(*table);
  if (!entries) return ReportError(text::kInvalidBundle);
  entries_ = std::move(*entries);
  texts_ = header.texts();
  texts_length_ = header.texts_packed();
  return true;
}

std::optional<std::string> BundleFile::ReadText(const BundleEntry& entry) {
  std::lock_guard guard(lock());
  if (!text_) text_ = ExpandFileRange(*this, texts_, texts_length_, kLongestTexts);
  if (text_ && entry.offset <= text_->size() && entry.length <= text_->size() - entry.offset)
    return text_->substr(entry.offset, entry.length);
  ReportError(text::kInvalidBundle);
  return std::nullopt;
}

bool WriteBundle(std::string_view path, std::string_view title, std::vector<BundleSource> sources) {
  std::string table, texts;
  for (auto& [entry, text] : sources) {
    // texts.size() is the offset because the text is appended only afterwards: behind a first text
    // of 5 bytes the second starts at 5.
    FormatInto(table, "\"%1\",%2!lX!,%3!lu!,%4!lu!,%5\r\n", entry.identity, entry.time.Seconds(), texts.size(),
               text.size(), entry.file_name);
    texts += text;
  }
  // Texts that aren't empty mean there is a source too, so Pack never gets an empty string.
  if (texts.empty() || table.size() > kLongestTable || texts.size() > kLongestTexts) return false;
  std::string packed_table = Pack(table), packed_texts = Pack(texts);
  std::string bytes(BundleHeader::kSize, '\0');
  BundleHeader header(bytes);
  header.table() = std::uint32_t(FileBanner::kSize + BundleHeader::kSize);
  header.table_packed() = std::uint32_t(packed_table.size());
  header.table_length() = std::uint32_t(table.size());
  header.texts() = std::uint32_t(header.table() + packed_table.size());
  header.texts_packed() = std::uint32_t(packed_texts.size());
  XFile file;
  // WriteBanner leaves the position at 128, where the header belongs. Close is part of the result
  // because a failed write may show only there.
  return file.Open(path, GENERIC_WRITE, 0, CREATE_ALWAYS) && file.WriteBanner(title, kKind, kVersion) &&
         file.WriteString(bytes + packed_table + packed_texts) && file.Close();
}

}  // namespace core
