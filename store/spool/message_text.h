// What is stored as the text of a message: these pieces in this order, the empty ones left out. They are not copied and
// stay the caller's until the message is stored.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "message/body/text_blocks.h"
#include "store/names.h"

namespace store {

struct MessageText {
  std::string_view first_line;
  std::span<const std::string> header;
  bool has_empty_line = false;  // between header and body
  const ChunkList* body = nullptr;
  std::span<const std::string> last_lines;
  const ChunkList* stored_copy = nullptr;  // a second text: what the writer window keeps until the message is sent

  bool HasFirstText() const {
    return !first_line.empty() || !header.empty() || has_empty_line || body || !last_lines.empty();
  }
};

}  // namespace store
