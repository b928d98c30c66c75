// The registered players. Their file, which only its owner can read, is replaced whole at each change:
//
//   "Tessaril players 1" and a line feed
//   for each player: a player record without its passwords, then the hashes of the password and the parental password
//
// The fields are those of games/protocol/field_codec.h. Nicknames are kept in capitals.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/base/text.h"
#include "games/protocol/object_records.h"
#include "games/service/password_hash.h"

namespace games::service {

class PlayerFile {
 public:
  // A missing file has no players. False for one that is unreadable or damaged.
  [[nodiscard]] bool Load(std::string path);

  // These throw Refusal, and then nothing has changed. A record that they return holds the passwords as given.
  PlayerRecord Create(const PlayerRecord& details);
  PlayerRecord Update(std::string_view nickname, const PlayerRecord& details);
  // If the key doesn't have the right password, the record has only id, nickname and resume.
  PlayerRecord Find(const PlayerRecord& key) const;
  const PlayerRecord& LogIn(std::string_view nickname, std::string_view password) const;

  // 0 for no player.
  int IdOf(std::string_view nickname) const;
  std::vector<std::string> Nicknames() const;

 private:
  struct Entry {
    PlayerRecord details;
    PasswordHash password, parental_password;
    static auto Fields(auto& r) { return std::tie(r.details, r.password, r.parental_password); }
  };

  const Entry* Locate(const PlayerRecord& key) const;
  PlayerRecord Store(Entry entry, const PlayerRecord& details);
  [[nodiscard]] bool Save() const;

  std::string path_;
  std::map<std::string, Entry, core::LessNoCase> players_;
  int last_id_ = 0;
};

}  // namespace games::service
