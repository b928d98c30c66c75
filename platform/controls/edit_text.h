// What an edit control holds, without its window: the text, the selection and the steps that can be undone.
//
// Positions count characters; a line's end is CR LF, which counts two and is never split.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct TextRange {
  size_t begin = 0, end = 0;
  bool Empty() const { return begin == end; }
  size_t Length() const { return end - begin; }
  bool operator==(const TextRange&) const = default;
};

class EditText {
 public:
  const std::string& Text() const { return text_; }
  size_t Size() const { return text_.size(); }
  void SetText(std::string text);  // Also clears the undo history.

  // The selection lies between the anchor, which stays, and the caret, which moves.
  size_t Anchor() const { return anchor_; }
  size_t Caret() const { return caret_; }
  TextRange Selection() const { return {std::min(anchor_, caret_), std::max(anchor_, caret_)}; }
  std::string_view SelectedText() const;
  void Select(size_t anchor, size_t caret);
  void MoveTo(size_t position, bool extend) { Select(extend ? anchor_ : position, position); }

  size_t Next(size_t position) const;
  size_t Previous(size_t position) const;
  size_t NextWord(size_t position) const;      // where the next word starts
  size_t PreviousWord(size_t position) const;  // where this word or the one before it starts
  TextRange WordAt(size_t position) const;     // what a double click selects

  // Puts the text in the selection's place and the caret behind it. Characters typed one after another, and ones
  // deleted so, make one step.
  enum class Step { kTyping, kDeleting, kOther, kFinal };  // kFinal can't be undone
  void Replace(std::string_view text, Step step);

  bool CanUndo() const { return done_ > 0; }
  bool CanRedo() const { return done_ < steps_.size(); }
  bool Undo();
  bool Redo();
  void ForgetSteps();

 private:
  struct Change {
    Step step;
    size_t position;
    std::string removed, inserted;
    size_t anchor, caret;  // the selection before the step
  };
  size_t OffLineEnd(size_t position) const;  // Moves a position that is inside a CR LF out of it.

  std::string text_;
  size_t anchor_ = 0, caret_ = 0;
  std::vector<Change> steps_;
  size_t done_ = 0;  // the number of steps in effect; later ones were undone
};
