// Clubs and their members.
#pragma once

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"

namespace games {

// Keeps clubs and their members as plain values, each tied in the order of its record's fields for
// the inherited Assign and GetObject. Values are paired by position, so a reordered tie would
// connect the wrong ones.
struct CTSClub : ServerObjectOf<CTSClub, ClubRecord> {
  static constexpr unsigned kName = text::kObjectClub;
  static constexpr char kNormal = 'N';

  std::int32_t id = 0;
  std::string name;
  char kind = 0;
  std::string owner, description, password;

  static auto Members(auto& o) { return std::tie(o.id, o.name, o.kind, o.owner, o.description, o.password); }
};

struct CTSClubMember : ServerObjectOf<CTSClubMember, ClubMemberRecord> {
  static constexpr unsigned kName = text::kObjectClubMember;

  std::int32_t id = 0;
  std::string club, nickname;

  static auto Members(auto& o) { return std::tie(o.id, o.club, o.nickname); }
};

}  // namespace games
