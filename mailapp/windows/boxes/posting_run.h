// A long message is posted in several parts, which stand in the out tray one below the other. To edit it again, all of
// them must be withdrawn.
#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "message/header/part_counter.h"

namespace mailapp {

struct PostedRow {
  std::optional<message::PartCounter> counter;  // from its subject
  bool has_stored_copy = false;                 // the writer's text, which only the first part has
};

struct PostingRun {
  std::size_t first = 0, count = 0;
  bool operator==(const PostingRun&) const = default;
};

// The parts that belong with the opened row. Nothing when one of them is missing, unless the rows end before the parts.
std::optional<PostingRun> FindPostingRun(std::span<const PostedRow> rows, std::size_t opened);

}  // namespace mailapp
