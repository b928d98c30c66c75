/*
 * Fills a RowArray with one block of rows by walking one or more cursors through an index. Each
 * loader clears the old rows, takes a read lock that lasts until it returns, and places the
 * cursors at an end, beside another block or at a key. ReadBlock then picks the nearest key in the
 * reading direction and goes to the start of its block, and Collect merges the cursors' keys from
 * the lowest up. The virtual methods decide the ranges, the rejected keys and where a row goes.
 */
#include "uikit/lists/row_array.h"

#include <algorithm>
#include <compare>

namespace uikit {

using core::IndexedFile;

// Keys are numbers with their lowest byte first.
int RowArray::CompareKeys(std::string_view a, std::string_view b) const {
  // Read from the back: bytes 02 01 are 258 and FF 00 are 255, so the second key comes first. The
  // cast to BYTE keeps values from 0x80 up above the smaller ones where char is signed.
  const auto order = std::lexicographical_compare_three_way(a.rbegin(), a.rend(), b.rbegin(), b.rend(),
                                                            [](char x, char y) { return BYTE(x) <=> BYTE(y); });
  return order < 0 ? -1 : order > 0;
}

// The cursor whose key comes first, or last; -1 when none has one.
int RowArray::Best(const Cursors& cursors, bool first) const {
  int best = -1;
  for (int i = 0; i < int(cursors.size()); i++) {
    if (!cursors[i].found) continue;
    const int order = best < 0 ? 0 : CompareKeys(cursors[i].key, cursors[best].key);
    // Strict comparisons, so of equal keys the cursor with the lower index wins.
    if (best < 0 || (first ? order < 0 : order > 0)) best = i;
  }
  return best;
}

IndexedFile::KeyResult RowArray::FindKey(Step step, std::string& key) {
  switch (step) {
    case Step::kNext:
      return File()->NextKey(IndexNumber(), key);
    case Step::kPrev:
      return File()->PrevKey(IndexNumber(), key);
    case Step::kFirst:
      return File()->FirstKey(IndexNumber(), key);
    case Step::kLast:
      return File()->LastKey(IndexNumber(), key);
    case Step::kSeek:
      break;
  }
  return File()->SeekKey(IndexNumber(), key);
}

// To the next key that isn't rejected. False when the file can't be read.
bool RowArray::Move(Cursor& cursor, int index, Step step) {
  // Stays false on a failure, at the end of the index and when Reject stops the cursor. Only the
  // failure returns false; running out of keys is a normal result.
  cursor.found = false;
  for (;;) {
    const auto result = FindKey(step, cursor.key);
    if (result == IndexedFile::KeyResult::kFailed) return false;
    if (result == IndexedFile::KeyResult::kNone) return true;
    bool stop = false;
    if (!Reject(cursor.key, index, &stop)) {
      cursor.found = !stop;
      return true;
    }
    if (stop) return true;
    // Seeking again would find the same rejected key.
    if (step == Step::kSeek) step = Step::kNext;
  }
}

bool RowArray::MoveAll(Cursors& cursors, Step step, bool forward) {
  for (size_t i = 0; i < cursors.size(); i++)
    if (!Move(cursors[i], int(i), step)) return false;
  return Meet(cursors, forward);
}

// For an intersection: moves the cursors on until all stand on one key.
bool RowArray::Meet(Cursors& cursors, bool forward) {
  if (!Is(kIntersection) || cursors.size() < 2) return true;
  for (;;) {
    // Once a cursor has run out, no further key can stand in all ranges, so the others are ended
    // too.
    if (std::ranges::any_of(cursors, [](const Cursor& cursor) { return !cursor.found; })) {
      for (Cursor& cursor : cursors) cursor.found = false;
      return true;
    }
    // Forwards the highest key is the farthest, backwards the lowest. Take cursors with keys 3, 7
    // and 5, 7: they start at 3 and 5, the first seeks 5 and lands on 7, the second then seeks 7,
    // and the next round finds them together.
    const int farthest = Best(cursors, !forward);
    const std::string target = cursors[farthest].key;
    bool met = true;
    for (int i = 0; i < int(cursors.size()); i++) {
      if (i == farthest || CompareKeys(cursors[i].key, target) == 0) continue;
      met = false;
      cursors[i].key = target;
      MoveToRange(cursors[i].key, i);
      if (!Move(cursors[i], i, Step::kSeek)) return false;
      // A seek lands on the target or beyond it, which is the wrong side when going backwards.
      // With keys 3 and 8 and target 5 it finds 8; the step back from 5 then gives 3.
      if (forward || (cursors[i].found && CompareKeys(cursors[i].key, target) == 0)) continue;
      cursors[i].key = target;
      MoveToRange(cursors[i].key, i);
      if (!Move(cursors[i], i, Step::kPrev)) return false;
    }
    if (met) return true;
  }
}

RowArray::Result RowArray::LoadEnd(bool forward) {
  Clear();
  if (!File()) return Result::kEnd;
  const core::FileReadLock lock(*File());
  if (!lock) return Result::kFailed;
  Cursors cursors(size_t(KeyCount()), {std::string(RecordSize(), '\0')});
  bool prepared = !cursors.empty();
  for (int i = 0; i < int(cursors.size()); i++)
    prepared = prepared && (forward ? PrepareFirst(cursors[i].key, i) : PrepareLast(cursors[i].key, i));
  // If even one cursor has no range of its own, a single cursor reads from the end of the whole
  // index.
  if (!prepared) {
    cursors.resize(1);
    const auto result = FindKey(forward ? Step::kFirst : Step::kLast, cursors[0].key);
    if (result == IndexedFile::KeyResult::kFailed) return Result::kFailed;
    if (result == IndexedFile::KeyResult::kNone) return Result::kEnd;
    bool stop = false;
    // FindKey doesn't filter, so the key at the very end is checked here before Move goes on from
    // it.
    if (!Reject(cursors[0].key, 0, &stop))
      cursors[0].found = !stop;
    else if (!stop && !Move(cursors[0], 0, forward ? Step::kNext : Step::kPrev))
      return Result::kFailed;
  } else if (!MoveAll(cursors, forward ? Step::kNext : Step::kPrev, forward)) {
    return Result::kFailed;
  }
  return ReadBlock(cursors, forward, false);
}

RowArray::Result RowArray::LoadBeside(const RowArray& other, bool forward) {
  Clear();
  if (!File() || !other.count()) return Result::kEnd;
  const core::FileReadLock lock(*File());
  if (!lock) return Result::kFailed;
  Cursors cursors(size_t(KeyCount()), {forward ? other.keys_.back() : other.keys_.front()});
  // Starts from the far edge of the other block, so that the step leaves all its keys behind, not
  // just the last one loaded.
  for (int i = 0; i < int(cursors.size()); i++) SetRangeKey(cursors[i].key, i, !forward);
  if (!MoveAll(cursors, forward ? Step::kNext : Step::kPrev, forward)) return Result::kFailed;
  return ReadBlock(cursors, forward, forward);
}

RowArray::Result RowArray::LoadAt(std::string_view key, bool is_text) {
  Clear();
  if (!File()) return Result::kEnd;
  const core::FileReadLock lock(*File());
  if (!lock) return Result::kFailed;
  const bool forward = !Is(kReversed);
  Cursors cursors(size_t(KeyCount()), {std::string(RecordSize(), '\0')});
  for (int i = 0; i < int(cursors.size()); i++) MakeKey(key, is_text, cursors[i].key, i, forward);
  // A key that is exactly the range's bound belongs to it, so backwards the step begins one behind.
  for (int i = 0; i < int(cursors.size()); i++) {
    // Kept because Move overwrites the cursor's key, and the step back has to start from the
    // bound.
    const std::string bound = cursors[i].key;
    if (!Move(cursors[i], i, Step::kSeek)) return Result::kFailed;
    if (forward || (cursors[i].found && cursors[i].key == bound)) continue;
    cursors[i].key = bound;
    if (!Move(cursors[i], i, Step::kPrev)) return Result::kFailed;
  }
  if (!Meet(cursors, forward)) return Result::kFailed;
  return ReadBlock(cursors, forward, false);
}

// Reads on in the given direction until a block has rows. `at_start`: the cursors stand at the block's first keys.
RowArray::Result RowArray::ReadBlock(Cursors& cursors, bool forward, bool at_start) {
  stopped_ = false;
  read_ = 0;
  for (;;) {
    const int best = Best(cursors, forward);
    if (best < 0) return Result::kEnd;
    const std::string block = cursors[best].key;
    // The cursors may stand anywhere in the block, going backwards even at its last key, but
    // Collect reads upwards. All of them are therefore set to its lowest key first.
    if (!at_start) {
      for (int i = 0; i < int(cursors.size()); i++) {
        cursors[i].key = block;
        SetRangeKey(cursors[i].key, i, true);
      }
      if (!MoveAll(cursors, Step::kSeek, true)) return Result::kFailed;
    }
    const bool ok = Collect(cursors, block);
    // Asked before the failure: rows read until an error or a stop are kept and count as a result.
    if (count()) {
      OnBlockRead();
      return Result::kRows;
    }
    if (!ok || stopped_) return Result::kFailed;
    at_start = forward;  // the cursors have gone on to the next block
    if (forward) continue;
    // Collect has left the cursors behind this empty block, so they return to its lowest key and
    // step back from there.
    for (int i = 0; i < int(cursors.size()); i++) {
      cursors[i].key = block;
      SetRangeKey(cursors[i].key, i, true);
    }
    if (!MoveAll(cursors, Step::kPrev, false)) return Result::kFailed;
  }
}

bool RowArray::Collect(Cursors& cursors, const std::string& block) {
  for (;;) {
    const int best = Best(cursors, true);
    // The cursors now stand on the first keys after the block, which ReadBlock relies on when it
    // goes on forwards.
    if (best < 0 || CompareRecords(cursors[best].key, block) != 0) return true;
    // A copy, since moving the cursor changes its key while the others are still compared with it.
    const std::string key = cursors[best].key;
    // read_ runs on across empty blocks, so a long search without rows can be stopped as well. The
    // stop returns true, and ReadBlock recognises it by stopped_.
    if (++read_ % 256 == 0 && !Yield()) {
      stopped_ = true;
      return true;
    }
    if (const std::optional<Place> place = PlaceRecord(key)) {
      // A row past the end appends.
      const int row = std::clamp(place->row, 0, count());
      keys_.insert(keys_.begin() + row, size_t(place->copies), key);
    }
    for (int i = 0; i < int(cursors.size()); i++) {
      // Cursors on the same key move on together, so that it makes one row: 4, 6 and 4, 5 give 4,
      // 5, 6. With kSeparate they give 4, 4, 5, 6.
      const bool same = i == best || (!Is(kSeparate) && cursors[i].found && CompareKeys(cursors[i].key, key) == 0);
      if (same && !Move(cursors[i], i, Step::kNext)) return false;
    }
    if (!Meet(cursors, true)) return false;
  }
}

}  // namespace uikit
