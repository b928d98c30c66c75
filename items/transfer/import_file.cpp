/*
 * Hands out the lines of a file from a buffer that is refilled in steps of 64 KB, and reads pieces
 * at any offset for callers that know where to look. NextLine fills the buffer through ReadAt,
 * which lowers `length_` if the file has become shorter, so both ways of reading agree on where it
 * ends. A file must have been opened before either is used.
 */
#include "items/transfer/import_file.h"

#include <algorithm>

namespace items {

bool ImportFile::Open(std::string_view path) {
  Close();
  if (!file_.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN)) return false;
  const std::int64_t length = GetFileSize(file_.handle());
  if (length < 0) return file_.ReportSystemError(GetLastError());
  length_ = static_cast<std::uint64_t>(length);
  return true;
}

void ImportFile::Close() {
  if (file_.IsOpen()) file_.Abort();
  buffer_.clear();
  length_ = position_ = 0;
  next_ = line_start_ = 0;
}

ImportFile::Result ImportFile::NextLine(std::string_view& line) {
  constexpr std::uint32_t kStep = 65536;
  std::size_t end = buffer_.find('\n', next_);
  while (end == buffer_.npos && position_ < length_) {
    // Drops the lines already returned, so the buffer grows only with the length of a single line.
    buffer_.erase(0, next_);
    next_ = 0;
    const std::size_t searched = buffer_.size();
    std::string more;
    if (!ReadAt(position_, kStep, more)) return kFailed;
    position_ += more.size();
    buffer_ += more;
    // Only the new bytes are searched; otherwise each step of a long line would scan it from its
    // start again.
    end = buffer_.find('\n', searched);
  }
  line_start_ = next_;
  if (next_ == buffer_.size()) return kEnd;
  line = std::string_view(buffer_).substr(next_, end == buffer_.npos ? end : end - next_);
  next_ = end == buffer_.npos ? buffer_.size() : end + 1;
  while (line.ends_with('\r')) line.remove_suffix(1);
  return kLine;
}

bool ImportFile::ReadAt(std::uint64_t position, std::uint32_t length, std::string& bytes) {
  bytes.resize(position < length_ ? std::min<std::uint64_t>(length, length_ - position) : 0);
  DWORD done = 0;
  if (!ReadFileAt(file_.handle(), static_cast<std::int64_t>(position), bytes.data(), static_cast<DWORD>(bytes.size()),
                  &done))
    return file_.ReportSystemError(GetLastError());
  if (done < bytes.size()) length_ = position + done;  // Another program has cut the file.
  bytes.resize(done);
  return true;
}

}  // namespace items
