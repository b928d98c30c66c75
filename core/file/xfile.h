// The one file class of the programs: a file with a position of its own, read and written through the shared block
// cache. Every failure is shown to the user at once, with the file's path.
//
//   XFile file;
//   if (!file.Open(path, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS)) return false;
//   if (!file.WriteString("text") || !file.Close()) return false;
//
// An object may be used from several threads; each call holds its lock.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "core/base/lists.h"
#include "core/base/locks.h"
#include "core/base/time_value.h"
#include "core/file/banner.h"
#include "platform/base/file.h"

namespace core {

class BlockCache;
class EngineFileBlock;

class XFile {
 public:
  static constexpr std::uint32_t kEnd = 0xFFFFFFFF;  // as a position

  XFile();  // in the block cache that all files share
  XFile(const XFile&) = delete;
  XFile& operator=(const XFile&) = delete;
  virtual ~XFile();

  virtual bool IsIndexed() const { return false; }
  std::recursive_mutex& lock() const { return lock_; }
  std::string GetFilePath() const;
  bool IsOpen() const;

  // Read access is always included. Dispositions that create the file also create missing folders. If `error` is given,
  // a failure is stored there instead of being shown.
  [[nodiscard]] bool Open(std::string_view name, DWORD access, DWORD share, DWORD disposition,
                          DWORD flags = FILE_ATTRIBUTE_NORMAL, DWORD* error = nullptr);
  // What the disk can't read counts as zeros until the file is closed. Only for salvaging a damaged file.
  void SetLostIsZero();
  bool HasLost() const;  // Whether there was anything like that, also after the file was closed.
  // False when anything could not be written; the file is closed all the same.
  [[nodiscard]] bool Close();
  void Abort();                 // closes and forgets what is not written yet
  [[nodiscard]] bool Remove();  // closes and deletes
  [[nodiscard]] bool FlushEngine();
  [[nodiscard]] bool Commit();  // what was flushed is on disk when it returns
  // Flushes this file to disk and renames it over `path`, which must be open in the caller or not open at all. After a
  // crash the path names either the old file or the new one.
  [[nodiscard]] bool PutInPlaceOf(std::string_view path);

  void SetPosition(std::uint32_t position);
  std::uint32_t GetPosition() const;
  [[nodiscard]] std::optional<std::uint32_t> GetLength();
  [[nodiscard]] bool SetLength(std::uint32_t length);

  // Each moves the position behind what it transferred.
  [[nodiscard]] bool Read(void* buffer, std::uint32_t count);  // all of it, or failure
  [[nodiscard]] std::optional<std::string> ReadAll();          // the whole file, wherever the position is
  [[nodiscard]] bool Write(const void* buffer, std::uint32_t count);
  [[nodiscard]] bool WriteString(std::string_view text);

  // Lines end with LF or NUL; every CR is dropped. The last one needs no end.
  enum class LineResult { kLine, kEnd, kFailed };
  [[nodiscard]] LineResult ReadLine(std::string& line, bool stop_at_ctrl_z = false);

  // Replaces the other file's contents.
  [[nodiscard]] bool CopyTo(XFile& other);

  enum class LockResult { kLocked, kBusy, kFailed };

  [[nodiscard]] bool WriteBanner(std::string_view title, std::uint16_t kind, std::uint16_t version);
  [[nodiscard]] std::optional<FileBanner> ReadBanner();  // Returns nothing if the file has no valid banner.

  // These show the error and return false, for the caller to pass on.
  bool ReportSystemError(DWORD error) const;
  bool ReportError(unsigned message) const;
  bool ReportErrorText(const std::string& text) const;

 protected:
  explicit XFile(BlockCache& cache);

  BlockCache& cache() const { return cache_; }
  EngineFileBlock& block() { return *block_; }
  const EngineFileBlock& block() const { return *block_; }
  bool CheckResult(bool done) const;        // reports the system's last error
  bool CheckEngineResult(bool done) const;  // reports the error in the file block

 private:
  friend bool EngineRetryPrompt(EngineFileBlock& block, DWORD error);

  BlockCache& cache_;
  mutable std::recursive_mutex lock_;
  std::unique_ptr<EngineFileBlock> block_;
  bool open_ = false;
  bool is_shared_ = false;  // other programs may write it, too
  std::string path_;
  bool at_end_ = false;
  std::uint32_t position_ = 0;
};

// All file objects, open or not.
LockedList<XFile, SharedLock>& FileObjects();

// Asks whether to repeat a disk call that failed; the cache calls it in the midst of its work. For a shared file it
// doesn't ask, because other programs wait for its locks meanwhile: the work fails, and is reported afterwards.
bool EngineRetryPrompt(EngineFileBlock& block, DWORD error);

}  // namespace core
