#include "mailapp/editor/model/block_store.h"

#include <algorithm>
#include <iterator>

namespace mailapp {
namespace {

constexpr std::size_t kLargestBlock = 4096;
constexpr std::size_t kSplitSize = kLargestBlock / 2;

}  // namespace

// The block that holds the offset; the last one for the end of the text.
std::size_t BlockStore::BlockAt(TextOffset offset) const {
  if (last_found_ < blocks_.size()) {
    const Block& block = blocks_[last_found_];
    if (offset >= block.start && offset - block.start < block.text.size()) return last_found_;
  }
  if (offset >= blocks_.back().start) return last_found_ = blocks_.size() - 1;
  const auto after = std::ranges::upper_bound(blocks_, offset, {}, &Block::start);
  return last_found_ = std::size_t(after - blocks_.begin()) - 1;
}

BlockStore::Run BlockStore::RunAt(TextOffset offset, std::size_t most) const {
  const Block& block = blocks_[BlockAt(offset)];
  const std::size_t first = offset - block.start;
  const std::size_t limit = std::min(most, block.text.size() - first);
  const Style* const styles = block.styles.data() + first;
  std::size_t count = 1;
  while (count < limit && styles[count] == styles[0]) ++count;
  return {{block.text.data() + first, count}, styles[0]};
}

void BlockStore::Insert(TextOffset offset, std::string_view text, Style style) {
  if (text.empty()) return;
  // A text that is being loaded fills one block after the other, and none needs to be split.
  if (offset == size_ && (blocks_.empty() || blocks_.back().text.size() >= kSplitSize))
    blocks_.push_back({size_, {}, {}});
  const std::size_t index = BlockAt(offset);
  Block& block = blocks_[index];
  const std::size_t place = offset - block.start;
  block.styles.insert(block.styles.begin() + std::ptrdiff_t(place), text.size(), style);
  block.text.insert(place, text);
  size_ += text.size();
  SplitIfLarge(index);
  Renumber(index + 1);
}

void BlockStore::Erase(TextRange range) {
  if (range.empty()) return;
  const std::size_t first = BlockAt(range.begin), last = BlockAt(range.end - 1);
  for (std::size_t index = first; index <= last; ++index) {
    Block& block = blocks_[index];
    const std::size_t from = std::max(range.begin, block.start) - block.start;
    const std::size_t to = std::min(range.end - block.start, block.text.size());
    block.text.erase(from, to - from);
    block.styles.erase(block.styles.begin() + std::ptrdiff_t(from), block.styles.begin() + std::ptrdiff_t(to));
  }
  size_ -= range.size();
  const auto begin = blocks_.begin() + std::ptrdiff_t(first), end = blocks_.begin() + std::ptrdiff_t(last + 1);
  blocks_.erase(std::remove_if(begin, end, [](const Block& block) { return block.text.empty(); }), end);
  JoinWithNext(first);
  Renumber(first);
}

void BlockStore::Overwrite(TextOffset offset, std::string_view text, Style style) {
  Block& block = blocks_[BlockAt(offset)];
  const std::size_t place = offset - block.start;
  std::char_traits<char>::move(block.text.data() + place, text.data(), text.size());
  std::fill_n(block.styles.begin() + std::ptrdiff_t(place), text.size(), style);
}

void BlockStore::SplitIfLarge(std::size_t index) {
  if (blocks_[index].text.size() <= kLargestBlock) return;
  const Block large = std::move(blocks_[index]);
  std::vector<Block> pieces;
  for (std::size_t from = 0; from < large.text.size(); from += kSplitSize) {
    const std::size_t count = std::min(kSplitSize, large.text.size() - from);
    const auto styles = large.styles.begin() + std::ptrdiff_t(from);
    pieces.push_back({large.start + from, large.text.substr(from, count), {styles, styles + std::ptrdiff_t(count)}});
  }
  const auto place = blocks_.erase(blocks_.begin() + std::ptrdiff_t(index));
  blocks_.insert(place, std::make_move_iterator(pieces.begin()), std::make_move_iterator(pieces.end()));
}

void BlockStore::JoinWithNext(std::size_t index) {
  if (index + 1 >= blocks_.size()) return;
  Block &block = blocks_[index], &next = blocks_[index + 1];
  if (block.text.size() + next.text.size() > kSplitSize) return;
  block.text += next.text;
  block.styles.insert(block.styles.end(), next.styles.begin(), next.styles.end());
  blocks_.erase(blocks_.begin() + std::ptrdiff_t(index + 1));
}

void BlockStore::Renumber(std::size_t first) {
  if (first >= blocks_.size()) return;
  TextOffset start = first == 0 ? 0 : blocks_[first - 1].start + blocks_[first - 1].text.size();
  for (Block *block = &blocks_[first], *end = blocks_.data() + blocks_.size(); block != end; ++block) {
    block->start = start;
    start += block->text.size();
  }
}

}  // namespace mailapp
