// Named shared memory, on which all named objects are built. It disappears with its last holder, even after a crash:
// each holder keeps a shared lock on the backing file, and a file without locks is treated as absent.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

class NamedMemory {
 public:
  // `kind` keeps the names of events, mutexes and so on apart. New memory is zeroed, and `prepare` runs on it before
  // anyone else sees it. Null, with the last error set, on failure. Without a name it is this program's alone.
  static std::shared_ptr<NamedMemory> Create(std::string_view kind, std::string_view name, std::size_t size,
                                             const std::function<void(void*)>& prepare, bool* existed);
  static std::shared_ptr<NamedMemory> Open(std::string_view kind, std::string_view name);
  ~NamedMemory();

  void* data() const { return data_; }
  std::size_t size() const { return size_; }
  bool shared() const { return !entry_.empty(); }

 private:
  NamedMemory() = default;
  static std::shared_ptr<NamedMemory> Find(std::string_view kind, std::string_view name, std::size_t size,
                                           const std::function<void(void*)>* prepare, bool* existed);
  bool Map(std::size_t size);

  std::string entry_;  // the file's name in the session's folder
  int fd_ = -1;
  void* data_ = nullptr;
  std::size_t size_ = 0;
};
