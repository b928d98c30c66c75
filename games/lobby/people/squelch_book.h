// Whose pages are ignored, and what they are answered. Permanent entries lie in a file; the others last until the
// program ends or another player logs in.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "games/lobby/people/ini_store.h"

namespace games {

struct SquelchEntry {
  std::string sender;  // empty: everyone
  std::string answer;  // empty: none
  bool is_permanent = false;
  bool is_for_all_users = true;  // of this computer, or only for the owner
  bool operator==(const SquelchEntry&) const = default;
};

class SquelchBook {
 public:
  explicit SquelchBook(std::string path);
  [[nodiscard]] bool Save() const;

  void SetOwner(const std::string& nickname);
  const std::string& owner() const { return owner_; }

  std::vector<SquelchEntry> Entries() const;  // those for everyone first
  // The answer for a squelched sender, which may be empty; nothing for any other.
  std::optional<std::string> Find(const std::string& sender) const;
  void Put(const SquelchEntry& entry);  // It replaces the sender's entry, wherever that is.
  void Remove(const std::string& sender);
  void RemoveAll();  // what Entries lists; the other users' own entries stay

 private:
  const std::string path_;
  std::string owner_;
  CIniStore permanent_, temporary_;
};

}  // namespace games
