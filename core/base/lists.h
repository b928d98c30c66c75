// Lists of texts, and lists of objects that threads share.
#pragma once

#include <deque>
#include <list>
#include <mutex>
#include <string>
#include <vector>

namespace core {

using XStringArray = std::vector<std::string>;
using XStringList = std::deque<std::string>;

// Removes and returns the text at an end; "" from an empty list.
std::string PopHead(XStringList& list);
std::string PopTail(XStringList& list);
const std::string& TailOrEmpty(const XStringList& list);
void AddTailList(XStringList& list, const XStringList& more);

// Objects that enter the list themselves: at the end of their construction, and they leave it first thing in their
// destructor. The list doesn't own them. Whoever walks it holds its lock:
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
  void Prepend(T* node) {
    std::lock_guard guard(lock_);
    nodes_.push_front(node);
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
