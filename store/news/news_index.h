// The indexes of the news base, for its sources and checks.
#pragma once

#include <cstddef>

namespace store::news_index {

enum : unsigned {
  kGroupNames = 5,
  kGroups = 6,
  kListed = 7,
  kGroupsByName = 8,
  kListedByName = 9,
  kReaders = 10,
  kRequests = 11,
  kThreadRequests = 12,
  kThreadKills = 13,
  kKillPages = 14,
  kRatings = 15,
  kServers = 16,
  kIndexCount = 17,
};

// In the header:
constexpr std::size_t kFirstGroupList = 36;  // when the first server last gave its list of groups
constexpr std::size_t kLastRating = 60;      // the id that a rating service got last
constexpr int kServerShift = 11;             // of the server's number among a group's flags

}  // namespace store::news_index
