/*
 * Holds the text model of an edit control: moving by characters and words, and replacing the
 * selection with undo. Edits pass through one replace routine, which records what it removed and
 * inserted before it changes the text. Undo and redo walk that record, so the text must not change
 * without either a new step or a cleared history.
 */
#include "platform/controls/edit_text.h"

#include <algorithm>

#include "platform/base/letters.h"

namespace {

// Beyond this many steps the oldest is dropped, which bounds the history's length.
constexpr size_t kMostSteps = 1000;

enum class Kind { kBlank, kLineEnd, kWord, kSign };

Kind KindOf(char c) {
  if (c == ' ' || c == '\t' || c == char(0xA0)) return Kind::kBlank;
  if (c == '\r' || c == '\n') return Kind::kLineEnd;
  return IsLetter(c) || IsDigit(c) || c == '_' ? Kind::kWord : Kind::kSign;
}

}  // namespace

// Old steps hold positions in the old text, so they can't outlive it.
void EditText::SetText(std::string text) {
  text_ = std::move(text);
  anchor_ = caret_ = 0;
  ForgetSteps();
}

// The view points into text_ and is good until the text changes.
std::string_view EditText::SelectedText() const {
  TextRange range = Selection();
  return std::string_view(text_).substr(range.begin, range.Length());
}

size_t EditText::OffLineEnd(size_t position) const {
  position = std::min(position, text_.size());
  bool inside = position > 0 && position < text_.size() && text_[position - 1] == '\r' && text_[position] == '\n';
  return inside ? position - 1 : position;
}

void EditText::Select(size_t anchor, size_t caret) {
  anchor_ = OffLineEnd(anchor);
  caret_ = OffLineEnd(caret);
}

size_t EditText::Next(size_t position) const {
  if (position >= text_.size()) return text_.size();
  return position + (text_.compare(position, 2, "\r\n") == 0 ? 2 : 1);
}

// From behind a CR LF, one back would be between the two, so OffLineEnd goes on to before the CR.
size_t EditText::Previous(size_t position) const { return position == 0 ? 0 : OffLineEnd(position - 1); }

size_t EditText::NextWord(size_t position) const {
  if (position >= text_.size()) return text_.size();
  Kind kind = KindOf(text_[position]);
  // A line end is a stop of its own, so blanks that begin the next line are not skipped with it.
  if (kind == Kind::kLineEnd) return Next(position);
  while (position < text_.size() && KindOf(text_[position]) == kind) ++position;
  while (position < text_.size() && KindOf(text_[position]) == Kind::kBlank) ++position;
  return position;
}

size_t EditText::PreviousWord(size_t position) const {
  while (position > 0 && KindOf(text_[position - 1]) == Kind::kBlank) --position;
  if (position == 0) return 0;
  Kind kind = KindOf(text_[position - 1]);
  if (kind == Kind::kLineEnd) return Previous(position);
  while (position > 0 && KindOf(text_[position - 1]) == kind) --position;
  return position;
}

TextRange EditText::WordAt(size_t position) const {
  position = OffLineEnd(position);
  // At the end of a line, its last character is used.
  bool at_end = position == text_.size() || KindOf(text_[position]) == Kind::kLineEnd;
  // An empty line has no last character to use and gives an empty range.
  if (at_end && (position == 0 || KindOf(text_[position - 1]) == Kind::kLineEnd)) return {position, position};
  if (at_end) --position;
  TextRange range{position, position};
  Kind kind = KindOf(text_[position]);
  while (range.begin > 0 && KindOf(text_[range.begin - 1]) == kind) --range.begin;
  while (range.end < text_.size() && KindOf(text_[range.end]) == kind) ++range.end;
  if (kind == Kind::kWord)
    while (range.end < text_.size() && KindOf(text_[range.end]) == Kind::kBlank) ++range.end;
  return range;
}

void EditText::Replace(std::string_view text, Step step) {
  TextRange range = Selection();
  if (range.Empty() && text.empty()) return;
  std::string inserted(text);  // the view may lie in our own text
  if (step == Step::kFinal) {
    ForgetSteps();
  } else {
    // A new change cuts off the steps that were undone; they no longer fit the text.
    steps_.resize(done_);
    Change* last = steps_.empty() ? nullptr : &steps_.back();
    bool goes_on = last && last->step == step;
    // Typing joins the last step if the caret is right behind it, but a blank after a non-blank
    // starts a new one: " one two" becomes " one" and " two". As the range is empty here, the
    // early return guarantees that inserted has a first character.
    if (goes_on && step == Step::kTyping && range.Empty() && last->position + last->inserted.size() == range.begin &&
        !(KindOf(last->inserted.back()) != Kind::kBlank && KindOf(inserted.front()) == Kind::kBlank)) {
      last->inserted += inserted;
    } else if (goes_on && step == Step::kDeleting && inserted.empty() && range.end == last->position) {
      // Backspace: the range ends where the last deletion began, so its text goes in front.
      last->removed.insert(0, text_, range.begin, range.Length());
      last->position = range.begin;
    } else if (goes_on && step == Step::kDeleting && inserted.empty() && range.begin == last->position) {
      // Delete: the position stays and the text behind it is added at the end.
      last->removed.append(text_, range.begin, range.Length());
    } else {
      steps_.push_back({step, range.begin, text_.substr(range.begin, range.Length()), inserted, anchor_, caret_});
      if (steps_.size() > kMostSteps) steps_.erase(steps_.begin());
      done_ = steps_.size();
    }
  }
  text_.replace(range.begin, range.Length(), inserted);
  anchor_ = caret_ = range.begin + inserted.size();
}

bool EditText::Undo() {
  if (!CanUndo()) return false;
  // Steps are taken back in reverse order, so the text is as it was right after this one and its
  // position still holds.
  const Change& change = steps_[--done_];
  text_.replace(change.position, change.inserted.size(), change.removed);
  Select(change.anchor, change.caret);
  return true;
}

bool EditText::Redo() {
  if (!CanRedo()) return false;
  const Change& change = steps_[done_++];
  text_.replace(change.position, change.removed.size(), change.inserted);
  anchor_ = caret_ = change.position + change.inserted.size();
  return true;
}

void EditText::ForgetSteps() {
  steps_.clear();
  done_ = 0;
}
