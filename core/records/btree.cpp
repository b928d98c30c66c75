/*
 * Finds, adds and deletes fixed-length keys in B-trees whose pages come from a shared pool. Behind
 * its used length a leaf holds keys alone, an inner page pointers with a key between each two;
 * keys of inner pages are not repeated in leaves. A search fills `path_` from the root down, and
 * its steps then serve to find neighbouring keys, to split and to join. The path is stale once a
 * page has been split. Pages for growth come from the reserve in the header, and dropped ones go
 * back there.
 */
#include "core/records/btree.h"

#include <algorithm>
#include <cstring>

namespace core {
namespace {

// Byte 254 of a page holds its level and index number, so the keys must end before it. With 8-byte
// keys a leaf of 31 uses 1 + 31 * 8 = 249 bytes; one more would make 257.
constexpr unsigned kFull = 254;   // a page that one more entry would bring here is split first
constexpr unsigned kSparse = 85;  // a page that shrinks to this looks for a neighbour to join
constexpr unsigned kPointer = 3;

// Keys are little-endian numbers, so the comparison starts at the end. A 12-byte key is compared
// by bytes 4 to 11 at once and then by bytes 3 down to 0.
int Compare(const std::uint8_t* a, const std::uint8_t* b, unsigned length) {
  for (; length >= 8; length -= 8) {
    auto x = LoadLittle<std::uint64_t>(a + length - 8), y = LoadLittle<std::uint64_t>(b + length - 8);
    if (x != y) return x < y ? -1 : 1;
  }
  for (; length > 0; --length)
    if (a[length - 1] != b[length - 1]) return a[length - 1] < b[length - 1] ? -1 : 1;
  return 0;
}

std::uint32_t LoadPointer(const KeyPage& page, unsigned offset) {
  const std::uint8_t* bytes = page.at(offset);
  return (bytes[0] | bytes[1] << 8 | std::uint32_t{bytes[2]} << 16) * kPageSize;
}

// The position must be a multiple of the page size, as the division drops the rest. The used
// length does not grow, so the caller has to claim the three bytes first.
void StorePointer(KeyPage& page, unsigned offset, std::uint32_t position) {
  for (unsigned i = 0; i < kPointer; ++i)
    *page.at(offset + i) = static_cast<std::uint8_t>(position / kPageSize >> 8 * i);
}

void SetUsed(KeyPage& page, unsigned used) { *page.at(0) = static_cast<std::uint8_t>(used); }

void Append(KeyPage& page, const std::uint8_t* bytes, unsigned count) {
  std::memcpy(page.at(page.used()), bytes, count);
  SetUsed(page, page.used() + count);
}

void Insert(KeyPage& page, unsigned offset, const std::uint8_t* bytes, unsigned count) {
  std::memmove(page.at(offset + count), page.at(offset), page.used() - offset);
  std::memcpy(page.at(offset), bytes, count);
  SetUsed(page, page.used() + count);
}

void Remove(KeyPage& page, unsigned offset, unsigned count) {
  std::memmove(page.at(offset), page.at(offset + count), page.used() - offset - count);
  SetUsed(page, page.used() - count);
}

// Moves the first bytes of one page behind the end of another; the key that follows them goes up between the two.
void MoveFront(KeyPage& from, KeyPage& to, unsigned count, std::uint8_t* between, unsigned key_length) {
  // In an inner page `count` has to end behind a pointer, so that both pages still begin and end
  // with one. `between` may be the old separator in the parent; a caller that needs it must append
  // it to `to` first.
  Append(to, from.at(1), count);
  std::memcpy(between, from.at(1 + count), key_length);
  Remove(from, 1, count + key_length);
}

}  // namespace

std::uint32_t TakeReservePage(HeaderPage& header) {
  unsigned count = header.reserve_count();
  if (count == 0 || count > HeaderPage::kReservePages) return 0;
  std::uint32_t position = header.reserve(count - 1);
  header.reserve(count - 1) = 0;
  header.reserve_count() = static_cast<std::uint8_t>(count - 1);
  header.changed() = HeaderPage::kReserveTaken;
  return position;
}

std::uint32_t TakeHighestReservePage(HeaderPage& header) {
  std::uint32_t highest = header.reserve(0);
  unsigned count = std::min<unsigned>(header.reserve_count(), HeaderPage::kReservePages);
  // This leaves the last position twice, and TakeReservePage removes the second copy: 1024, 768,
  // 512 becomes 768, 512, 512 and then 768, 512.
  for (unsigned i = 0; i + 1 < count; ++i) header.reserve(i) = header.reserve(i + 1);
  TakeReservePage(header);
  return highest;
}

void PutReservePage(HeaderPage& header, std::uint32_t position) {
  unsigned count = std::min<unsigned>(header.reserve_count(), HeaderPage::kReservePages);
  // Keeps the list falling, so that the last slot has the lowest page. Each displaced position
  // moves on to the next slot: 768 put into 1024, 512 gives 1024, 768, 512. If the list is full,
  // the lowest position is lost.
  for (unsigned i = 0; i < count; ++i) {
    std::uint32_t other = header.reserve(i);
    if (other < position) {
      header.reserve(i) = position;
      position = other;
    }
  }
  if (count < HeaderPage::kReservePages) {
    header.reserve(count) = position;
    header.reserve_count() = static_cast<std::uint8_t>(count + 1);
  } else {
    header.waste() += kPageSize;
  }
  header.changed() = HeaderPage::kReservePut;
}

KeyTree::Tree::Tree(const HeaderPage& header, const IndexDescriptor& index)
    : file(header.file()),
      root(index.root()),
      height(index.height()),
      number(index.number()),
      key_length(index.key_length()) {}

DWORD KeyTree::Load(const Tree& tree, std::uint32_t position, unsigned level, Page** page) {
  *page = pool_.Load(tree.file, position);
  if (!*page) return tree.file.last_error();
  return (*page)->IsSound(level, tree.number) ? DWORD{0} : DWORD{kDamagedPage};
}

// Adds a page to the path if a whole number of entries follows the first key offset. With 8-byte
// keys an inner page of 15 bytes has (15 - 4) / 11 = 1 key; 16 bytes would mean damage. `at` is
// left for the caller to set.
DWORD KeyTree::Push(const Tree& tree, std::uint32_t position, unsigned level) {
  if (tree.height > kMaxPageLevel) return kIndexTooDeep;
  if (tree.key_length == 0 || tree.key_length > kMaxKeyLength) return kDamagedPage;
  Step& step = path_[depth_];
  if (DWORD error = Load(tree, position, level, &step.page)) return error;
  unsigned used = step.page->used(), first = tree.KeyOffset(level, 0), entry = tree.Entry(level);
  if (used < first || (used - first) % entry != 0) return kDamagedPage;
  step.count = (used - first) / entry;
  ++depth_;
  return 0;
}

// Without a match `at` is the first greater key, or `count` if there is none. The pointer of the
// same number leads to the keys just below that one, so Descend can follow `at` as it is.
bool KeyTree::FindInPage(const Tree& tree, Step& step, unsigned level, const std::uint8_t* key) const {
  unsigned low = 0, high = step.count;
  while (low < high) {
    unsigned middle = (low + high) / 2;
    int order = Compare(step.page->at(tree.KeyOffset(level, middle)), key, tree.key_length);
    if (order == 0) {
      step.at = middle;
      return true;
    }
    (order < 0 ? low : high) = order < 0 ? middle + 1 : middle;
  }
  step.at = low;
  return false;
}

// Ends at the page with the key, which may be an inner one, or in the leaf where it belongs. An
// empty tree gives 0 and an empty path, for which Successor and Predecessor return 0.
DWORD KeyTree::Descend(const Tree& tree, const std::uint8_t* key) {
  depth_ = 0;
  std::uint32_t position = tree.root;
  for (unsigned level = tree.height; position != 0; --level) {
    if (DWORD error = Push(tree, position, level)) return error;
    if (FindInPage(tree, Last(), level, key)) return 1;
    if (level == 0) break;
    position = LoadPointer(*Last().page, tree.PointerOffset(Last().at));
  }
  return 0;
}

// Descends from the last step's pointer to the first or last key under it.
DWORD KeyTree::DescendToEdge(const Tree& tree, bool last) {
  // Does nothing if the last step is a leaf already. At the right edge `at` is one past the last
  // key, as Predecessor expects.
  while (unsigned level = Level(tree)) {
    if (DWORD error = Push(tree, LoadPointer(*Last().page, tree.PointerOffset(Last().at)), level - 1)) return error;
    Last().at = last ? Last().count : 0;
  }
  return 0;
}

DWORD KeyTree::Answer(const Tree& tree, unsigned depth, unsigned i, std::uint8_t* key) const {
  std::memcpy(key, path_[depth].page->at(tree.KeyOffset(tree.height - depth, i)), tree.key_length);
  return 1;
}

// The deepest step with a key at `at` has the answer. If a leaf is used up, with `at` equal to
// `count`, the next key is the one right of the pointer followed in a page above.
DWORD KeyTree::Successor(const Tree& tree, std::uint8_t* key) {
  for (unsigned depth = depth_; depth-- > 0;)
    if (path_[depth].at < path_[depth].count) return Answer(tree, depth, path_[depth].at, key);
  return 0;
}

DWORD KeyTree::Predecessor(const Tree& tree, std::uint8_t* key) {
  for (unsigned depth = depth_; depth-- > 0;)
    if (path_[depth].at > 0) return Answer(tree, depth, path_[depth].at - 1, key);
  return 0;
}

DWORD KeyTree::First(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key) {
  Tree tree(header, index);
  if (tree.root == 0) return 0;
  depth_ = 0;
  if (DWORD error = Push(tree, tree.root, tree.height)) return error;
  Last().at = 0;
  if (DWORD error = DescendToEdge(tree, false)) return error;
  return Successor(tree, key);
}

DWORD KeyTree::Last(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key) {
  Tree tree(header, index);
  if (tree.root == 0) return 0;
  depth_ = 0;
  if (DWORD error = Push(tree, tree.root, tree.height)) return error;
  Last().at = Last().count;
  if (DWORD error = DescendToEdge(tree, true)) return error;
  return Predecessor(tree, key);
}

DWORD KeyTree::Seek(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key) {
  Tree tree(header, index);
  DWORD status = Descend(tree, key);
  return status ? status : Successor(tree, key);
}

DWORD KeyTree::Next(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key) {
  Tree tree(header, index);
  DWORD status = Descend(tree, key);
  if (status > 1) return status;
  if (status == 1) {
    // Passes over the key itself. In an inner page the step now follows the pointer right of the
    // key, and the smallest key under that pointer is next.
    ++Last().at;
    if (DWORD error = DescendToEdge(tree, false)) return error;
  }
  return Successor(tree, key);
}

DWORD KeyTree::Previous(const HeaderPage& header, const IndexDescriptor& index, std::uint8_t* key) {
  Tree tree(header, index);
  DWORD status = Descend(tree, key);
  if (status > 1) return status;
  if (status == 1) {
    // The pointer with the number of the key leads to the smaller keys, so `at` needs no change
    // before the descent.
    if (DWORD error = DescendToEdge(tree, true)) return error;
  }
  return Predecessor(tree, key);
}

// Full pages are split on the way down, before the key is looked for in them. So a parent has room
// when its child splits, and no split has to climb. The caller must start again after each split,
// and even a repeated key can cause one.
DWORD KeyTree::TryAdd(HeaderPage& header, const IndexDescriptor& index, const std::uint8_t* key) {
  Tree tree(header, index);
  if (tree.root == 0) {
    std::uint32_t position = TakeReservePage(header);
    if (position == 0) return kNoReservePage;
    if (!pool_.New(tree.file, position, 0, tree.number)) {
      PutReservePage(header, position);
      return tree.file.last_error();
    }
    index.root() = tree.root = position;
    index.height() = 0;
    tree.height = 0;
    header.changed() = HeaderPage::kRootChanged;
  }
  depth_ = 0;
  std::uint32_t position = tree.root;
  for (unsigned level = tree.height;; --level) {
    if (DWORD error = Push(tree, position, level)) return error;
    Step& step = Last();
    if (step.page->used() + tree.Entry(level) >= kFull) return MakeRoom(header, index, tree);
    if (FindInPage(tree, step, level, key))
      return index.flags() & IndexDescriptor::kIgnoreRepeated ? DWORD{0} : DWORD{kKeyExists};
    if (level == 0) {
      Insert(*step.page, tree.KeyOffset(0, step.at), key, tree.key_length);
      step.page->Seal(0, tree.number);
      step.page->changed = true;
      return 1;
    }
    position = LoadPointer(*step.page, tree.PointerOffset(step.at));
  }
}

void KeyTree::ShiftLeft(const Tree& tree, Step& parent, Page& left, Page& full) {
  const unsigned level = Level(tree), entry = tree.Entry(level), pointer = level ? kPointer : 0;
  std::uint8_t* between = parent.page->at(tree.KeyOffset(level + 1, parent.at - 1));
  // This has to come first, because MoveFront overwrites the separator in the parent.
  Append(left, between, tree.key_length);
  // Counts by how much the full page and one more entry exceed a page. For a leaf of 249 bytes
  // with 8-byte keys this is 249 + 8 - 256 = 1: one key moves, another goes up, and 233 bytes
  // stay.
  int budget = int(full.used() + entry) - int(kPageSize) - int(pointer);
  unsigned count = pointer;
  for (; budget >= 0 && left.used() + count + entry < kFull; budget -= int(entry)) count += entry;
  MoveFront(full, left, count, between, tree.key_length);
  left.Seal(level, tree.number);
  left.changed = true;
  full.Seal(level, tree.number);
  full.changed = true;
  parent.page->Seal(level + 1, tree.number);
  parent.page->changed = true;
}

// Makes room in the last step's page. Its parent has room for one more entry; that was checked on the way down.
DWORD KeyTree::MakeRoom(HeaderPage& header, const IndexDescriptor& index, Tree& tree) {
  Page& full = *Last().page;
  unsigned level = Level(tree), entry = tree.Entry(level);
  unsigned pointer = level ? kPointer : 0;
  Step* parent = depth_ > 1 ? &path_[depth_ - 2] : nullptr;

  if (parent && parent->at > 0) {
    Page* left;
    std::uint32_t position = LoadPointer(*parent->page, tree.PointerOffset(parent->at - 1));
    if (DWORD error = Load(tree, position, level, &left)) return error;
    if (left->used() + entry < kFull) {
      ShiftLeft(tree, *parent, *left, full);
      return kMadeRoom;
    }
  }

  if (!parent && tree.height == kMaxPageLevel) return kIndexTooDeep;
  std::uint32_t new_position = TakeReservePage(header);
  std::uint32_t root_position = parent ? 0 : TakeReservePage(header);
  Page* fresh = nullptr;
  Page* above = nullptr;
  if (new_position && (parent || root_position)) {
    fresh = pool_.New(tree.file, new_position, level, tree.number);
    above = !fresh ? nullptr : parent ? parent->page : pool_.New(tree.file, root_position, level + 1, tree.number);
  }
  // No key has moved yet, so giving back the pages undoes everything. The result tells an empty
  // reserve, which can be refilled, from an error of the file.
  if (!above) {
    bool reserve_empty = !new_position || (!parent && !root_position);
    for (std::uint32_t position : {new_position, root_position}) {
      if (position == 0) continue;
      pool_.Drop(tree.file, position);
      PutReservePage(header, position);
    }
    return reserve_empty ? DWORD{kNoReservePage} : tree.file.last_error();
  }

  // The front half goes to the new page. A full inner page with 8-byte keys has 246 bytes: the
  // budget of 120 allows 11 entries, so 3 + 121 = 124 bytes move, one key goes up and 114 bytes
  // stay.
  unsigned count = pointer;
  for (int budget = int(full.used() / 2) - int(pointer); budget >= 0; budget -= int(entry)) count += entry;
  std::uint8_t link[kPointer + kMaxKeyLength];  // the new page and the key after it
  MoveFront(full, *fresh, count, link + kPointer, tree.key_length);
  fresh->Seal(level, tree.number);
  fresh->changed = true;  // It may have been written back, still empty, to make room for the one above.
  full.Seal(level, tree.number);
  full.changed = true;
  if (!parent) {
    std::uint8_t last[kPointer] = {};
    Append(*above, last, kPointer);
    StorePointer(*above, 1, full.position);
    index.root() = root_position;
    index.height() = static_cast<std::uint8_t>(tree.height + 1);
    header.changed() = HeaderPage::kRootChanged;
  }
  // The new page has the lower keys, so its pointer and the key after it go in front of the
  // pointer to the old page, which stays valid.
  unsigned offset = tree.PointerOffset(parent ? parent->at : 0);
  Insert(*above, offset, link, kPointer + tree.key_length);
  StorePointer(*above, offset, new_position);
  above->Seal(level + 1, tree.number);
  above->changed = true;
  return kMadeRoom;
}

DWORD KeyTree::Delete(HeaderPage& header, const IndexDescriptor& index, const std::uint8_t* key) {
  Tree tree(header, index);
  DWORD status = Descend(tree, key);
  if (status != 1) return status;
  unsigned level = Level(tree);
  Step& found = Last();
  if (level > 0) {  // its predecessor, always in a leaf, takes its place
    // This loads the pages down to the leaf before any key changes, so an error leaves the index
    // as it was.
    if (DWORD error = DescendToEdge(tree, true)) return error;
    Step& leaf = Last();
    if (leaf.count == 0) return kDamagedPage;
    --leaf.at;
    std::memcpy(found.page->at(tree.KeyOffset(level, found.at)), leaf.page->at(tree.KeyOffset(0, leaf.at)),
                tree.key_length);
    found.page->Seal(level, tree.number);
    found.page->changed = true;
  }
  Page& leaf = *Last().page;
  Remove(leaf, tree.KeyOffset(0, Last().at), tree.key_length);
  leaf.Seal(0, tree.number);
  leaf.changed = true;
  return Rebalance(header, index, tree);
}

// Upwards from the leaf that lost a key.
DWORD KeyTree::Rebalance(HeaderPage& header, const IndexDescriptor& index, Tree& tree) {
  // A join takes an entry out of the parent, which may become sparse in turn, so the loop climbs.
  // It ends at a page that is full enough or has no fitting neighbour, or at the root, which may
  // be sparse and goes only when it has no keys.
  for (; Last().page->used() <= kSparse; --depth_) {
    Page& page = *Last().page;
    unsigned level = Level(tree);
    bool empty = page.used() == tree.KeyOffset(level, 0);
    if (depth_ == 1) {
      if (empty) DropRoot(header, index, tree);
      break;
    }
    Step& parent = path_[depth_ - 2];
    auto partner = [&](unsigned pointer, Page** other) {
      return Load(tree, LoadPointer(*parent.page, tree.PointerOffset(pointer)), level, other);
    };
    // An empty page accepts any neighbour, since Merge can hand it one entry when the two do not
    // fit together.
    auto fits = [&](const Page& other) { return empty || other.used() + page.used() + tree.key_length < kPageSize; };
    Page* left = nullptr;
    Page* right = nullptr;
    if (parent.at > 0) {
      if (DWORD error = partner(parent.at - 1, &left)) return error;
      if (!fits(*left)) left = nullptr;
    }
    if (!left && parent.at < parent.count) {
      if (DWORD error = partner(parent.at + 1, &right)) return error;
      if (!fits(*right)) right = nullptr;
    }
    if (!left && !right) break;
    Page& gone = left ? page : *right;
    if (Merge(tree, parent, left ? parent.at - 1 : parent.at, left ? *left : page, gone, level)) {
      std::uint32_t position = gone.position;
      pool_.Drop(tree.file, position);
      PutReservePage(header, position);
    }
  }
  return 1;
}

// A leaf without keys leaves an empty tree, with root 0. An inner root without keys still has one
// pointer, and the page under it becomes the root.
void KeyTree::DropRoot(HeaderPage& header, const IndexDescriptor& index, Tree& tree) {
  if (tree.height == 0) {
    index.root() = 0;
  } else {
    index.root() = LoadPointer(*Last().page, 1);
    index.height() = static_cast<std::uint8_t>(tree.height - 1);
  }
  header.changed() = HeaderPage::kRootChanged;
  pool_.Drop(tree.file, tree.root);
  PutReservePage(header, tree.root);
}

// Either both pages and the separator fit into the left one, or the empty page gets one entry from
// the other by way of the parent. With 50-byte keys an empty leaf beside one of 251 bytes would
// need 251 + 1 + 50 = 302, so they end with 51 and 201 bytes.
bool KeyTree::Merge(const Tree& tree, Step& parent, unsigned left_pointer, Page& left, Page& right, unsigned level) {
  unsigned entry = tree.Entry(level), pointer = level ? kPointer : 0;
  unsigned between_offset = tree.KeyOffset(level + 1, left_pointer);
  std::uint8_t* between = parent.page->at(between_offset);
  bool merged = left.used() + right.used() + tree.key_length < kPageSize;
  if (merged) {
    Append(left, between, tree.key_length);
    Append(left, right.at(1), right.used() - 1);
    // Takes out the separator and the pointer behind it, which led to the right page.
    Remove(*parent.page, between_offset, tree.Entry(level + 1));
  } else if (right.used() == tree.KeyOffset(level, 0)) {  // it is empty: one entry of the left page goes over
    std::uint8_t moved[kPointer + kMaxKeyLength];
    // Between inner pages the last pointer of the left one goes over too, in front of the
    // separator and the right page's only pointer.
    std::memcpy(moved, left.at(left.used() - pointer), pointer);
    std::memcpy(moved + pointer, between, tree.key_length);
    Insert(right, 1, moved, entry);
    std::memcpy(between, left.at(left.used() - entry), tree.key_length);
    SetUsed(left, left.used() - entry);
  } else {
    Append(left, between, tree.key_length);
    MoveFront(right, left, pointer, between, tree.key_length);
  }
  left.Seal(level, tree.number);
  left.changed = true;
  if (!merged) {
    right.Seal(level, tree.number);
    right.changed = true;
  }
  parent.page->Seal(level + 1, tree.number);
  parent.page->changed = true;
  return merged;
}

}  // namespace core
