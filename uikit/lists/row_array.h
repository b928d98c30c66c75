// A block of a long list: the rows whose keys count as one, read from an index of a file at once.
//
//   file's index   a1 a2 | b1 b2 b3 | c1 | d1 ...
//                  block   block      not read yet
//
// ListModel keeps the blocks in the order of the list and reads them when somebody looks there. A derived class says
// which index it is and what a key's row looks like. One index can be read through several cursors, each in a range of
// its own: the block then has the keys of all ranges, or with kIntersection those that stand in each.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/records/indexed_file.h"
#include "uikit/namespace.h"

namespace uikit {

class RowArray {
 public:
  enum Flag : std::uint16_t {
    kJoinedForward = 0x01,   // nothing lies between this block and the next one; behind the last: the list ends
    kJoinedBackward = 0x02,  // the same towards the start
    kReversed = 0x20,        // the list begins with the index's last key
    kSeparate = 0x100,       // equal keys of several cursors are rows of their own
    kIntersection = 0x200,
  };
  enum class Result { kRows, kEnd, kFailed };  // kFailed: also when the read was stopped before the first row

  explicit RowArray(unsigned flags = 0) : flags_(std::uint16_t(flags)) {}
  virtual ~RowArray() = default;
  RowArray(const RowArray&) = delete;
  RowArray& operator=(const RowArray&) = delete;

  bool Is(unsigned flag) const { return flags_ & flag; }
  RowArray* next() const { return next_; }  // the next loaded block
  RowArray* prev() const { return prev_; }
  int count() const { return int(keys_.size()); }
  const std::string& key(int row) const { return keys_[size_t(row)]; }

  Result LoadFirst() { return LoadEnd(!Is(kReversed)); }
  Result LoadLast() { return LoadEnd(Is(kReversed)); }
  Result LoadAfter(const RowArray& other) { return LoadBeside(other, !Is(kReversed)); }
  Result LoadBefore(const RowArray& other) { return LoadBeside(other, Is(kReversed)); }
  // The block of a row's key or of a text, or the one that follows in the list.
  virtual Result LoadAt(std::string_view key, bool is_text);

  virtual void RemoveAt(int row) { keys_.erase(keys_.begin() + row); }
  virtual void Clear() { keys_.clear(); }

  // Both in the order of the list: negative when the first comes first.
  virtual int CompareRecords(std::string_view a, std::string_view b) const = 0;
  virtual int CompareKeyText(std::string_view text) const = 0;  // Compares the block's first key with the text.

 protected:
  // Compares two keys as the index orders them. With several cursors, what tells their ranges apart doesn't count.
  virtual int CompareKeys(std::string_view a, std::string_view b) const;
  virtual bool Yield() { return true; }  // asked now and then; false stops the read
  virtual core::IndexedFile* File() const = 0;
  virtual unsigned IndexNumber() const = 0;
  virtual size_t RecordSize() const = 0;  // of a key

  // One step through the index. A list that has rows of its own besides those of the file merges their keys in here.
  enum class Step { kNext, kPrev, kSeek, kFirst, kLast };
  virtual core::IndexedFile::KeyResult FindKey(Step step, std::string& key);

  virtual int KeyCount() const { return 1; }  // Returns the number of cursors.
  // Where a cursor's range begins and ends in the index; false: with the index itself.
  virtual bool PrepareFirst(std::string&, int) const { return false; }
  virtual bool PrepareLast(std::string&, int) const { return false; }
  // The lowest or highest key that belongs to the same block.
  virtual void SetRangeKey(std::string& key, int cursor, bool lowest) const = 0;
  // The same for the block of a row's key or of a text.
  virtual void MakeKey(std::string_view from, bool is_text, std::string& key, int cursor, bool lowest) const = 0;
  virtual void MoveToRange(std::string&, int) const {}  // Turns the key into the same one of another cursor.

  // Returns true to skip the key. Setting the last argument also skips all later keys.
  virtual bool Reject(const std::string&, int, bool*) const { return false; }
  // Where an accepted row's key goes, and how many rows it makes.
  struct Place {
    int row = 0, copies = 1;
  };
  virtual std::optional<Place> PlaceRecord(const std::string& key) = 0;
  virtual void OnBlockRead() {}

 private:
  friend class ListModel;

  struct Cursor {
    std::string key;
    bool found = false;
  };
  using Cursors = std::vector<Cursor>;

  Result LoadEnd(bool forward);
  Result LoadBeside(const RowArray& other, bool forward);
  Result ReadBlock(Cursors& cursors, bool forward, bool at_start);
  bool Collect(Cursors& cursors, const std::string& block);
  bool Move(Cursor& cursor, int index, Step step);
  bool MoveAll(Cursors& cursors, Step step, bool forward);
  bool Meet(Cursors& cursors, bool forward);
  int Best(const Cursors& cursors, bool first) const;

  std::uint16_t flags_;
  RowArray *next_ = nullptr, *prev_ = nullptr;
  std::vector<std::string> keys_;
  bool stopped_ = false;
  unsigned read_ = 0;
};

}  // namespace uikit
