/*
 * Keeps the characters and their styles in a sorted list of blocks, and finds a block by its start
 * offset. An edit changes the blocks it touches, then shifts all later ones at once through a
 * shared distance, moved_by_, that counts from block moved_from_ on. Insert splits a block that
 * grew too large, and Erase drops emptied blocks and joins small neighbours. Both must keep
 * moved_from_ in step whenever the number of blocks before it changes. Lookups remember the last
 * block found, as edits and reads tend to stay close together.
 */
#include "mailapp/editor/model/block_store.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace mailapp {
namespace {

constexpr std::size_t kLargestBlock = 4096;
// Half the largest size, so that a fresh piece can take as much again before it is split.
constexpr std::size_t kSplitSize = kLargestBlock / 2;

}  // namespace

// The block that holds the offset; the last one for the end of the text.
std::size_t BlockStore::BlockAt(TextOffset offset) const {
  // The remembered index may be stale after an edit, so it is checked against the present blocks
  // before it is used.
  if (last_found_ < blocks_.size()) {
    const TextOffset start = StartOf(last_found_);
    if (offset >= start && offset - start < blocks_[last_found_].text.size()) return last_found_;
  }
  if (offset >= StartOf(blocks_.size() - 1)) return last_found_ = blocks_.size() - 1;
  const auto indices = std::views::iota(std::size_t{0}, blocks_.size());
  // Finds the first block that starts beyond the offset and steps back one. With starts 0, 2048
  // and 4096, offset 3000 finds index 2 and returns 1.
  return last_found_ = *std::ranges::upper_bound(indices, offset, {}, [&](auto index) { return StartOf(index); }) - 1;
}

// Makes the starts before `index` exact, and those from it on lag by moved_by_, then adds the
// distance to that. If blocks from 5 on lag by 3 and block 1 gains 2 characters, blocks 4, 3 and 2
// have 3 taken off their starts, and moved_by_ becomes 5.
void BlockStore::MoveFrom(std::size_t index, std::ptrdiff_t distance) {
  for (; moved_from_ < index; ++moved_from_) blocks_[moved_from_].start += moved_by_;
  while (moved_from_ > index) blocks_[--moved_from_].start -= moved_by_;
  // A negative distance wraps around, and so do the sums in StartOf, which therefore still come
  // out right.
  moved_by_ += std::size_t(distance);
}

BlockStore::Run BlockStore::RunAt(TextOffset offset, std::size_t most) const {
  const std::size_t index = BlockAt(offset), first = offset - StartOf(index);
  const Block& block = blocks_[index];
  const std::size_t limit = std::min(most, block.text.size() - first);
  const Style* const styles = block.styles.data() + first;
  std::size_t count = 1;
  while (count < limit && styles[count] == styles[0]) ++count;
  // The view points into the block, so it must not be kept across an edit.
  return {{block.text.data() + first, count}, styles[0]};
}

void BlockStore::Insert(TextOffset offset, std::string_view text, Style style) {
  if (text.empty()) return;
  // A text that is being loaded fills one block after the other, and none needs to be split.
  if (offset == size_ && (blocks_.empty() || blocks_.back().text.size() >= kSplitSize))
    blocks_.push_back({size_ - moved_by_, {}, {}});
  // A block just added above is still empty; BlockAt finds it because it is the last one.
  const std::size_t index = BlockAt(offset), place = offset - StartOf(index);
  Block& block = blocks_[index];
  block.styles.insert(block.styles.begin() + std::ptrdiff_t(place), text.size(), style);
  block.text.insert(place, text);
  size_ += text.size();
  MoveFrom(index + 1, std::ptrdiff_t(text.size()));
  SplitIfLarge(index);
}

void BlockStore::Erase(TextRange range) {
  if (range.empty()) return;
  // Looks up the last erased character, not the end, so that a range ending at a block's edge
  // leaves the next block alone.
  const std::size_t first = BlockAt(range.begin), last = BlockAt(range.end - 1);
  // Comes before the loop because it makes the starts of blocks `first` to `last` exact, and the
  // loop reads them directly.
  MoveFrom(last + 1, -std::ptrdiff_t(range.size()));
  for (std::size_t index = first; index <= last; ++index) {
    Block& block = blocks_[index];
    const std::size_t from = std::max(range.begin, block.start) - block.start;
    const std::size_t to = std::min(range.end - block.start, block.text.size());
    block.text.erase(from, to - from);
    block.styles.erase(block.styles.begin() + std::ptrdiff_t(from), block.styles.begin() + std::ptrdiff_t(to));
    // What is left of the last block now begins where the range began. Erasing 50 to 250 from
    // blocks at 0, 100 and 200 empties the middle one and moves the third to 50.
    block.start = std::min(block.start, range.begin);
  }
  size_ -= range.size();
  const auto begin = blocks_.begin() + std::ptrdiff_t(first), end = blocks_.begin() + std::ptrdiff_t(last + 1);
  const auto emptied = std::remove_if(begin, end, [](const Block& block) { return block.text.empty(); });
  // The removed blocks all lay before moved_from_, which must go on naming the same block.
  moved_from_ -= std::size_t(end - emptied);
  blocks_.erase(emptied, end);
  JoinWithNext(first);
}

void BlockStore::Overwrite(TextOffset offset, std::string_view text, Style style) {
  const std::size_t index = BlockAt(offset), place = offset - StartOf(index);
  Block& block = blocks_[index];
  // A move, unlike a copy, allows the text to overlap the place it goes to.
  std::char_traits<char>::move(block.text.data() + place, text.data(), text.size());
  std::fill_n(block.styles.begin() + std::ptrdiff_t(place), text.size(), style);
}

// The blocks behind this one are the moved ones.
void BlockStore::SplitIfLarge(std::size_t index) {
  if (blocks_[index].text.size() <= kLargestBlock) return;
  const Block large = std::move(blocks_[index]);
  std::vector<Block> pieces;
  // 5000 characters become pieces of 2048, 2048 and 904.
  for (std::size_t from = 0; from < large.text.size(); from += kSplitSize) {
    const std::size_t count = std::min(kSplitSize, large.text.size() - from);
    const auto styles = large.styles.begin() + std::ptrdiff_t(from);
    pieces.push_back({large.start + from, large.text.substr(from, count), {styles, styles + std::ptrdiff_t(count)}});
  }
  moved_from_ += pieces.size() - 1;
  const auto place = blocks_.erase(blocks_.begin() + std::ptrdiff_t(index));
  blocks_.insert(place, std::make_move_iterator(pieces.begin()), std::make_move_iterator(pieces.end()));
}

void BlockStore::JoinWithNext(std::size_t index) {
  if (index + 1 >= blocks_.size()) return;
  Block &block = blocks_[index], &next = blocks_[index + 1];
  // Joins only up to the split size, well below the largest, so that a little typing doesn't split
  // the block again.
  if (block.text.size() + next.text.size() > kSplitSize) return;
  block.text += next.text;
  block.styles.insert(block.styles.end(), next.styles.begin(), next.styles.end());
  blocks_.erase(blocks_.begin() + std::ptrdiff_t(index + 1));
  if (moved_from_ > index + 1) --moved_from_;
}

}  // namespace mailapp
