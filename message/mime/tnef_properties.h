// The properties of a message in a TNEF part:
//
//   u32  count, then each:
//     u32  tag: type in the low half, property in the high one
//     the value: 4, 8 or 16 bytes by its type, or a count of values, each with its length and padded to 4 bytes
#pragma once

#include <vector>

#include "message/mime/tnef_reader.h"

namespace message {

// What was reported, and about which message.
std::vector<TnefDetails> ReadTnefDetails(std::string_view properties);

}  // namespace message
