// Letters and articles at which the connection broke off, for as long as the program runs. They are fetched last from
// then on, so that one which never arrives whole doesn't keep the others on the server. That the user went offline
// counts, too: perhaps because a text took for ever. A mailbox is noted here while its server refuses to tell ids.
#pragma once

#include <map>
#include <mutex>
#include <string>

namespace duvariv {

class BreakMemory {
 public:
  void NoteBreak(const std::string& id) {
    std::lock_guard guard(mutex_);
    ++breaks_[id];
  }
  void Forget(const std::string& id) {
    std::lock_guard guard(mutex_);
    breaks_.erase(id);
  }
  unsigned CountBreaks(const std::string& id) const {
    std::lock_guard guard(mutex_);
    const auto found = breaks_.find(id);
    return found == breaks_.end() ? 0 : found->second;
  }

 private:
  mutable std::mutex mutex_;
  std::map<std::string, unsigned> breaks_;
};

}  // namespace duvariv
