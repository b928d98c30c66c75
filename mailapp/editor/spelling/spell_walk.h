// The way of the spelling dialog through a writer's text, from error to error. It follows the edits of the text.
#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>

#include "mailapp/editor/spelling/text_spell_checker.h"

namespace mailapp {

class SpellWalk : private TextObserver {
 public:
  struct Plan {
    // From the start to the end of the text, then the subject line, then the text up to the start.
    TextOffset start = 0;
    std::optional<TextRange> selection = {};  // Only this instead, and even if it is signature text.
    bool subject_only = false;
    bool show_ignored = false;                  // Stops at ignored errors too.
    bool before_posting = false;                // Reports a missing dictionary only once in a session.
    std::function<std::string()> subject = {};  // Gives the subject line, if that is to be checked.
  };
  SpellWalk(TextSpellChecker& checker, Plan plan);
  ~SpellWalk() override;
  SpellWalk(const SpellWalk&) = delete;
  SpellWalk& operator=(const SpellWalk&) = delete;

  // None when the walk is over, or the user has cancelled it.
  std::optional<TextError> FindNextWalkError();
  bool found_any() const { return found_any_; }
  bool was_cancelled() const { return was_cancelled_; }
  // A range of the subject line was replaced by that many characters.
  void AdjustSubject(TextRange range, std::size_t inserted);

 private:
  // What is left of one stretch of the way.
  struct Leg {
    TextRange range;
    bool is_subject = false;
  };

  void OnTextChanged(const TextChange& change) override;
  std::optional<TextError> FindInText(TextRange range);
  std::optional<TextError> FindInSubject(TextOffset from);
  void ReportMissingDictionary(LanguageId language);

  TextSpellChecker& checker_;
  Plan plan_;
  std::deque<Leg> legs_;
  std::set<LanguageId> reported_;
  bool found_any_ = false, was_cancelled_ = false;
};

}  // namespace mailapp
