/*
 * Stores a part's bytes and reads them back in segments. Up to 4096 bytes stay in a string; beyond
 * that all of them move to blocks of the shared PartStore, each full but the last. Reading goes
 * through Segment, which holds one block at a time, so a view ends with the next call that uses
 * it. The digest and the eight-bit check catch up from examined_. Once a read or write fails,
 * appending is refused and segments are empty.
 */
#include "message/body/part_data.h"

#include <algorithm>
#include <utility>

namespace message {
namespace {

constexpr std::size_t kFewBytes = 4096;  // They are kept without a block.

}  // namespace

PartData::PartData(bool keep_digest, bool check_eight_bit) : check_eight_bit_(check_eight_bit) {
  if (keep_digest) running_.emplace();
}

void PartData::Reset() {
  // The store must get its blocks back before their handles are destroyed; the destructor relies
  // on this too.
  for (const auto& block : blocks_) PartStore::Shared().Free(*block);
  blocks_.clear();
  bytes_.clear();
  shown_.reset();
  size_ = position_ = examined_ = 0;
  eight_bit_ = false;
  if (running_) running_.emplace();
  digest_.reset();
}

bool PartData::Append(std::string_view bytes) {
  if (ok_ && blocks_.empty()) {
    if (size_ + bytes.size() <= kFewBytes) {
      bytes_ += bytes;
      size_ += bytes.size();
      return true;
    }
    // The bytes are counted again as they go into blocks, at the same positions, so position_ and
    // examined_ remain right. After 4000 bytes, 96 more still fit in the string and 97 cause the
    // move.
    size_ = 0;
    const std::string begun = std::exchange(bytes_, {});
    if (!AppendToBlocks(begun)) return false;
  }
  return AppendToBlocks(bytes);
}

bool PartData::AppendToBlocks(std::string_view bytes) {
  while (ok_ && !bytes.empty()) {
    const std::size_t offset = size_ % kBlockSize;
    // A remainder of 0 means that there is no block yet or that the last one is full.
    if (offset == 0) blocks_.push_back(std::make_unique<PartStore::Block>());
    const std::string_view fits = bytes.substr(0, kBlockSize - offset);
    if (!PartStore::Shared().Write(*blocks_.back(), offset, fits)) return Fail();
    size_ += fits.size();
    bytes.remove_prefix(fits.size());
    if (size_ % kBlockSize == 0) Examine();
  }
  return ok_;
}

// Called when a block can't be read back from the temporary file.
bool PartData::Fail() {
  ok_ = false;
  return XFile().ReportSystemError(GetLastError());
}

std::string_view PartData::Segment(std::size_t position) {
  shown_.reset();
  if (!ok_ || position >= size_) return {};
  if (blocks_.empty()) return std::string_view(bytes_).substr(position);
  const std::size_t begin = position / kBlockSize * kBlockSize;
  shown_ = PartStore::Shared().Read(*blocks_[position / kBlockSize]);
  if (!shown_) {
    Fail();
    return {};
  }
  // The last block may be only partly filled, so the view must end at size_.
  return std::string_view(shown_.get(), std::min(kBlockSize, size_ - begin)).substr(position - begin);
}

void PartData::Examine() {
  if (!running_ && !check_eight_bit_) return;
  while (examined_ < size_) {
    const std::string_view segment = Segment(examined_);
    if (segment.empty()) return;
    examined_ += segment.size();
    if (running_) running_->Update(segment);
    if (check_eight_bit_ && !eight_bit_) {
      unsigned char all = 0;
      for (char byte : segment) all |= static_cast<unsigned char>(byte);
      // The OR of all bytes reaches 128 exactly if one of them has its high bit set.
      eight_bit_ = all >= 128;
    }
  }
}

bool PartData::HasEightBit() {
  Examine();
  return eight_bit_;
}

std::optional<Md5Digest::Bytes> PartData::GetDigest() {
  if (!running_) return {};
  Examine();
  if (!ok_) return {};
  // The digest is finished only once. If bytes are added afterwards, the sizes differ and nothing
  // is returned until Reset starts a new one.
  if (!digest_) {
    digest_ = running_->Final();
    digested_ = size_;
  }
  return digested_ == size_ ? digest_ : std::nullopt;
}

bool PartData::LoadFile(std::string_view path) {
  XFile file;
  if (!file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN)) return false;
  const std::optional<std::uint32_t> length = file.GetLength();
  if (!length) return false;
  std::string bytes;
  for (std::size_t left = *length; left > 0; left -= bytes.size()) {
    bytes.resize(std::min(left, kBlockSize));
    // Append refuses bytes once ok_ is false, so a failed read leaves the loop through the next
    // line.
    if (!file.Read(bytes.data(), std::uint32_t(bytes.size()))) ok_ = false;  // incomplete from now on
    if (!Append(bytes)) return false;
  }
  return file.Close();
}

bool PartData::AppendRecords(ChunkReader& reader, std::size_t count) {
  for (std::string_view line; count > 0; --count)
    if (reader.Next(line) != ChunkReader::kLine || !Append(line)) return false;
  return true;
}

bool PartData::CopyFrom(PartData& source) {
  source.Seek(0);
  for (std::string_view segment; !(segment = source.NextSegment()).empty();)
    if (!Append(segment)) return false;
  // An empty segment means the end or a failure; this tells them apart.
  return source.ok();
}

std::string_view PartData::NextSegment() {
  const std::string_view segment = Segment(position_);
  position_ += segment.size();
  return segment;
}

std::size_t PartData::Read(char* buffer, std::size_t count) {
  std::size_t done = 0;
  while (done < count) {
    const std::size_t copied = Segment(position_).copy(buffer + done, count - done);
    if (copied == 0) break;
    done += copied;
    position_ += copied;
  }
  return done;
}

std::optional<std::string> PartData::ReadLine() {
  std::string line;
  for (;;) {
    const std::string_view segment = Segment(position_);
    if (segment.empty()) return ok_ && !line.empty() ? std::optional(line) : std::nullopt;
    for (std::size_t end = 0; (end = segment.find('\n', end)) != segment.npos; ++end) {
      // A CR LF may be split between segments. If the first ends with "ab" and CR and the second
      // starts with LF, the CR is already the last byte of line, and pop_back removes it there.
      const char before = end > 0 ? segment[end - 1] : line.empty() ? '\0' : line.back();
      if (before != '\r') continue;
      line += segment.substr(0, end);
      line.pop_back();
      position_ += end + 1;
      return line;
    }
    line += segment;
    position_ += segment.size();
  }
}

bool PartData::Save(XFile& file) {
  Seek(0);
  for (std::string_view segment; !(segment = NextSegment()).empty();)
    if (!file.WriteString(segment)) return false;
  return ok_;
}

bool PartData::SaveWithCRLF(XFile& file) {
  std::string text;
  bool after_cr = false;
  Seek(0);
  for (std::string_view segment; !(segment = NextSegment()).empty();) {
    text.clear();
    for (char byte : segment) {
      // A CR writes both bytes at once and an LF right behind it is dropped, even in the next
      // segment: CR LF gives one line end, CR CR LF gives two.
      if (byte == '\r' || (byte == '\n' && !after_cr))
        text += "\r\n";
      else if (byte != '\n')
        text += byte;
      after_cr = byte == '\r';
    }
    if (!file.WriteString(text)) return false;
  }
  return ok_;
}

bool PartData::ToTextBlocks(TextBlocks& text) {
  Seek(0);
  for (std::string_view segment; !(segment = NextSegment()).empty();) text.Append(segment);
  return ok_;
}

}  // namespace message
