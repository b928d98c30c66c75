// What is stored as the text of a message: these pieces in this order, the empty ones left out. They are not copied and
// stay the caller's until the message is stored.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "message/body/text_blocks.h"
#include "store/namespace.h"

namespace store {

struct PackedText {
  std::uint32_t length = 0;  // of the text before it was packed
  std::string bytes;
};

struct MessageText {
  std::string_view first_line;
  std::span<const std::string> header;
  bool has_empty_line = false;  // between header and body
  const ChunkList* body = nullptr;
  std::span<const std::string> last_lines;
  const ChunkList* stored_copy = nullptr;  // a second text: what the writer window keeps until the message is sent
  const PackedText* packed = nullptr;      // is stored as it is, instead of the other pieces of the first text

  bool HasFirstText() const {
    return packed || !first_line.empty() || !header.empty() || has_empty_line || body || !last_lines.empty();
  }
};

}  // namespace store
