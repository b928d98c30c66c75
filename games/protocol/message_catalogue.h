// What the body of each kind of engine message consists of.
#pragma once

#include <string_view>

#include "games/protocol/message_kinds.h"

namespace games {

// The letters of a layout. Numbers are big-endian.
namespace field_letter {
inline constexpr char kShort = 's';   // 16 bits, signed
inline constexpr char kNumber = 'n';  // 32 bits, signed
inline constexpr char kText = 't';    // a 16-bit length and the characters, without a terminator
inline constexpr char kBytes = 'b';   // a 16-bit length and the bytes
}  // namespace field_letter

bool IsMessageKind(MessageKind kind);
// One letter for each field.
std::string_view BodyLayout(MessageKind kind);

}  // namespace games
