/*
 * Maps handle numbers to shared objects and keeps a last error for each thread. AddHandle
 * registers an object, FindHandle lends out a shared pointer to it, and CloseHandle takes it out
 * of the table. Failures are recorded through Fail, so the last error has to be read on the thread
 * that made the call. A lock guards the table, but objects are used and closed outside it.
 */
#include "platform/base/handle.h"

#include <cerrno>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace {

thread_local DWORD t_last_error = ERROR_SUCCESS;

struct HandleTable {
  std::shared_mutex mutex;
  std::unordered_map<std::uintptr_t, std::shared_ptr<SystemObject>> objects;
  std::uintptr_t last = 0x100;
};

// Never destroyed: threads and static objects may close handles until the very end.
HandleTable& Table() {
  static auto* table = new HandleTable;
  return *table;
}

}  // namespace

DWORD GetLastError() { return t_last_error; }
void SetLastError(DWORD error) { t_last_error = error; }

HANDLE AddHandle(std::shared_ptr<SystemObject> object) {
  HandleTable& table = Table();
  std::unique_lock lock(table.mutex);
  // Numbers only go up, with 0x104 as the first, so a closed handle is not given out again for
  // another object.
  table.last += 4;
  table.objects.emplace(table.last, std::move(object));
  return reinterpret_cast<HANDLE>(table.last);
}

std::shared_ptr<SystemObject> FindHandle(HANDLE handle) {
  HandleTable& table = Table();
  std::shared_lock lock(table.mutex);
  auto found = table.objects.find(reinterpret_cast<std::uintptr_t>(handle));
  // The pointer is copied under the lock, so the object outlives a CloseHandle on another thread.
  return found == table.objects.end() ? nullptr : found->second;
}

bool CloseHandle(HANDLE handle) {
  std::shared_ptr<SystemObject> object;
  {
    HandleTable& table = Table();
    std::unique_lock lock(table.mutex);
    auto found = table.objects.find(reinterpret_cast<std::uintptr_t>(handle));
    if (found == table.objects.end()) return Fail(ERROR_INVALID_HANDLE);
    // Moved out so that Close and the destructor run after the lock is released.
    object = std::move(found->second);
    table.objects.erase(found);
  }
  // While somebody else still holds the object, the result is true although nothing has been
  // closed yet.
  return object.use_count() > 1 || object->Close();
}

DWORD ErrorOfErrno(int host_error) {
  switch (host_error) {
    case 0:
      return ERROR_SUCCESS;
    case ENOENT:
      return ERROR_FILE_NOT_FOUND;
    case ENOTDIR:
    case ELOOP:
      return ERROR_PATH_NOT_FOUND;
    case EMFILE:
    case ENFILE:
      return ERROR_TOO_MANY_OPEN_FILES;
    case EACCES:
    case EPERM:
    case EISDIR:
    case ETXTBSY:
    case EBUSY:
      return ERROR_ACCESS_DENIED;
    case EBADF:
      return ERROR_INVALID_HANDLE;
    case ENOMEM:
      return ERROR_NOT_ENOUGH_MEMORY;
    case EXDEV:
      return ERROR_NOT_SAME_DEVICE;
    case EROFS:
      return ERROR_WRITE_PROTECT;
    case EEXIST:
      return ERROR_ALREADY_EXISTS;
    case EINVAL:
      return ERROR_INVALID_PARAMETER;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      return ERROR_DISK_FULL;
    case ENAMETOOLONG:
      return ERROR_FILENAME_EXCED_RANGE;
    case ENOTEMPTY:
      return ERROR_DIR_NOT_EMPTY;
    case ENOSYS:
    case EOPNOTSUPP:
    case ENOLCK:
      return ERROR_INVALID_FUNCTION;
    default:
      return ERROR_GEN_FAILURE;
  }
}

bool FailWithErrno() { return Fail(ErrorOfErrno(errno)); }

bool Fail(DWORD error) {
  SetLastError(error);
  return false;
}
