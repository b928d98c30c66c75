// The ids of the messages that this program writes. They can be told from all others, and name the installation and the
// seat of the writer.
//
// The local part has 16 digits of 6 bits. 14 of them carry, lowest bit first:
//
//   32 bits  the installation's word (core/kit/kit.h), mixed with the next 32 bits
//   10       a running counter
//   32       the time of writing
//    8       the author's seat, 0 for none
//
// and the last two a checksum of them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace core {

// "<identifier@domain>"; no two of one program are the same.
std::string NewMessageId(int author, std::string_view domain);
// The author's seat (its low 8 bits), if this program made the id.
std::optional<int> DecodeOwnMessageId(std::string_view id);
// The same, if it was made at this installation.
std::optional<int> MatchOwnMessageId(std::string_view id);

}  // namespace core
