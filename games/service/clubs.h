// The clubs. Every player is a member of the service's own club; those that players found last until the service ends.
//
// Requests throw Refusal. A club's password is never returned, and makes it one that only its owner adds members to.
#pragma once

#include <map>
#include <set>
#include <utility>
#include <vector>

#include "games/service/names.h"
#include "games/service/player_file.h"

namespace games::service {

class Clubs {
 public:
  explicit Clubs(const PlayerFile& players);

  ClubRecord Create(std::string_view owner, const ClubRecord& details);
  ClubRecord Find(const ClubRecord& key) const { return Get(key).details; }
  ClubRecord Update(std::string_view asker, const ClubRecord& details);
  ClubMemberRecord Join(std::string_view asker, const ClubMemberRecord& member);
  ClubMemberRecord Leave(std::string_view asker, const ClubMemberRecord& member);

  // The filter "nickname,Member" lists that player's clubs, any other all of them.
  std::vector<ClubRecord> List(std::string_view filter) const;
  std::vector<std::string> MembersOf(std::string_view club) const;
  bool HasMember(std::string_view club, std::string_view nickname) const;

 private:
  struct Club {
    ClubRecord details;
    bool closed = false;
    std::set<std::string, core::LessNoCase> members;
  };

  const Club& Get(const ClubRecord& key) const;
  Club& Get(const ClubRecord& key) { return const_cast<Club&>(std::as_const(*this).Get(key)); }

  const PlayerFile& players_;
  std::map<std::string, Club, LessName> clubs_;
};

}  // namespace games::service
