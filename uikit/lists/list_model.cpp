/*
 * Keeps part of a long sorted list in memory as a chain of row blocks and loads missing blocks as
 * they are asked for. Joined flags tell where two neighbours, or a block and the list's end, have
 * nothing unloaded between them; First, Last, Next and Prev follow these flags or load through
 * LoadBehind. Insert and Unlink keep the links, the row count, the cursor and the letter index in
 * step. Clear empties the chain, but waits while the model is held.
 */
#include "uikit/lists/list_model.h"

#include <algorithm>
#include <utility>

#include "core/base/busy_cursor.h"

namespace uikit {

ListModel::~ListModel() {
  // Clear would only put itself off while a hold is counted.
  held_ = 0;
  Clear();
}

int ListModel::Compare(const RowArray& node, std::string_view key, bool is_text) {
  return is_text ? node.CompareKeyText(key) : node.CompareRecords(node.key(0), key);
}

// ---- The chain of blocks

// Reads a block that belongs behind prev, or to the start of the list.
template <typename Load>
RowArray::Result ListModel::LoadBehind(RowArray* prev, Load load) {
  std::unique_ptr<RowArray> node = NewNode();
  const Result result = load(*node);
  if (result == Result::kRows) Insert(std::move(node), prev);
  Changed();
  return result;
}

// Returns the row with the key, or the first one when that is gone.
static int SameRow(const RowArray& node, std::string_view key) {
  for (int row = 0; row < node.count(); row++)
    if (node.key(row) == key) return row;
  return 0;
}

// Blocks that the new one overtakes are out of date; one with the same key is replaced by it.
void ListModel::Insert(std::unique_ptr<RowArray> fresh, RowArray* prev) {
  RowArray *node = fresh.release(), *next = prev ? prev->next_ : head_;
  // A block that lands in a seam without a gap takes both flags, since nothing unloaded can lie on
  // either side of it.
  const bool joined = (prev && prev->Is(RowArray::kJoinedForward)) || (next && next->Is(RowArray::kJoinedBackward));
  if (joined) node->flags_ |= RowArray::kJoinedForward | RowArray::kJoinedBackward;
  node->prev_ = prev;
  node->next_ = next;
  (prev ? prev->next_ : head_) = node;
  (next ? next->prev_ : tail_) = node;
  row_count_ += node->count();
  generation_++;

  const auto replace = [&](RowArray* old, std::uint16_t flag) {
    const bool same = node->CompareRecords(node->key(0), old->key(0)) == 0;
    const bool reaches = same && old->Is(flag);
    if (same) MergeNodes(*node, *old);
    // The cursor has to move before Unlink, which would reset it and deletes the old block with
    // its keys.
    if (cursor_.node == old) cursor_ = {node, same ? SameRow(*node, old->key(cursor_.offset)) : 0};
    Unlink(old);
    if (!reaches) return;
    node->flags_ |= flag;
    if (flag == RowArray::kJoinedForward && node->next_) node->next_->flags_ |= RowArray::kJoinedBackward;
    if (flag == RowArray::kJoinedBackward && node->prev_) node->prev_->flags_ |= RowArray::kJoinedForward;
  };
  // With blocks starting at A, F and K, a fresh one that starts at H and is put behind A removes F
  // and stops at K.
  while (node->next_ && node->CompareRecords(node->next_->key(0), node->key(0)) <= 0)
    replace(node->next_, RowArray::kJoinedForward);
  while (node->prev_ && node->CompareRecords(node->prev_->key(0), node->key(0)) >= 0)
    replace(node->prev_, RowArray::kJoinedBackward);
  EnterLetter(node);
}

void ListModel::EnterLetter(RowArray* node) {
  const int letter = LetterOfNode(*node);
  if (letter < 0) return;
  RowArray*& first = letters_[size_t(letter)];
  if (!first || node->CompareRecords(node->key(0), first->key(0)) < 0) first = node;
}

void ListModel::Unlink(RowArray* node) {
  RowArray *prev = node->prev_, *next = node->next_;
  // What lies in the place of the block is unknown now, so its neighbours are no longer joined
  // across it.
  if (prev) prev->flags_ &= ~RowArray::kJoinedForward;
  if (next) next->flags_ &= ~RowArray::kJoinedBackward;
  (prev ? prev->next_ : head_) = next;
  (next ? next->prev_ : tail_) = prev;
  row_count_ -= node->count();
  generation_++;
  if (cursor_.node == node) cursor_ = {};
  // A running search steps back to the last row in front, so that it goes on behind the gap.
  // Without a block in front it begins again at the start of the list.
  if (searching_ && searching_->node == node) *searching_ = {prev, prev ? prev->count() - 1 : -1};
  // The next block inherits the letter only when it begins with the same one; otherwise the entry
  // is emptied and NodeBefore starts from an earlier letter.
  for (size_t i = 0; i < letters_.size(); i++)
    if (letters_[i] == node) letters_[i] = next && next->count() && LetterOfNode(*next) == int(i) ? next : nullptr;
  delete node;
}

void ListModel::Clear() {
  clear_later_ = held_ > 0;
  if (clear_later_) return;
  while (head_) delete std::exchange(head_, head_->next_);
  tail_ = nullptr;
  cursor_ = {};
  letters_ = {};
  known_empty_ = false;
  row_count_ = 0;
  generation_++;
}

void ListModel::Trim(int keep_rows, RowPlace from) {
  if (!from || IsHeld()) return;
  while (head_ != from.node) Unlink(head_);
  RowArray* last = from.node;
  // Whole blocks are kept: from row 5 of a block, with 20 rows in each, 30 rows need two blocks,
  // which give 15 + 20.
  for (int rows = last->count() - from.offset; rows < keep_rows && last->next_; rows += last->count())
    last = last->next_;
  while (last->next_) Unlink(last->next_);
}

bool ListModel::IsFullyLoaded() const {
  if (!head_) return known_empty_;
  if (!head_->Is(RowArray::kJoinedBackward)) return false;
  for (const RowArray* node = head_; node; node = node->next_)
    if (!node->Is(RowArray::kJoinedForward)) return false;
  return true;
}

// ---- Walking

RowArray* ListModel::First() {
  if (known_empty_ || (head_ && head_->Is(RowArray::kJoinedBackward))) return head_;
  const Result result = LoadBehind(nullptr, [](RowArray& node) { return node.LoadFirst(); });
  // A failure leaves known_empty_ alone, so a later call tries again. Only a load that brings no
  // rows into an empty chain proves the list empty.
  if (result == Result::kFailed) return nullptr;
  if (head_)
    head_->flags_ |= RowArray::kJoinedBackward;
  else
    known_empty_ = true;
  return head_;
}

RowArray* ListModel::Last() {
  if (known_empty_ || (tail_ && tail_->Is(RowArray::kJoinedForward))) return tail_;
  const Result result = LoadBehind(tail_, [](RowArray& node) { return node.LoadLast(); });
  if (result == Result::kFailed) return nullptr;
  if (tail_)
    tail_->flags_ |= RowArray::kJoinedForward;
  else
    known_empty_ = true;
  return tail_;
}

RowArray* ListModel::Next(RowArray* node) {
  if (node->Is(RowArray::kJoinedForward)) return node->next_;
  const Result result = LoadBehind(node, [&](RowArray& fresh) { return fresh.LoadAfter(*node); });
  if (result == Result::kFailed) return nullptr;
  if (result == Result::kEnd)
    while (node->next_) Unlink(node->next_);  // the file has lost them
  node->flags_ |= RowArray::kJoinedForward;
  if (node->next_) node->next_->flags_ |= RowArray::kJoinedBackward;
  return node->next_;
}

RowArray* ListModel::Prev(RowArray* node) {
  if (node->Is(RowArray::kJoinedBackward)) return node->prev_;
  const Result result = LoadBehind(node->prev_, [&](RowArray& fresh) { return fresh.LoadBefore(*node); });
  if (result == Result::kFailed) return nullptr;
  if (result == Result::kEnd)
    while (node->prev_) Unlink(node->prev_);
  node->flags_ |= RowArray::kJoinedBackward;
  if (node->prev_) node->prev_->flags_ |= RowArray::kJoinedForward;
  return node->prev_;
}

// The last loaded block in front of the key.
RowArray* ListModel::NodeBefore(std::string_view key, bool is_text) const {
  RowArray* start = nullptr;
  // The letter index only gives a start near the key. The two loops below then correct it, first
  // backward, then forward.
  for (int letter = LetterOfKey(key, is_text); letter >= 0 && !start; letter--) start = letters_[size_t(letter)];
  if (!start) start = cursor_ ? cursor_.node : head_;
  while (start && Compare(*start, key, is_text) >= 0) start = start->prev_;
  RowArray* next = start ? start->next_ : head_;
  while (next && Compare(*next, key, is_text) < 0) {
    start = next;
    next = next->next_;
  }
  return start;
}

RowArray* ListModel::Find(std::string_view key, bool is_text, bool refresh) {
  if (known_empty_ && !refresh) return nullptr;
  RowArray* before = NodeBefore(key, is_text);
  RowArray* at = before ? before->next_ : head_;
  // The key needs no loading when the block behind it begins with it or is joined to the one
  // before, or when the list is known to end with the block before.
  const bool loaded = at ? at->Is(RowArray::kJoinedBackward) || Compare(*at, key, is_text) == 0
                         : before && before->Is(RowArray::kJoinedForward);
  if (!loaded || refresh) {
    if (!before) known_empty_ = false;
    const Result result = LoadBehind(before, [&](RowArray& node) { return node.LoadAt(key, is_text); });
    // Insert may have replaced the old neighbour, so it is looked up again.
    at = before ? before->next_ : head_;
    if (result == Result::kEnd)  // nothing stands there or behind it any more
      for (; at; at = before ? before->next_ : head_) Unlink(at);
  }
  return at ? at : Last();
}

RowArray* ListModel::Seek(RowArray* node, std::string_view key, bool forward, bool is_text) {
  const core::BusyCursor busy;
  if (!node) node = forward ? First() : Last();
  for (RowArray* next = node; next; next = forward ? Next(node) : Prev(node)) {
    node = next;
    // An empty key never stops the walk, which then goes as far as blocks can be had.
    const int order = key.empty() ? 0 : Compare(*node, key, is_text);
    if (!key.empty() && (forward ? order >= 0 : order <= 0)) break;
  }
  return node;
}

int ListModel::Move(RowPlace& place, int delta) {
  if (!place) return std::abs(delta);
  const core::BusyCursor busy;
  // Ten rows back from row 3, with one block of 5 rows in front: -7 becomes -2, the place stops at
  // that block's row 0, and 2 comes back as the part not walked.
  int offset = place.offset + delta;
  while (offset < 0) {
    RowArray* prev = Prev(place.node);
    if (!prev) {
      place.offset = 0;
      return -offset;
    }
    place.node = prev;
    offset += prev->count();
  }
  while (offset >= place.node->count()) {
    const int rows = place.node->count();
    RowArray* next = Next(place.node);
    if (!next) {
      place.offset = rows - 1;
      return offset - rows + 1;
    }
    place.node = next;
    offset -= rows;
  }
  place.offset = offset;
  return 0;
}

// ---- The list box's view of it

bool ListModel::SetCursor(RowPlace place) { return std::exchange(cursor_, place) != place; }

RowPlace ListModel::RowAt(int list_index) {
  if (!cursor_ || list_index < 0) return {};
  RowPlace place = cursor_;
  return Move(place, list_index) ? RowPlace{} : place;
}

RowPlace ListModel::RowAtScrollPos(int min, int max, int pos) {
  if (pos >= max) {
    RowArray* last = Last();
    return {last, last ? last->count() - 1 : 0};
  }
  if (pos <= min) return {First()};
  // Only loaded rows count here: position 50 of 0 to 100 with 300 rows gives row 150. The product
  // is taken in 64 bits because it may exceed an int.
  int row = int(std::int64_t{pos - min} * row_count_ / (max - min));
  row = std::max(std::min(row, row_count_ - 1), 1);
  RowPlace place{head_, row};
  while (place && place.offset >= place.node->count()) {
    place.offset -= place.node->count();
    place.node = place.node->next_;
  }
  return place;
}

// ---- Searching

RowPlace ListModel::SearchNext(const Search& search, RowPlace from) {
  const Hold hold(*this);
  // The offset -1 stands before the block's first row, since the loop steps on before it looks. A
  // place that is given is itself skipped.
  RowPlace place = from ? from : RowPlace{FindText(search.prefix), -1};
  if (!place) return {};
  // Unlink corrects this place when a load drops its block. The pointer leads to a local variable
  // and must be cleared before the function returns.
  searching_ = &place;
  RowPlace found;
  for (;;) {
    if (!place.node) {
      place = {First(), -1};
    } else if (place.offset + 1 >= place.node->count()) {
      RowArray* next = Next(place.node);
      place = {next, -1};
    }
    if (!place) break;
    place.offset++;
    const std::string text = RowName(*place.node, place.offset);
    // Names come in order, so none behind this one can still have the prefix.
    if (ComparePrefix(text.substr(0, search.prefix.size()), search.prefix) > 0) break;
    if (search.matches(text)) {
      found = place;
      break;
    }
    if (search.cancelled && search.cancelled(text)) break;
  }
  searching_ = nullptr;
  return found;
}

}  // namespace uikit
