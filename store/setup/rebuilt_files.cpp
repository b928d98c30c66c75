#include "store/setup/rebuilt_files.h"

#include "core/file/path_names.h"
#include "core/records/journal.h"
#include "platform/base/file.h"
#include "platform/base/handle.h"
#include "platform/base/sync.h"

namespace store {
namespace {

constexpr char kReplaced[] = "replaced";  // within the folder of the complete files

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
      new_(place_ + std::string(name) + ".new"),
      made_(place_ + std::string(name) + ".made"),
      old_(place_ + std::string(name) + ".old") {}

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

bool RebuiltFiles::Complete() { return Move(new_, made_); }

bool RebuiltFiles::PutInPlace(const std::function<bool()>& attach) {
  if (!PathExists(made_, true)) return true;
  const OneProgram only;
  return !PathExists(made_, true) || (MoveFiles() && (!attach || attach()) && KeepOldFiles());
}

// A file that still lies here isn't in its place yet, so the one there is the old one.
bool RebuiltFiles::MoveFiles() {
  const std::string made = made_ + "/", replaced = made + kReplaced + "/";
  if (!CreateDirectoryPath(replaced)) return false;
  for (const FoundFile& file : FindFiles(made + "*")) {
    if (file.attributes & FILE_ATTRIBUTE_DIRECTORY) continue;
    // A journal that is left belongs to the old file, and must not undo anything in the new one.
    for (const std::string& name : {file.name, UndoJournal::PathFor(file.name)})
      if (PathExists(place_ + name) && !Move(place_ + name, UnusedFileName(replaced + name))) return false;
    if (!(file.size ? Move(made + file.name, place_ + file.name) : DeleteFile(made + file.name))) return false;
  }
  return true;
}

bool RebuiltFiles::KeepOldFiles() {
  const std::string replaced = made_ + "/" + kReplaced;
  if (!RemoveDirectory(replaced) && !Move(replaced, UnusedFileName(old_))) return false;
  return RemoveDirectory(made_);
}

}  // namespace store
