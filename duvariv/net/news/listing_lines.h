// The lines of a news server's listings.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace duvariv {

// The first "<...>" of the text; "" when there is none, or none that a command could carry.
std::string_view AngleAddress(std::string_view text);

struct Overview {
  std::uint32_t number = 0;
  std::string message_id;
  std::vector<std::string> header;
};
// Parses a line of XOVER. The header always names groups: the given one, if the line has no better.
Overview OverviewToHeaders(std::string_view line, std::string_view current_group);

struct ListedGroup {
  std::string name;                   // empty for a line that names none
  std::uint16_t flags = 0, mask = 0;  // of store::NewsGroup
  std::string ratings;                // as store::ReadGroupRatings reads them
};
// Parses a line of LIST or NEWGROUPS. Its "r1=..." stands for the first of the rating services that the server
// accepted.
ListedGroup ParseGroupLine(std::string_view line, const std::vector<std::uint32_t>& rating_services);

}  // namespace duvariv
