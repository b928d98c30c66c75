// What can be told of a stored message without opening it. What the user may not see reads "-- Private --".
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mailapp/windows/readers/open_reader.h"

namespace mailapp {

struct MessageDetails {
  std::string subject, from, to, access, owner, location, tags;
};

// `box_title` is that of the open mail box which the message lies in.
MessageDetails DescribeMessage(const items::MessageItem& item, ListedIn listed_in, const std::string& box_title);

// Tells that there are tags which the user may not see. Without any, returns the given text.
std::string DescribeTags(items::OfflineMailBase& mail, const std::vector<std::uint32_t>& tags, unsigned text_without);

// The top left corner for a window of that size: below the row if there is room, else above it.
POINT PlaceBelowRow(SIZE size, const RECT& row, const RECT& desktop);

}  // namespace mailapp
