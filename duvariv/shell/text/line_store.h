// The text of a log or of a conversation: its last 20,000 lines. Any thread may write and read.
//
// Lines are counted from the first one that was ever written, so a line keeps its number when older ones go.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>

#include "duvariv/namespace.h"

namespace duvariv {

struct TextPlace {
  std::int64_t line = 0;
  std::size_t column = 0;
  auto operator<=>(const TextPlace&) const = default;
};

class LineStore {
 public:
  static constexpr std::size_t kMostLines = 20'000;
  static constexpr std::size_t kLongestLine = 1'000;  // longer ones are broken

  // LF ends a line and a form feed a page; tabs become blanks, and other control characters are dropped.
  void PutText(std::string_view text);
  void MarkEndOfSession();
  // For a writer that lays its lines out itself. Unless `form` is empty, it stands for the whole line and its end in
  // GetText.
  void SetLastLine(std::string_view text);
  void FinishLastLine(std::string_view text, std::string form);

  // The last line is the one that is being written; it may be empty.
  struct Extent {
    std::int64_t first = 0, last = 0;
    std::size_t widest = 0;  // of all that were ever written
  };
  Extent extent() const;
  std::string GetLine(std::int64_t number) const;  // "" for one that is gone
  // The text with CR LF at the ends of its lines, as a file or the clipboard takes it.
  std::string GetText(TextPlace from = {}, TextPlace to = {INT64_MAX, 0}) const;

  // Called on the writing thread at the first change since TakeChange; it must not use this object.
  void SetChangeNotice(std::function<void()> notice);
  bool TakeChange();

 private:
  struct Line {
    std::string text, form;
    bool ends_page = false;
  };

  void Put(std::string_view text);
  void Replace(std::string_view text);
  void EndLine();
  void NoteChange();

  mutable std::mutex mutex_;
  std::deque<Line> lines_{1};
  std::int64_t first_ = 0;
  std::size_t widest_ = 0;
  bool is_changed_ = false;
  std::function<void()> notice_;
};

}  // namespace duvariv
