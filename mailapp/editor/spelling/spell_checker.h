// The spelling service of one text: its options, its 'Ignore All' list, and the errors in a string of one language.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/spelling/skip_rules.h"

namespace mailapp {

class SpellChecker {
 public:
  SpellChecker();
  virtual ~SpellChecker();
  SpellChecker(const SpellChecker&) = delete;
  SpellChecker& operator=(const SpellChecker&) = delete;

  SpellOptions& options() { return options_; }
  const SpellOptions& options() const { return options_; }
  WordList& ignore_list() { return ignore_list_; }

  // Returns false when the language has no dictionary; then no language is active, and no error is found.
  bool SelectLanguage(LanguageId language);
  LanguageId language() const { return language_; }  // kAnyLanguage when none is active.

  std::optional<SpellError> FindNextError(std::string_view text, outside::Stretch stretch) const;
  std::vector<std::string> GetSuggestions(std::string_view word, std::size_t most) const;

  // Whether the marks in its text may be out of date.
  bool NeedsRecheck() const { return options_.auto_spell && dictionaries_changed_; }
  // Tells the checkers that use the dictionary, or without one all of them, that they need a recheck.
  static void MarkCheckersForDictionary(std::optional<DictionaryId> id);
  // Has every checker that uses the dictionary look at a word again that was added to it or deleted from it.
  static void RecheckWordInAllTexts(std::string_view word, DictionaryId id);

 protected:
  virtual void RecheckWord(std::string_view) {}
  void NoteRechecked() { dictionaries_changed_ = false; }

 private:
  outside::Proofreader MakeProofreader() const;
  bool IsOwnWord(std::string_view word) const;

  SpellOptions options_;
  WordList ignore_list_;
  LanguageId language_ = kAnyLanguage;
  bool dictionaries_changed_ = true;
};

}  // namespace mailapp
