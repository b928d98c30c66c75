// Lists of objects that threads share.
#pragma once

#include <deque>
#include <list>
#include <mutex>
#include <string>
#include <vector>

namespace core {

// A list of objects that add themselves at the end of their constructor and remove themselves at the start of their
// destructor. The list doesn't own them. Hold its lock while iterating:
//
//   std::lock_guard guard(list.lock());
//   for (Worker* worker : list) ...
template <class T, class Lock = std::recursive_mutex>
class LockedList {
 public:
  LockedList() = default;
  LockedList(const LockedList&) = delete;

  Lock& lock() { return lock_; }
  auto begin() const { return nodes_.begin(); }
  auto end() const { return nodes_.end(); }
  bool empty() const { return nodes_.empty(); }
  std::size_t size() const { return nodes_.size(); }

  void Append(T* node) {
    std::lock_guard guard(lock_);
    nodes_.push_back(node);
  }
  void Unlink(T* node) {  // nothing when it isn't in the list
    std::lock_guard guard(lock_);
    nodes_.remove(node);
  }

 private:
  Lock lock_;
  std::list<T*> nodes_;
};

}  // namespace core
