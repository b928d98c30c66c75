// A list of any length that loads only the blocks that are looked at.
//
//   head            cursor                   tail
//   [a a a] - [b b] . . . [m m m m] - [n] . . . [z z]       -  joined   . . .  a gap, read when somebody walks into it
//
//   RowPlace place{model.Last()};
//   model.Move(place, -20);
//   model.RowText(*place.node, place.offset);
//
// Used by the windows' thread only. Its functions return null when there is no such block or it can't be read; a gap
// stays a gap then, and is tried again.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "uikit/lists/row_array.h"

namespace uikit {

struct RowPlace {
  RowArray* node = nullptr;
  int offset = 0;

  explicit operator bool() const { return node; }
  bool operator==(const RowPlace&) const = default;
};

class ListModel {
 public:
  ListModel() = default;
  virtual ~ListModel();
  ListModel(const ListModel&) = delete;
  ListModel& operator=(const ListModel&) = delete;

  // What a list box calls around its use of the model.
  virtual void BeginUse(HWND) {}
  virtual void EndUse() {}
  virtual bool ContinueLoading() { return true; }  // asked while a block is read; false stops that
  // What a row is found and sorted by, and what a list box shows of it: columns with tabs between them.
  virtual std::string RowName(const RowArray&, int) const { return {}; }
  virtual std::string RowText(const RowArray& node, int row) const { return RowName(node, row); }

  RowArray* First();
  RowArray* Last();
  RowArray* Next(RowArray* node);
  RowArray* Prev(RowArray* node);
  // Returns the block of a row's key or of a text; failing that the next block, or else the last. `refresh` reloads it.
  RowArray* Find(std::string_view key, bool is_text, bool refresh = false);
  RowArray* FindText(std::string_view text) { return Find(text, true); }
  // From the node on, or from the end, to the first block that doesn't lie before the key (backward: behind it).
  RowArray* Seek(RowArray* node, std::string_view key, bool forward, bool is_text);

  int Move(RowPlace& place, int delta);  // Returns how many of the rows lay beyond the list's end.

  // The row that a list box shows at its index 0.
  bool SetCursor(RowPlace place);  // Returns whether the cursor changed.
  void ResetCursor() { cursor_ = {}; }
  const RowPlace& cursor() const { return cursor_; }
  RowPlace RowAt(int list_index);

  RowPlace RowAtScrollPos(int min, int max, int pos);  // among the loaded rows

  int row_count() const { return row_count_; }  // of those that are loaded
  RowArray* head() const { return head_; }
  RowArray* tail() const { return tail_; }
  bool IsFullyLoaded() const;
  unsigned generation() const { return generation_; }  // It changes whenever blocks or rows are added or removed.

  void Clear();
  void Trim(int keep_rows, RowPlace from);  // only so many rows from there on stay

  // A search for the next matching row after a place, or after the prefix's place. `cancelled` is called with each
  // text.
  struct Search {
    std::string prefix;  // what all matches begin with
    std::function<bool(const std::string&text)> matches, cancelled;
  };
  RowPlace SearchNext(const Search& search, RowPlace from);

  // While a Hold lives, no rows are dropped: Clear is deferred until it ends, and Trim does nothing. A search that
  // processes messages needs this.
  class Hold {
   public:
    explicit Hold(ListModel& model) : model_(model) { model.held_++; }
    ~Hold() {
      if (--model_.held_ == 0 && model_.clear_later_) model_.Clear();
    }
    Hold(const Hold&) = delete;
    Hold& operator=(const Hold&) = delete;

   private:
    ListModel& model_;
  };
  bool IsHeld() const { return held_ > 0; }

 protected:
  virtual std::unique_ptr<RowArray> NewNode() = 0;
  // Called when a block was reloaded, to carry state over from the old one.
  virtual void MergeNodes(RowArray&, const RowArray&) {}
  virtual void Changed() {}  // rows were loaded or removed
  // 0 to 25; -1: the list has no index by letters.
  virtual int LetterOfKey(std::string_view, bool) const { return -1; }
  virtual int LetterOfNode(const RowArray&) const { return -1; }
  virtual int ComparePrefix(std::string_view, std::string_view) const { return 0; }

 private:
  using Result = RowArray::Result;

  static int Compare(const RowArray& node, std::string_view key, bool is_text);
  template <typename Load>
  Result LoadBehind(RowArray* prev, Load load);
  void Insert(std::unique_ptr<RowArray> fresh, RowArray* prev);
  void Unlink(RowArray* node);
  void EnterLetter(RowArray* node);
  RowArray* NodeBefore(std::string_view key, bool is_text) const;

  RowArray *head_ = nullptr, *tail_ = nullptr;
  RowPlace cursor_;
  bool known_empty_ = false;
  int row_count_ = 0;
  unsigned generation_ = 0;
  std::array<RowArray*, 26> letters_{};  // the first loaded block of each
  int held_ = 0;
  bool clear_later_ = false;
  RowPlace* searching_ = nullptr;  // where a search stands
};

}  // namespace uikit
