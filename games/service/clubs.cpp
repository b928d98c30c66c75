/*
 * Keeps the clubs in a map by name and answers requests with copies of their records. The
 * service's own club is created first and treated apart: MembersOf and HasMember ask the player
 * file about it instead of its stored set, and Leave refuses it. Rights follow from comparing the
 * asker with the club's owner, so callers have to pass the asker's true nickname.
 */
#include "games/service/clubs.h"

#include "games/service/names.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

constexpr std::string_view kServiceClub = "TESSARIL PLAYERS";
constexpr char kOrdinary = 'N';
constexpr std::size_t kMostClubs = 1000;
constexpr int kMostOfOnePlayer = 10;

bool IsServiceClub(std::string_view name) { return core::EqualsNoCase(name, kServiceClub); }

}  // namespace

Clubs::Clubs(const PlayerFile& players) : players_(players) {
  Create(kServiceName, {.name = kServiceClub, .description = "The club of everybody who plays on this service."});
}

const Clubs::Club& Clubs::Get(const ClubRecord& key) const {
  // The map is ordered by name, so an id is found by walking through the clubs. A key with an id
  // ignores its name.
  for (const auto& [name, club] : clubs_)
    if (key.id ? key.id == club.details.id : IsSameName(key.name, name)) return club;
  throw Refusal{reason::kNoSuchClub};
}

ClubRecord Clubs::Create(std::string_view owner, const ClubRecord& details) {
  Require(IsValidName(details.name), reason::kBadName);
  Require(!clubs_.contains(details.name.View()), reason::kNameTaken);
  const auto is_owners = [&](const auto& entry) { return entry.second.details.owner == owner; };
  Require(std::ranges::count_if(clubs_, is_owners) < kMostOfOnePlayer, reason::kTooManyOfYours);
  Require(clubs_.size() < kMostClubs, reason::kFull);
  // Clubs are never erased, so the size plus one is always a new id: the service's club gets 1,
  // the next one 2.
  const ClubRecord record{int(clubs_.size()) + 1, details.name, kOrdinary, owner, details.description};
  // The owner is the first member. Of the password, only whether there was one is kept.
  clubs_[details.name.Text()] = {record, !details.password.empty(), {std::string(owner)}};
  return record;
}

ClubRecord Clubs::Update(std::string_view asker, const ClubRecord& details) {
  Club& club = Get(details);
  Require(club.details.owner == asker, reason::kNotYours);
  club.details.description = details.description;
  // Each update sets this anew, so one with an empty password opens a closed club.
  club.closed = !details.password.empty();
  return club.details;
}

ClubMemberRecord Clubs::Join(std::string_view asker, const ClubMemberRecord& member) {
  Club& club = Get({.name = member.club});
  // The owner may add any known player, even to a closed club. Others can add only themselves, and
  // only to an open one.
  if (club.details.owner != asker) {
    Require(core::EqualsNoCase(member.nickname, asker), reason::kNotYours);
    Require(!club.closed, reason::kClubNeedsPassword);
  }
  const int id = players_.IdOf(member.nickname);
  Require(id, reason::kNoSuchPlayer);
  // For somebody who is a member already, insert returns the existing entry, so joining twice
  // gives the same answer and no refusal.
  return {id, club.details.name, *club.members.insert(core::ToUpper(member.nickname)).first};
}

ClubMemberRecord Clubs::Leave(std::string_view asker, const ClubMemberRecord& member) {
  Club& club = Get({.name = member.club});
  Require(!IsServiceClub(member.club), reason::kNotOffered);
  Require(club.details.owner == asker || core::EqualsNoCase(member.nickname, asker), reason::kNotYours);
  // The set ignores case, and erase returns 0 for a nickname that isn't in it, which becomes the
  // refusal.
  Require(club.members.erase(member.nickname.Text()), reason::kNotFound);
  return member;
}

std::vector<ClubRecord> Clubs::List(std::string_view filter) const {
  const std::vector<std::string> fields = SplitAtCommas(filter);
  // "RED,member" works as well, while "RED" alone lists all clubs. For a known player the result
  // includes the service's club, since HasMember finds it through the player file.
  const bool by_member = fields.size() == 2 && core::EqualsNoCase(fields.back(), "Member");
  std::vector<ClubRecord> found;
  for (const auto& [name, club] : clubs_)
    if (!by_member || HasMember(name, fields.front())) found.push_back(club.details);
  return found;
}

std::vector<std::string> Clubs::MembersOf(std::string_view club) const {
  if (IsServiceClub(club)) return players_.Nicknames();
  const auto& members = Get({.name = club}).members;
  return {members.begin(), members.end()};
}

bool Clubs::HasMember(std::string_view club, std::string_view nickname) const {
  if (IsServiceClub(club)) return players_.IdOf(nickname) != 0;
  const auto found = clubs_.find(club);
  return found != clubs_.end() && found->second.members.contains(nickname);
}

}  // namespace games::service
