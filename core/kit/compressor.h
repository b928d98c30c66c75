// Packs the stored texts of messages.
//
// A packed text is a row of tokens without header or end mark:
//
//   01-0F            that many plain bytes follow, then a match of the second kind
//   00 n             the same with n plain bytes; behind 255 of them comes a new token, no match
//   10-EF low        a match: 2 to 15 bytes that stand up to 4096 bytes back. The high half is the length less 1, the
//                    low half and the next byte are the distance less 1
//   F0-FF n low      a match of n bytes
//
// Behind plain bytes, 00-EF begins a match of 3 to 17 bytes: the high half is the length less 3.
//
// Every text is treated as if it were preceded by 550 zero bytes and a dictionary of words that are common in mail, so
// that short texts compress too.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace core {

// Returns the next piece of input, valid until the next call. It returns an empty piece at the end and nothing on an
// error.
using PieceReader = std::function<std::optional<std::string_view>()>;
using PieceWriter = std::function<void(std::string_view)>;

enum class PackResult {
  kDone = 0,
  kReadFailed = -2,
  kCutOff = -4,  // the packed text ends too early
};

[[nodiscard]] PackResult KitCompress(const PieceReader& read, const PieceWriter& write);
[[nodiscard]] PackResult KitExpand(const PieceReader& read, const PieceWriter& write);

// For texts that are at hand as a whole.
std::string KitCompress(std::string_view text);
std::optional<std::string> KitExpand(std::string_view packed);

}  // namespace core
