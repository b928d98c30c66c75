// The characters of a text, each with a style number, in blocks of a few thousand so that an edit moves little.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class BlockStore {
 public:
  using Style = std::uint32_t;
  struct Run {
    std::string_view text;
    Style style = 0;
  };

  std::size_t size() const { return size_; }
  // The characters from the offset on that share its style and its block, `most` at most. The offset is in the text.
  Run RunAt(TextOffset offset, std::size_t most) const;

  void Insert(TextOffset offset, std::string_view text, Style style);
  void Erase(TextRange range);
  // Replaces as many characters as the text has. They must lie in one block, like those of a run.
  void Overwrite(TextOffset offset, std::string_view text, Style style);

 private:
  struct Block {
    TextOffset start = 0;  // see StartOf
    std::string text;
    std::vector<Style> styles;
  };

  TextOffset StartOf(std::size_t index) const { return blocks_[index].start + (index < moved_from_ ? 0 : moved_by_); }
  std::size_t BlockAt(TextOffset offset) const;
  void MoveFrom(std::size_t index, std::ptrdiff_t distance);
  void SplitIfLarge(std::size_t index);
  void JoinWithNext(std::size_t index);

  std::vector<Block> blocks_;  // None of them is empty.
  // The blocks from this one on start that much further on than they say. So edits near each other change only the
  // blocks between them, and not all that follow.
  std::size_t moved_from_ = 0, moved_by_ = 0;
  std::size_t size_ = 0;
  mutable std::size_t last_found_ = 0;
};

}  // namespace mailapp
