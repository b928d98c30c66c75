// The lists that the service keeps.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "games/protocol/object_records.h"

namespace games {

struct Directory {
  std::string_view path;  // Popen names it, perhaps followed by "/" and a name
  dbfile type;
  std::int32_t offset_step;  // Pread's offset is the index of a record times this
};

// In the order of the enum browser.
inline constexpr auto kDirectories = std::to_array<Directory>({
    {"playing", dbfile::kUser, 76},
    {"room", dbfile::kUser, 76},
    {"selected", dbfile::kUser, 76},
    {"who", dbfile::kUser, 76},
    {"census", dbfile::kCensus, 8},
    {"forum", dbfile::kRForum, 79},
    {"forumwho", dbfile::kUser, 76},
    {"registry/club", dbfile::kClub, 185},
    {"registry/clubmember", dbfile::kClubMember, 70},
    {"registry/parameter", dbfile::kParameter, 44},
    {"registry/knockout", dbfile::kKnockout, 250},
    {"registry/kndraw", dbfile::kKnDraw, 110},
    {"registry/ladder", dbfile::kLadder, 223},
    {"registry/laentrant", dbfile::kLaEntrant, 72},
    {"registry/league", dbfile::kLeague, 262},
    {"registry/leentrant", dbfile::kLeEntrant, 80},
    {"registry/offer", dbfile::kOffer, 34},
    {"registry/proposal", dbfile::kProposal, 274},
    {"registry/chat", dbfile::kChat, 114},
    {"registry/forum", dbfile::kRForum, 79},
    {"whoex", dbfile::kUser2, 76},
});
static_assert(kDirectories.size() == std::size_t(browser::kWhoEx) + 1);

}  // namespace games
