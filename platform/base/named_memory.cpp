/*
 * Gives programs of one session shared memory by name, as files in the session folder that are
 * mapped into each of them. Every holder keeps a read lock on the file's first byte, and a file
 * without such a lock counts as left over. Within a program, Held leads later requests to the
 * mapping that is already there. Finding, preparing and removing all happen under the session's
 * gate. Memory without a name is private and needs neither file nor gate.
 */
#include "platform/base/named_memory.h"

#include <sys/mman.h>
#include <sys/stat.h>

#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <map>

#include "platform/base/file_lock.h"
#include "platform/base/handle.h"
#include "platform/base/session_folder.h"

namespace {

// What this program holds, so that a name is mapped once; guarded by the session's gate.
std::map<std::string, std::weak_ptr<NamedMemory>>& Held() {
  static auto* held = new std::map<std::string, std::weak_ptr<NamedMemory>>;
  return *held;
}

// Escapes other characters by their hexadecimal code, so "a/b" ends in "a%2fb". The percent sign
// is escaped too, which keeps different names apart.
std::string EntryOf(std::string_view kind, std::string_view name) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string entry = std::string(kind) + ".";
  for (unsigned char letter : name) {
    if (std::isalnum(letter) || letter == '-' || letter == '_')
      entry += char(letter);
    else
      entry += {'%', kDigits[letter >> 4], kDigits[letter & 15]};
  }
  return entry;
}

}  // namespace

std::shared_ptr<NamedMemory> NamedMemory::Create(std::string_view kind, std::string_view name, std::size_t size,
                                                 const std::function<void(void*)>& prepare, bool* existed) {
  *existed = false;
  if (size == 0) return Fail(ERROR_INVALID_PARAMETER), nullptr;
  if (!name.empty()) return Find(kind, name, size, &prepare, existed);
  std::shared_ptr<NamedMemory> memory(new NamedMemory);
  if (!memory->Map(size)) return nullptr;
  prepare(memory->data_);
  return memory;
}

std::shared_ptr<NamedMemory> NamedMemory::Open(std::string_view kind, std::string_view name) {
  bool existed = false;
  if (name.empty()) return Fail(ERROR_FILE_NOT_FOUND), nullptr;
  // Without a prepare function, Find creates nothing.
  return Find(kind, name, 0, nullptr, &existed);
}

std::shared_ptr<NamedMemory> NamedMemory::Find(std::string_view kind, std::string_view name, std::size_t size,
                                               const std::function<void(void*)>* prepare, bool* existed) {
  SessionFolder& session = SessionFolder::Get();
  if (!session.joined()) return Fail(ERROR_ACCESS_DENIED), nullptr;
  // Declared first, so that it is let go after the gate.
  std::shared_ptr<NamedMemory> memory;
  SessionFolder::Gate gate(session);
  std::string entry = EntryOf(kind, name);
  // Yields null if the last holder has just let go and its destructor is still waiting for the
  // gate.
  if (auto held = Held().find(entry); held != Held().end()) memory = held->second.lock();
  if (memory) {
    *existed = true;
    // The memory keeps the size it has; the requested size and the prepare function are not used.
    return memory;
  }
  memory.reset(new NamedMemory);
  memory->fd_ = openat(session.folder(), entry.c_str(), O_RDWR | O_CLOEXEC | (prepare ? O_CREAT : 0), 0600);
  if (memory->fd_ < 0) return FailWithErrno(), nullptr;
  struct stat info {};
  if (fstat(memory->fd_, &info) != 0) return FailWithErrno(), nullptr;
  *existed = IsObstructed(memory->fd_, F_WRLCK, 0, 1);
  if (*existed) {
    // The first creator's size counts, whatever this caller asked for.
    size = std::size_t(info.st_size);
  } else {
    if (!prepare) return Fail(ERROR_FILE_NOT_FOUND), nullptr;
    // Cutting to 0 first drops leftover content, so the new memory starts as zeros. Reserving the
    // space now turns a full disk into an error here and not into a crash on a later write.
    // posix_fallocate returns its error and doesn't set errno.
    int error = ftruncate(memory->fd_, 0) != 0 ? errno : posix_fallocate(memory->fd_, 0, off_t(size));
    if (error != 0) return Fail(ErrorOfErrno(error)), nullptr;
  }
  // Read locks can be held by many at once, and each stands for one user of the file.
  if (!SetLock(memory->fd_, F_RDLCK, 0, 1)) return FailWithErrno(), nullptr;
  if (!memory->Map(size)) return nullptr;
  // Set only after mapping has worked; until then the destructor just closes the descriptor.
  memory->entry_ = entry;
  // Done before the gate opens, so nobody else can find the memory half prepared.
  if (!*existed) (*prepare)(memory->data_);
  Held()[entry] = memory;
  return memory;
}

bool NamedMemory::Map(std::size_t size) {
  // A page of its own would be slow to get and to give back for something as small as an event.
  void* data = fd_ < 0 ? std::calloc(1, size) : mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, fd_, 0);
  // calloc reports failure with null, mmap with MAP_FAILED.
  if (!data || data == MAP_FAILED) return FailWithErrno();
  data_ = data;
  size_ = size;
  return true;
}

NamedMemory::~NamedMemory() {
  if (fd_ < 0) {
    std::free(data_);
    return;
  }
  if (data_) munmap(data_, size_);
  if (!entry_.empty()) {
    SessionFolder& session = SessionFolder::Get();
    SessionFolder::Gate gate(session);
    // Another thread may have opened the name anew meanwhile; that one's lock keeps the file.
    auto held = Held().find(entry_);
    if (held != Held().end() && held->second.expired()) Held().erase(held);
    SetLock(fd_, F_UNLCK, 0, 1);
    // Our own lock is gone by now, so one that is still found belongs to another user. The gate
    // keeps newcomers from opening the file between this check and its removal.
    if (!IsObstructed(fd_, F_WRLCK, 0, 1)) unlinkat(session.folder(), entry_.c_str(), 0);
  }
  close(fd_);
}
