// What collections of mail remember of earlier ones, for as long as the program runs. All of them share it.
#pragma once

#include <mutex>
#include <string>
#include <utility>

#include "duvariv/net/session/break_memory.h"

namespace duvariv {

class MailMemory : public BreakMemory {
 public:
  // Whether the user hasn't been shown this failure of the store yet. "" when it works again.
  bool NoteStoreFailure(const std::string& text) {
    std::lock_guard guard(mutex_);
    return std::exchange(store_failure_, text) != text;
  }

 private:
  std::mutex mutex_;
  std::string store_failure_;
};

}  // namespace duvariv
