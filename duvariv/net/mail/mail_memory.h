// What collections of mail remember of earlier ones, for as long as the program runs. All of them share it.
#pragma once

#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "duvariv/net/session/break_memory.h"

namespace duvariv {

class MailMemory : public BreakMemory {
 public:
  // Whether the user hasn't been shown these faults of the store yet. None when it works again.
  bool NoteStoreFaults(const std::vector<std::string>& lines) {
    std::lock_guard guard(mutex_);
    return std::exchange(store_faults_, lines) != lines;
  }
  // Whether the user hasn't been told of this message yet, which can't be stored.
  bool NoteUnstorable(const std::string& key) {
    std::lock_guard guard(mutex_);
    return unstorable_.insert(key).second;
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> store_faults_;
  std::set<std::string> unstorable_;
};

}  // namespace duvariv
