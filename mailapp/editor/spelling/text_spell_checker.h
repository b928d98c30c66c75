// Applies a spell checker to a text model: finds its errors, marks them, and carries out the corrections.
//
// It observes the text, and so knows what was changed since the last check. Only the writer's own text is checked.
// Corrections, and changes of the 'Ignore All' list and the dictionaries, can be undone with the text's undo log, which
// must not be used after the checker has ended.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mailapp/editor/model/text_model.h"
#include "mailapp/editor/spelling/autocorrect.h"
#include "mailapp/editor/spelling/spell_checker.h"

namespace mailapp {

struct TextError {
  TextRange range;
  SpellErrorKind kind = SpellErrorKind::kOther;
  LanguageId language = kAnyLanguage;
  std::string word;
  std::string correction;     // For the kinds that have only one.
  std::string before, after;  // Its context.
  bool is_ignored = false;    // The user has chosen to ignore this one.
  bool in_subject = false;    // The range is one of the subject line.

  // Whether the error is a word that is wrong wherever it stands.
  bool IsWrongEverywhere() const;
};
TextError MakeTextError(std::string_view characters, const SpellError& error, LanguageId language);

class TextSpellChecker : public SpellChecker, private TextObserver {
 public:
  explicit TextSpellChecker(TextModel& text);  // The text must outlive it.
  ~TextSpellChecker() override;

  TextModel& text() const { return text_; }
  LanguageId LanguageOr(LanguageId language) const {
    return language == kLanguageNotSet ? options().language : language;
  }

  // Calls `found` for the errors that begin in the range, until it returns false. The range should begin with a word.
  struct Scan {
    bool with_signature = false;  // Whatever the options say.
    bool sentence_starts = false;
    unsigned progress_title = 0;  // For the box that a long range gets.
    std::function<void(LanguageId)> on_missing_dictionary = {};
  };
  // Returns how far it came: the end of the range, unless it was stopped by `found` or by the user.
  TextOffset ForEachError(TextRange range, const Scan& scan, const std::function<bool(TextError)>& found);
  // The error that has exactly this range, if it still is one.
  std::optional<TextError> RecheckError(TextRange range);
  // From the blank before the range to the blank after it, and as many words further each way.
  TextRange WidenToWords(TextRange range, int further = 0) const;

  // Marking. With AutoSpell off, the first only removes the marks of errors and the second does nothing.
  void MarkWholeText();
  // Checks what has changed. A wrong word that the caret is in or just behind is still being typed, and waits.
  void CheckSpanNow(std::optional<TextOffset> caret);

  // Corrects the word before a character that was just typed. Returns true when Caps Lock should go off.
  bool AutocorrectBefore(TextOffset typed, bool caps_lock);

  // Corrections. An empty replacement takes the spaces before the word with it. Returns the new text's range.
  TextRange Replace(TextRange range, std::string_view replacement);
  // Likewise, but a replacement that is unknown too counts as ignored: the user wants it so.
  TextRange Change(TextRange range, std::string_view replacement);
  // Replaces every occurrence in text of the error's language, keeping an initial capital.
  void ChangeAll(const TextError& error, std::string_view replacement);
  void Ignore(TextRange range);
  void IgnoreAll(const std::string& word);
  // Returns false after telling the user that it failed.
  bool AddToDictionary(const std::string& word, DictionaryId id);

  std::vector<std::string> FillSuggestions(const TextError& error, std::size_t most);
  bool StillWrongAfter(const TextError& error, std::string_view replacement);

 private:
  struct Run {
    TextRange range;
    LanguageId language = kAnyLanguage;
    bool is_checked = false;
  };

  void OnTextChanged(const TextChange& change) override;
  void RecheckWord(std::string_view word) override;
  Run RunOf(const TextRecord& record, bool with_signature) const;
  Run NextRun(TextRange range, bool with_signature) const;
  TextRange WithContext(const Run& run, bool with_signature) const;
  bool BeginsSentence(TextOffset context_start) const;
  bool CheckRun(const Run& run, const Scan& scan, const std::function<bool(TextError)>& found);
  void MarkRange(TextRange range, std::optional<TextOffset> caret, unsigned progress_title);
  void AddUndoAction(std::function<void(bool redo)> action, std::optional<TextOffset> caret = {});

  TextModel& text_;
  std::optional<TextRange> unchecked_;
  Autocorrector autocorrector_;
  bool is_marking_ = false;  // The progress box lets messages through.
};

// The places of a word in a string, as a whole word in any case.
std::vector<TextRange> FindWholeWords(std::string_view characters, std::string_view word);
// What Change All puts in place of one occurrence of the word.
std::string ReplacementFor(std::string_view occurrence, std::string_view word, std::string_view replacement);

}  // namespace mailapp
