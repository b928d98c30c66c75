// Finds and replaces in a text. A search begins at a place, wraps around once and ends where it began.
//
//   TextSearch search(text, {.find = "colour"}, caret);
//   while (auto match = search.FindNext()) ...
//
// The search follows edits of the text, which must outlive it. A match never spans a line end, a tab or an object on a
// line of its own.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mailapp/editor/model/text_model.h"

namespace mailapp {

struct SearchOptions {
  std::string find;
  std::string replacement = {};
  bool down = true;
  bool match_case = false;
  bool whole_word = false;

  bool operator==(const SearchOptions&) const = default;
};

struct TextMatch {
  TextRange range;
  bool is_replaceable = false;  // It is the writer's own text: not quoted, and in no guarded section.
};

class TextSearch : private TextObserver {
 public:
  TextSearch(TextModel& text, SearchOptions options, TextOffset start);
  ~TextSearch() override;
  TextSearch(const TextSearch&) = delete;
  TextSearch& operator=(const TextSearch&) = delete;

  const SearchOptions& options() const { return options_; }
  std::optional<TextMatch> FindNext();  // None once the search is back at its start.

  // Puts the replacement in place of the range, as one undo step, and returns where it stands. The search goes on
  // behind it.
  TextRange Replace(TextRange range);
  // Replaces `first`, if that is given and replaceable, and every further replaceable match, all as one undo step.
  // Returns the last replacement.
  std::optional<TextRange> ReplaceAll(std::optional<TextMatch> first = {});

 private:
  void OnTextChanged(const TextChange& change) override;
  std::optional<TextMatch> FindDown();
  std::optional<TextMatch> FindUp();

  TextModel& text_;
  SearchOptions options_;
  TextOffset start_, next_;
  bool wrapped_ = false;
};

// The first match that begins in the range. The direction and the replacement of the options don't matter.
std::optional<TextMatch> FindInModel(const TextModel& text, const SearchOptions& options,
                                     TextRange starts = kWholeText);

}  // namespace mailapp
