/*
 * Loads a settings file into the store and writes changes back by putting a new file in place of
 * the old one. Load first saves what is pending for the previous file, then replaces access_ and
 * file_. With kHoldOpen the file stays open between uses; with kOpenForEachUse file_ is closed but
 * kept, because Save needs its path. After a failed Load file_ is empty, and Save returns false
 * for any changes.
 */
#include "core/file/profile_file.h"

#include "core/file/file_errors.h"
#include "core/file/strings.h"
#include "platform/base/clock.h"
#include "platform/base/file_trust.h"

namespace core {
namespace {

constexpr int kAttempts = 200;
constexpr DWORD kPause = 10;  // milliseconds between them

// A program that closes the file between uses holds it only briefly, so wait for it.
bool OpenAlone(XFile& file, std::string_view path, ProfileFile::Access access, DWORD disposition,
               bool silent_when_missing = false) {
  DWORD error = 0;
  for (int attempt = 1;; ++attempt) {
    if (file.Open(path, GENERIC_WRITE, 0, disposition, FILE_FLAG_SEQUENTIAL_SCAN, &error)) return true;
    // Only a file in use is worth waiting for. The last attempt ends without a pause, so the wait
    // is 199 times 10 ms, about two seconds.
    if (error != ERROR_SHARING_VIOLATION || access == ProfileFile::Access::kHoldOpen || attempt == kAttempts) break;
    Sleep(kPause);
  }
  if (error == ERROR_SHARING_VIOLATION) return file.ReportError(text::kSettingsFileInUse);
  return (silent_when_missing && IsNotFoundError(error)) ? false : file.ReportSystemError(error);
}

}  // namespace

ProfileFile::ProfileFile(std::string_view path, Access access) {
  if (!Load(path, access)) {
    // The user has been told; the program goes on with defaults.
  }
}

ProfileFile::~ProfileFile() { Save(); }

bool ProfileFile::Load(std::string_view path, Access access, Missing missing) {
  // Must come before Clear and the reset of file_, or unsaved changes to the previous file would
  // be lost.
  Save();
  Clear();
  MarkSaved();
  file_.reset();
  access_ = access;

  auto file = std::make_unique<XFile>();
  bool must_exist = missing == Missing::kFail;
  if (!OpenAlone(*file, path, access, must_exist ? OPEN_EXISTING : OPEN_ALWAYS, must_exist)) return false;
  std::optional<std::string> text = file->ReadAll();
  if (!text) return false;
  Parse(*text);
  // Filling the store from the file is not a change that needs saving.
  MarkSaved();
  if (access == Access::kOpenForEachUse && !file->Close()) return false;
  file_ = std::move(file);
  return true;
}

bool ProfileFile::Save() {
  if (!IsDirty()) return true;
  if (!file_) return false;
  std::string path = GetFinalPathName(file_->GetFilePath()), new_path = path + ".new";
  if (access_ == Access::kOpenForEachUse && !OpenAlone(*file_, path, access_, OPEN_ALWAYS)) return false;

  auto fresh = std::make_unique<XFile>();
  // The old file stays untouched until the new one is written completely, so a failure halfway
  // leaves the previous settings.
  bool saved = fresh->Open(new_path, GENERIC_WRITE, 0, CREATE_ALWAYS) && fresh->WriteString(Format()) &&
               fresh->PutInPlaceOf(path);
  if (saved) {
    MarkSaved();
    // After the swap, fresh holds the old file, so the Abort below lets go of that one; after a
    // failure it drops the unfinished new file.
    file_.swap(fresh);
  }
  fresh->Abort();
  if (!saved) DeleteFile(new_path);
  if (access_ == Access::kOpenForEachUse) file_->Abort();
  return saved;
}

}  // namespace core
