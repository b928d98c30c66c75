/*
 * Keeps the registered players in a map and writes the whole map out at each change. Create and
 * Update check a request, then hand the entry to Store, which swaps it in, saves, and puts the old
 * one back if that fails. Plain passwords aren't kept: an entry has their hashes, and a returned
 * record has only what the caller gave. Load comes first, since it sets the path for Save.
 */
#include "games/service/player_file.h"

#include "games/protocol/field_codec.h"
#include "games/service/names.h"
#include "games/service/refusal.h"
#include "platform/base/whole_file.h"

namespace games::service {
namespace {

constexpr std::string_view kBanner = "Tessaril players 1\n";

// Everybody waits while the file is written, which each sign-up does.
constexpr std::size_t kMostPlayers = 10'000;

}  // namespace

bool PlayerFile::Load(std::string path) {
  path_ = std::move(path);
  const std::optional<std::string> bytes = ReadFileIfThere(path_);
  // No value means that the file can't be read; empty bytes are a service without players yet.
  if (!bytes || bytes->empty()) return bytes.has_value();
  if (!bytes->starts_with(kBanner)) return false;
  for (FieldReader read(std::string_view(*bytes).substr(kBanner.size())); !read.rest().empty();) {
    Entry entry;
    read(entry);
    if (!read.ok()) return false;
    // New ids go on from the highest: after 3 and 7 the next is 8.
    last_id_ = std::max(last_id_, entry.details.id);
    players_[entry.details.nickname.Text()] = entry;
  }
  return true;
}

bool PlayerFile::Save() const {
  std::string bytes(kBanner);
  FieldWriter write(bytes);
  for (const auto& [nickname, entry] : players_) write(entry);
  return ReplacePrivateFile(path_, bytes);
}

PlayerRecord PlayerFile::Create(const PlayerRecord& details) {
  Require(IsValidNickname(details.nickname), reason::kBadNickname);
  Require(!IdOf(details.nickname) && !core::EqualsNoCase(details.nickname, kServiceName), reason::kNicknameTaken);
  Require(!details.password.empty(), reason::kNoPassword);
  Require(players_.size() < kMostPlayers, reason::kFull);
  Entry entry;
  entry.details.id = ++last_id_;
  entry.details.nickname = core::ToUpper(details.nickname);
  // A client that has no id yet takes over the one that it finds here.
  entry.details.machid = details.machid > 0 ? details.machid : entry.details.id;
  entry.details.suspect = entry.details.blacklisted = 'N';
  return Store(entry, details);
}

PlayerRecord PlayerFile::Update(std::string_view nickname, const PlayerRecord& details) {
  // The id in the details, if there is one, picks the entry. Without the comparison a player could
  // change another's record by sending that one's id.
  const Entry* entry = Locate(details);
  Require(entry && entry->details.nickname == nickname, reason::kNotYours);
  return Store(*entry, details);
}

// Takes from the details what a player may set. An empty password stays as it was.
PlayerRecord PlayerFile::Store(Entry entry, const PlayerRecord& details) {
  // Fields that a player may not set; the entry's values overwrite those sent.
  const auto fixed = [](auto& r) { return std::tie(r.id, r.nickname, r.suspect, r.blacklisted, r.machid); };
  PlayerRecord changed = details;
  fixed(changed) = fixed(entry.details);
  entry.details = changed;
  // The plain passwords stay in changed for the answer and out of what is saved.
  entry.details.password = entry.details.parentalPassword = {};
  if (!details.password.empty()) entry.password = PasswordHash::Of(details.password);
  if (!details.parentalPassword.empty()) entry.parental_password = PasswordHash::Of(details.parentalPassword);

  const std::string nickname = changed.nickname.Text();
  auto before = players_.extract(nickname);
  players_[nickname] = entry;
  if (Save()) return changed;
  players_.erase(nickname);
  // For a new player before is empty, and inserting an empty node does nothing.
  players_.insert(std::move(before));
  throw Refusal{reason::kNotSaved};
}

// The pointer leads into the map and holds only until the next Store for that player. The search
// by id walks through the players, that by nickname ignores case.
const PlayerFile::Entry* PlayerFile::Locate(const PlayerRecord& key) const {
  if (key.id <= 0) {
    const auto found = players_.find(key.nickname.View());
    return found == players_.end() ? nullptr : &found->second;
  }
  for (const auto& [nickname, entry] : players_)
    if (entry.details.id == key.id) return &entry;
  return nullptr;
}

PlayerRecord PlayerFile::Find(const PlayerRecord& key) const {
  const Entry* entry = Locate(key);
  Require(entry, reason::kNoSuchPlayer);
  if (!entry->password.Matches(key.password))
    return {.id = entry->details.id, .nickname = entry->details.nickname, .cv = entry->details.cv};
  PlayerRecord details = entry->details;
  details.password = key.password;
  if (entry->parental_password.Matches(key.parentalPassword)) details.parentalPassword = key.parentalPassword;
  return details;
}

const PlayerRecord& PlayerFile::LogIn(std::string_view nickname, std::string_view password) const {
  const Entry* entry = Locate({.nickname = nickname});
  // One reason for both, so the answer doesn't tell an unknown nickname from a wrong password.
  Require(entry && entry->password.Matches(password), reason::kBadLogin);
  return entry->details;
}

int PlayerFile::IdOf(std::string_view nickname) const {
  const Entry* entry = Locate({.nickname = nickname});
  return entry ? entry->details.id : 0;
}

std::vector<std::string> PlayerFile::Nicknames() const {
  std::vector<std::string> nicknames;
  for (const auto& [nickname, entry] : players_) nicknames.push_back(nickname);
  return nicknames;
}

}  // namespace games::service
