// What collections of mail remember of earlier ones, for as long as the program runs. All of them share it.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <utility>

namespace duvariv {

class MailMemory {
 public:
  // A message at which the connection broke off is collected last from then on, so that one which never arrives whole
  // doesn't keep the others on the server.
  void NoteBreak(const std::string& key) {
    std::lock_guard guard(mutex_);
    ++breaks_[key];
  }
  unsigned CountBreaks(const std::string& key) const {
    std::lock_guard guard(mutex_);
    const auto found = breaks_.find(key);
    return found == breaks_.end() ? 0 : found->second;
  }

  // Whether the user hasn't been shown this failure of the store yet. "" when it works again.
  bool NoteStoreFailure(const std::string& text) {
    std::lock_guard guard(mutex_);
    return std::exchange(store_failure_, text) != text;
  }

 private:
  mutable std::mutex mutex_;
  std::map<std::string, unsigned> breaks_;
  std::string store_failure_;
};

}  // namespace duvariv
