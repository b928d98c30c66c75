#include "store/setup/rebuilt_files.h"

#include <algorithm>

#include "core/file/path_names.h"
#include "core/records/journal.h"
#include "platform/base/file.h"
#include "platform/base/handle.h"
#include "platform/base/sync.h"

namespace store {
namespace {

bool Move(const std::string& from, const std::string& to) { return RenameFile(from, to) == RenameResult::kDone; }

void RemoveFolder(const std::string& folder) {
  for (const std::string& name : FindFileNames(folder + "/*")) DeleteFile(folder + "/" + name);
  RemoveDirectory(folder);
}

// Two programs that start together must not both move the files.
class OneProgram {
 public:
  OneProgram() : mutex_(CreateMutex(false, "LarkmoorRebuiltFiles")) {
    if (mutex_) WaitForSingleObject(mutex_, INFINITE);
  }
  ~OneProgram() {
    if (!mutex_) return;
    ReleaseMutex(mutex_);
    CloseHandle(mutex_);
  }
  OneProgram(const OneProgram&) = delete;
  OneProgram& operator=(const OneProgram&) = delete;

 private:
  const HANDLE mutex_;
};

}  // namespace

RebuiltFiles::RebuiltFiles(std::string folder, std::string_view name)
    : place_(std::move(folder)),
      name_(name),
      new_(place_ + name_ + ".new"),
      made_(place_ + name_ + ".made"),
      replaced_(made_ + "/replaced"),
      old_(place_ + name_ + ".old") {}

bool RebuiltFiles::Begin() {
  RemoveFolder(new_);
  return CreateDirectoryPath(new_);
}

void RebuiltFiles::Discard() { RemoveFolder(new_); }

// An empty file stands for one that goes.
bool RebuiltFiles::Withdraw(const std::string& name) {
  if (PathExists(folder() + name) || !PathExists(place_ + name)) return true;
  const HANDLE file = CreateFile(folder() + name, GENERIC_WRITE, 0, CREATE_NEW);
  return file != INVALID_HANDLE_VALUE && CloseHandle(file);
}

bool RebuiltFiles::Complete() { return Move(new_, made_) || (GiveUp(), false); }

bool RebuiltFiles::PutInPlace(const std::function<bool()>& attach) {
  if (!PathExists(made_, true)) return true;
  const OneProgram only;
  if (!PathExists(made_, true)) return true;
  if (IsGivenUp()) return RemoveMadeFiles(), true;
  if (!MoveFiles()) return GiveUp(), false;
  return (!attach || attach()) && KeepOldFiles();
}

// A file that still lies here isn't in its place yet, so the one there is the old one. The base comes first: whoever
// uses any of the old files has it open, and none of them can be used without it.
bool RebuiltFiles::MoveFiles() {
  if (!CreateDirectoryPath(replaced_)) return false;
  std::vector<FoundFile> files = FindFiles(made_ + "/*");
  std::erase_if(files, [](const FoundFile& file) { return file.attributes & FILE_ATTRIBUTE_DIRECTORY; });
  std::ranges::stable_partition(files, [this](const FoundFile& file) { return file.name == name_; });
  return std::ranges::all_of(files, [this](const FoundFile& file) { return MoveOne(file); });
}

bool RebuiltFiles::MoveOne(const FoundFile& file) {
  // A journal that is left belongs to the old file, and must not undo anything in the new one. What can't be opened may
  // still be a link to a disk that is missing.
  for (const std::string& name : {file.name, UndoJournal::PathFor(file.name)}) {
    const RenameResult moved = RenameFile(place_ + name, UnusedFileName(replaced_ + "/" + name));
    if (moved != RenameResult::kDone && moved != RenameResult::kNotFound) return false;
  }
  const std::string made = made_ + "/" + file.name;
  return file.size ? Move(made, place_ + file.name) : DeleteFile(made);
}

// As long as the old base is in its place, everybody goes on with the old files. What they store from now on would be
// lost if the new ones took their places later.
void RebuiltFiles::GiveUp() {
  const std::string base = made_ + "/" + name_;
  const bool has_begun = !PathExists(base) || !FindFileNames(replaced_ + "/*").empty();
  // An empty base says it at once and for all files, also on a disk that has no room for another name.
  const HANDLE file = has_begun ? INVALID_HANDLE_VALUE : CreateFile(base, GENERIC_WRITE, 0, TRUNCATE_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return;
  FlushFileBuffers(file);
  CloseHandle(file);
  RemoveMadeFiles();
}

bool RebuiltFiles::IsGivenUp() const {
  const std::vector<FoundFile> base = FindFiles(made_ + "/" + name_);
  return !base.empty() && base.front().size == 0;
}

void RebuiltFiles::RemoveMadeFiles() {
  for (const std::string& name : FindFileNames(made_ + "/*"))
    if (name != name_) DeleteFile(made_ + "/" + name);
  RemoveDirectory(replaced_);
  RemoveFolder(made_);
}

bool RebuiltFiles::KeepOldFiles() {
  if (!RemoveDirectory(replaced_) && !Move(replaced_, UnusedFileName(old_))) return false;
  return RemoveDirectory(made_);
}

}  // namespace store
