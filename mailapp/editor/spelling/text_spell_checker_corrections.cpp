// What the user does about an error, and what is corrected without asking.
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/spelling/text_spell_checker.h"
#include "outside/speller/casing.h"

namespace mailapp {
namespace {

bool IsWordChar(char c) { return IsLetter(c) || IsDigit(c); }

// Whether the word goes on at that place, coming from the inside in the direction of `step`.
bool GoesOn(std::string_view characters, std::size_t place, int step) {
  // At the start of the string, `at - 1` wraps round to the largest number, so this test catches
  // that end as well. The one for `beyond` does the same.
  if (place >= characters.size()) return false;
  const std::size_t beyond = place + std::size_t(step);
  // An apostrophe belongs to the word only if a letter or digit follows it: "ther" goes on in
  // "ther's" but not in "'ther'".
  return IsWordChar(characters[place]) ||
         (characters[place] == '\'' && beyond < characters.size() && IsWordChar(characters[beyond]));
}

}  // namespace

std::vector<TextRange> FindWholeWords(std::string_view characters, std::string_view word) {
  std::vector<TextRange> places;
  if (word.empty()) return places;
  // The places are found in the small copy but used in the original, so InSmall must keep the
  // length.
  const std::string small = outside::InSmall(characters), wanted = outside::InSmall(word);
  for (std::size_t at = 0; (at = small.find(wanted, at)) != small.npos; ++at) {
    if (GoesOn(small, at - 1, -1) || GoesOn(small, at + word.size(), 1)) continue;
    places.push_back({at, at + word.size()});
    // With the loop's own step, the search goes on right behind this word. The places come out in
    // order and never overlap.
    at += word.size() - 1;
  }
  return places;
}

// Take "Ther" changed to "There". "Ther" itself gets the replacement as it stands, "THER" gets
// "THERE", and "ther" gets "there". The empty replacement leaves first, because the later cases
// look at its first character.
std::string ReplacementFor(std::string_view occurrence, std::string_view word, std::string_view replacement) {
  if (occurrence == word || replacement.empty()) return std::string(replacement);
  // A single capital, such as "A", doesn't show that the word was written in capitals.
  if (occurrence.size() > 1 && !outside::HasSmall(occurrence)) return outside::InCapitals(replacement);
  if (outside::IsCapital(occurrence[0])) return outside::Capitalised(replacement);
  // The replacement may owe its capital to the sentence that the word began.
  const bool follows_word = outside::IsCapital(word[0]) && !outside::HasCapital(replacement.substr(1));
  return follows_word ? outside::InSmall(replacement) : std::string(replacement);
}

void TextSpellChecker::AddUndoAction(std::function<void(bool redo)> action, std::optional<TextOffset> caret) {
  // A text without an undo log simply gets no entry. The callers have already carried out the
  // action.
  if (UndoLog* const log = UndoLog::Of(text_)) log->AddAction(std::move(action), caret);
}

TextRange TextSpellChecker::Replace(TextRange range, std::string_view replacement) {
  const std::optional<TextRecord> first = text_.At(range.begin);
  // Behind the end of the text there is nothing to replace, and the result is an empty range
  // there.
  if (!first) return {text_.size(), text_.size()};
  TextAttributes attributes = first->attributes;
  // The new text takes over the other attributes of the first character, such as its language, but
  // not the mark of the error.
  attributes.mark = SpellMark::kNone;
  while (replacement.empty() && range.begin > 0 && text_.Before(range.begin)->text == " ") --range.begin;

  // The new text goes in first, so that a caret at the end of the old word stays at the end of the new one.
  const UndoLog::Group group(UndoLog::Of(text_));
  text_.Seek(range.begin);
  text_.InsertRecord(RecordType::kText, attributes.rot13 ? Rot13(replacement) : std::string(replacement), attributes);
  const TextRange inserted{range.begin, text_.cursor()};
  // The old text now stands behind the new. If {10, 14} is replaced by three characters, they take
  // {10, 13} and the old ones are erased from {13, 17}.
  text_.Erase({inserted.end, inserted.end + range.size()});
  return inserted;
}

TextRange TextSpellChecker::Change(TextRange range, std::string_view replacement) {
  const TextRange inserted = Replace(range, replacement);
  // After an empty replacement there is no word left to check.
  const std::optional<TextError> error = inserted.empty() ? std::nullopt : RecheckError(inserted);
  if (error && error->IsWrongEverywhere()) text_.SetSpellMark(inserted, SpellMark::kIgnored);
  return inserted;
}

// One undo takes back all the replacements. Quoted text, other languages and guarded sections are
// left alone, and so are Internet names if the options ignore them.
void TextSpellChecker::ChangeAll(const TextError& error, std::string_view replacement) {
  const UndoLog::Group group(UndoLog::Of(text_));
  const std::string characters = text_.GetString(kWholeText);
  const std::vector<TextRange> places = FindWholeWords(characters, error.word);
  // From the last to the first, because a replacement may change the length of the text, and the
  // places before it must stay valid.
  for (auto place = places.rbegin(); place != places.rend(); ++place) {
    const TextRecord first = *text_.At(place->begin);
    if (!IsOwnText(first.kind()) || LanguageOr(first.attributes.language) != error.language) continue;
    // The word may be only part of a token, as "ther" is of "ther.txt", and the whole token
    // decides whether it is an address.
    const TextRange token = TokenAround(characters, *place);
    const bool in_address = options().ignore_urls && IsInternetName(characters.substr(token.begin, token.size()));
    if (in_address || InsideObjectRange(text_, *place)) continue;
    Change(*place, ReplacementFor(characters.substr(place->begin, place->size()), error.word, replacement));
  }
}

// The same action serves to do, undo and redo. Undoing brings back the error mark only if
// AutoSpell is on at that moment.
void TextSpellChecker::Ignore(TextRange range) {
  const auto action = [this, range](bool redo) {
    text_.SetSpellMark(range, redo ? SpellMark::kIgnored : options().auto_spell ? SpellMark::kError : SpellMark::kNone);
  };
  action(true);
  AddUndoAction(action, range.begin);
}

void TextSpellChecker::IgnoreAll(const std::string& word) {
  const auto action = [this, word](bool redo) {
    if (redo)
      ignore_list().insert(word);
    else
      ignore_list().erase(word);
    // The list must have changed by now, since the check of each occurrence depends on it.
    RecheckWord(word);
  };
  action(true);
  AddUndoAction(action);
}

bool TextSpellChecker::AddToDictionary(const std::string& word, DictionaryId id) {
  const auto action = [word, id](bool redo) {
    CustomDictionaries& dictionaries = GetCustomDictionaries();
    if (!(redo ? dictionaries.AddWord(word, id) : dictionaries.DeleteWord(word, id))) return false;
    RecheckWordInAllTexts(word, id);
    return true;
  };
  // No undo entry is made for a word that wasn't added, or undoing would try to delete it.
  if (!action(true)) return false;  // The user has been told why.
  AddUndoAction(action);
  return true;
}

bool TextSpellChecker::AutocorrectBefore(TextOffset typed, bool caps_lock) {
  const std::optional<TextRecord> last = text_.Before(typed), next = text_.At(typed);
  if (!last || !last->is_text() || IsSpellBlank(last->text[0])) return false;
  // Only a blank tells that a word is complete: an address goes on after its punctuation.
  const bool is_complete = next && IsSpellBlank(next->text[0]);
  // Punctuation, or no next character at all, is enough for the Caps Lock correction but not for
  // the others.
  if (!is_complete && (!caps_lock || (next && !IsSpellPunctuation(next->text[0])))) return false;
  Run run = RunOf(*last, false);
  if (!run.is_checked || run.language == kNoProofing) return false;

  run.range.end = typed;
  const TextOffset start = WithContext(run, false).begin;
  const std::string characters = text_.GetString({start, typed});
  const TextRange token = TokenAround(characters, {characters.size() - 1, characters.size()});
  const TextRange range{start + token.begin, start + token.end};
  Autocorrector::Word word{.text = characters.substr(token.begin, token.size()), .offset = range.begin};
  if (word.text.empty() || IsInternetName(word.text)) return false;

  // This comes before the test for a blank, so "hELLO," is put right at the comma. Only this
  // correction returns true.
  if (const auto corrected =
          caps_lock && options().correct_lock ? Autocorrector::CorrectCapsLock(word.text) : std::nullopt) {
    Replace(range, *corrected);
    return true;
  }
  if (!is_complete) return false;
  word.starts_sentence = outside::StartsSentence(characters, token.begin, BeginsSentence(start));
  // Steps back over blanks and punctuation to the end of the word before, which the autocorrector
  // gets along with this one.
  std::size_t gap = token.begin;
  while (gap > 0 && (IsSpellBlank(characters[gap - 1]) || IsSpellPunctuation(characters[gap - 1]))) --gap;
  const TextRange preceding = gap > 0 ? TokenAround(characters, {gap - 1, gap}) : TextRange();
  word.preceding = characters.substr(preceding.begin, preceding.size());
  // "CDs" is right as it is.
  const bool is_known = outside::HasCapital(word.text) && SelectLanguage(run.language) && !FindNextError(word.text, {});
  if (const auto corrected = is_known ? std::nullopt : autocorrector_.Autocorrect(word, options()))
    Replace(range, *corrected);
  return false;
}

}  // namespace mailapp
