/*
 * Carries out file work through a shared block cache and shows failures to the user as they
 * happen. A typical call takes the object's lock, hands the cache its block and position, then
 * passes the outcome to CheckEngineResult, or to CheckResult for calls to the system. The lock
 * must be recursive because the methods call one another, and the alerts read the path under it.
 * Written bytes leave the cache by FlushEngine at the latest, which Close runs too; Commit then
 * sends them to the disk. FileObjects lists each object during its life, so that EngineRetryPrompt
 * can find a block's owner.
 */
#include "core/file/xfile.h"

#include <algorithm>
#include <vector>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/block_cache.h"
#include "core/file/file_errors.h"
#include "core/file/path_names.h"
#include "core/file/strings.h"
#include "platform/base/clock.h"
#include "platform/base/resources.h"

namespace core {
namespace {

constexpr DWORD kEngineErrorBits = 0x20008000;
constexpr int kAttempts = 100;
constexpr DWORD kPause = 10;  // milliseconds between them
constexpr std::size_t kLongestLine = 32000;

Alert FileAlert(const std::string& path, std::string text, unsigned help = 0) {
  Alert alert;
  alert.title = LoadString(text::kErrorInFile);
  alert.lines = {path, "", std::move(text)};
  alert.help = help;
  return alert;
}

Alert FileAlert(const std::string& path, DWORD error) {
  ErrorDescription description = ErrorText(error);
  return FileAlert(path, std::move(description.text), description.help);
}

// Calls again while another program holds the range.
template <class Call>
bool Patiently(Call call) {
  // Sleeps at most 99 times, about a second in all, since the hundredth failure returns at once.
  // Any other error ends the loop immediately, and GetLastError still holds it for the caller.
  for (int attempt = 1; !call(); ++attempt) {
    if (GetLastError() != ERROR_LOCK_VIOLATION || attempt == kAttempts) return false;
    Sleep(kPause);
  }
  return true;
}

}  // namespace

LockedList<XFile, SharedLock>& FileObjects() {
  static auto& objects = *new LockedList<XFile, SharedLock>;  // outlives every file
  return objects;
}

bool EngineRetryPrompt(EngineFileBlock& block, DWORD error) {
  constexpr DWORD kHandleDiskFull = 39;
  if ((error & kEngineErrorBits) == kEngineErrorBits)
    return false;  // Retrying doesn't help with the engine's own errors.

  std::string path;
  {
    std::shared_lock guard(FileObjects().lock());
    auto owner = std::ranges::find_if(FileObjects(), [&](XFile* file) { return file->block_.get() == &block; });
    if (owner != FileObjects().end()) path = (*owner)->path_;
    if (owner != FileObjects().end() && (*owner)->is_shared_) return false;
  }
  Alert alert = FileAlert(path, error);
  // A full disk is asked about even when no owner was found; any other error needs a path to show.
  if (IsErrorCode(error, ERROR_DISK_FULL) || IsErrorCode(error, kHandleDiskFull)) {
    alert.title = LoadString(text::kDiskIsFull);
    alert.lines.back() = FormatRes(text::kMakeSpaceAvailable, SplitPath(path).folder);
  } else if (path.empty()) {
    return false;
  }
  alert.buttons = Alert::Buttons::kRetryCancel;
  return GetPrompts().ShowBlocking(alert) == kRetry;
}

XFile::XFile() : XFile(SharedBlockCache()) {}

XFile::XFile(BlockCache& cache) : cache_(cache), block_(std::make_unique<EngineFileBlock>()) {
  cache_.SetRetryPrompt(EngineRetryPrompt);
  FileObjects().Append(this);
}

XFile::~XFile() {
  if (!Close()) {
    // The user has been told.
  }
  // Close has to come first: its flush may call EngineRetryPrompt, which looks for this file in
  // the list.
  FileObjects().Unlink(this);
}

std::string XFile::GetFilePath() const {
  std::lock_guard guard(lock_);
  return path_;
}

bool XFile::IsOpen() const {
  std::lock_guard guard(lock_);
  return open_;
}

bool XFile::Open(std::string_view name, DWORD access, DWORD share, DWORD disposition, DWORD flags, DWORD* error) {
  std::lock_guard guard(lock_);
  if (!Close()) return false;
  // Set after Close, whose alerts name the old file, and before the attempt, so that a failed one
  // is reported with the new path.
  path_ = GetFullPathName(name);
  HANDLE handle = INVALID_HANDLE_VALUE;
  auto create = [&] {
    handle = CreateFile(path_, access | GENERIC_READ, share, disposition, flags);
    return handle != INVALID_HANDLE_VALUE;
  };
  bool creates = disposition == CREATE_NEW || disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
  bool opened = Patiently(create);
  // GetLastError still tells of the first attempt here. Only a missing folder leads to a second
  // one, and with OPEN_EXISTING nothing is created.
  if (!opened && creates && GetLastError() == ERROR_PATH_NOT_FOUND)
    opened = CreateDirectoryPath(SplitPath(path_).folder) && create();
  if (!opened) {
    if (!error) return ReportSystemError(GetLastError());
    *error = GetLastError();
    return false;
  }
  cache_.EngineBindFile(*block_, handle, flags);
  open_ = true;
  is_shared_ = share & FILE_SHARE_WRITE;
  position_ = 0;
  at_end_ = false;
  return true;
}

void XFile::SetLostIsZero() {
  std::lock_guard guard(lock_);
  cache_.SetLostIsZero(*block_);
}

bool XFile::HasLost() const {
  std::lock_guard guard(lock_);
  return block_->has_lost();
}

bool XFile::Close() {
  std::lock_guard guard(lock_);
  if (!open_) return true;
  bool flushed = FlushEngine();
  HANDLE handle = block_->handle();
  cache_.EngineCloseFile(*block_, !flushed);
  open_ = false;
  // CloseHandle stands on the left so that the handle is closed even after a failed flush.
  return CheckResult(CloseHandle(handle)) && flushed;
}

void XFile::Abort() {
  std::lock_guard guard(lock_);
  if (!open_) return;
  HANDLE handle = block_->handle();
  cache_.EngineCloseFile(*block_, true);
  open_ = false;
  CloseHandle(handle);
}

bool XFile::Remove() {
  std::lock_guard guard(lock_);
  Abort();
  return CheckResult(DeleteFile(path_));
}

bool XFile::FlushEngine() {
  std::lock_guard guard(lock_);
  return CheckEngineResult(cache_.EngineFlushFile(*block_));
}

bool XFile::Commit() {
  std::lock_guard guard(lock_);
  // Doesn't cover what is still in the cache, so FlushEngine has to run before.
  return CheckResult(FlushFileBuffers(block_->handle()));
}

bool XFile::PutInPlaceOf(std::string_view path) {
  std::lock_guard guard(lock_);
  // The contents must be on the disk before the name changes, or a crash could leave the path with
  // an incomplete file. path_ follows the rename because Remove and the alerts use it.
  if (!FlushEngine() || !Commit() || !CheckResult(RenameOver(path_, path))) return false;
  path_ = GetFullPathName(path);
  return true;
}

void XFile::SetPosition(std::uint32_t position) {
  std::lock_guard guard(lock_);
  // Any position but kEnd also lets ReadLine go on after it has met the end.
  at_end_ = position == kEnd;
  position_ = at_end_ ? GetLength().value_or(0) : position;
}

std::uint32_t XFile::GetPosition() const {
  std::lock_guard guard(lock_);
  return position_;
}

std::optional<std::uint32_t> XFile::GetLength() {
  std::lock_guard guard(lock_);
  std::optional<std::uint32_t> length = cache_.EngineFileLength(*block_);
  CheckEngineResult(length.has_value());
  return length;
}

bool XFile::SetLength(std::uint32_t length) {
  std::lock_guard guard(lock_);
  return CheckEngineResult(cache_.EngineSetLength(*block_, length));
}

bool XFile::Read(void* buffer, std::uint32_t count) {
  std::lock_guard guard(lock_);
  if (!CheckEngineResult(cache_.EngineRead(*block_, position_, buffer, count))) return false;
  position_ += count;
  return true;
}

std::optional<std::string> XFile::ReadAll() {
  std::lock_guard guard(lock_);
  std::optional<std::uint32_t> length = GetLength();
  if (!length) return std::nullopt;
  std::string bytes(*length, '\0');
  SetPosition(0);
  if (!Read(bytes.data(), *length)) return std::nullopt;
  return bytes;
}

bool XFile::Write(const void* buffer, std::uint32_t count) {
  std::lock_guard guard(lock_);
  if (count == 0) return true;
  if (!CheckEngineResult(cache_.EngineWrite(*block_, position_, buffer, count))) return false;
  position_ += count;
  return true;
}

bool XFile::WriteString(std::string_view text) { return Write(text.data(), std::uint32_t(text.size())); }

// Collects a line from as many mapped pieces as it takes. With "ab\r\ncd" mapped at once, the
// first call cuts the piece to "ab\r", moves the position to 4 and gives "ab"; the second takes
// "cd" up to position 6, finds the end of the file there and still returns kLine.
XFile::LineResult XFile::ReadLine(std::string& line, bool stop_at_ctrl_z) {
  std::lock_guard guard(lock_);
  line.clear();
  if (at_end_) return LineResult::kEnd;
  std::optional<std::uint32_t> length = GetLength();
  if (!length) return LineResult::kFailed;
  bool taken = false;
  for (bool ended = false; !ended;) {
    if (position_ >= *length) {
      at_end_ = true;
      break;
    }
    std::span<const char> mapped = cache_.EngineMapAt(*block_, position_);
    if (!CheckEngineResult(!mapped.empty())) return LineResult::kFailed;
    std::string_view bytes(mapped.data(), mapped.size());
    bytes = bytes.substr(0, bytes.find('\n'));
    bytes = bytes.substr(0, bytes.find('\0'));
    // Searched only before the line's end, so a Ctrl-Z behind it waits for the next call.
    if (stop_at_ctrl_z && bytes.find('\x1A') != bytes.npos) {
      bytes = bytes.substr(0, bytes.find('\x1A'));
      at_end_ = true;
    }
    ended = bytes.size() < mapped.size();
    // An empty line counts when LF or NUL ended it, but not when Ctrl-Z did: "\n" gives a line, a
    // lone Ctrl-Z gives none.
    taken |= !bytes.empty() || (ended && !at_end_);
    position_ += std::uint32_t(bytes.size()) + ended;
    std::size_t old_size = line.size();
    line += bytes;
    if (line.find('\r', old_size) != line.npos) std::erase(line, '\r');
    // bytes points into the mapped block and can't be used after this. The length is tested later
    // so that its return leaves nothing mapped.
    cache_.EngineUnmap(*block_);
    if (line.size() > kLongestLine) {
      ReportError(text::kFileLineTooLong);
      return LineResult::kFailed;
    }
  }
  return taken ? LineResult::kLine : LineResult::kEnd;
}

bool XFile::CopyTo(XFile& other) {
  // Takes both locks without a deadlock when two threads copy in opposite directions.
  std::scoped_lock guard(lock_, other.lock_);
  std::uint32_t position = position_, other_position = other.position_;
  std::optional<std::uint32_t> length = GetLength();
  bool done = length.has_value();
  // 70000 bytes go in pieces of 32768, 32768 and 4464. After a failed GetLength the block is empty
  // and the loop doesn't run.
  std::vector<char> block(std::min(length.value_or(0), 32768u));
  position_ = other.position_ = 0;
  while (done && position_ < *length) {
    std::uint32_t count = std::min(*length - position_, std::uint32_t(block.size()));
    done = Read(block.data(), count) && other.Write(block.data(), count);
  }
  done = done && other.SetLength(*length);
  position_ = position;
  other.position_ = other_position;
  return done;
}

bool XFile::WriteBanner(std::string_view title, std::uint16_t kind, std::uint16_t version) {
  std::lock_guard guard(lock_);
  FileBanner banner(title, kind, version);
  SetPosition(0);
  return Write(banner.bytes().data(), FileBanner::kSize);
}

std::optional<FileBanner> XFile::ReadBanner() {
  std::lock_guard guard(lock_);
  FileBanner banner;
  // Tested first, because Read would show an alert for a file that is merely too short.
  if (GetLength().value_or(0) < FileBanner::kSize) return std::nullopt;
  SetPosition(0);
  if (!Read(banner.bytes().data(), FileBanner::kSize) || !banner.IsSound()) return std::nullopt;
  return banner;
}

bool XFile::ReportSystemError(DWORD error) const {
  GetPrompts().Show(FileAlert(GetFilePath(), error));
  return false;
}

bool XFile::ReportError(unsigned message) const { return ReportErrorText(LoadString(message)); }

bool XFile::ReportErrorText(const std::string& text) const {
  GetPrompts().Show(FileAlert(GetFilePath(), text));
  return false;
}

// Nothing may call the system between the failed call and this, or GetLastError could tell of
// something else.
bool XFile::CheckResult(bool done) const { return done || ReportSystemError(GetLastError()); }

bool XFile::CheckEngineResult(bool done) const { return done || ReportSystemError(block_->last_error()); }

}  // namespace core
