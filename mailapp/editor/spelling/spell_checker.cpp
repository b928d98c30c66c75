/*
 * Finds errors in a string for one text, by running the speller's proofreader and passing its
 * reports through the skip rules. SelectLanguage must succeed first, or searches and suggestions
 * come back empty. Words from the ignore list and the enabled custom dictionaries are accepted
 * through a callback. All living checkers are kept in one list, so that a change to a dictionary
 * reaches every text that uses it.
 */
#include "mailapp/editor/spelling/spell_checker.h"

#include <algorithm>

namespace mailapp {
namespace {

// The pointers aren't owned. The constructor adds one and the destructor takes it out, so none
// outlives its checker.
std::vector<SpellChecker*> all_checkers;

}  // namespace

SpellChecker::SpellChecker() { all_checkers.push_back(this); }
SpellChecker::~SpellChecker() { std::erase(all_checkers, this); }

bool SpellChecker::SelectLanguage(LanguageId language) {
  language_ = outside::Speller::Get(language) ? language : kAnyLanguage;
  return language_ != kAnyLanguage;
}

bool SpellChecker::IsOwnWord(std::string_view word) const {
  if (ignore_list_.contains(word)) return true;
  CustomDictionaries& dictionaries = GetCustomDictionaries();
  return std::ranges::any_of(dictionaries.all(), [&](const auto& entry) {
    const auto& [id, dictionary] = entry;
    return options_.IsDictionaryEnabled(id) && dictionary.Serves(language_) && dictionaries.Contains(id, word);
  });
}

// A speller must exist for language_, since the result of Get is dereferenced; callers test that
// first. The callback holds this, so the proofreader must not outlive the checker.
outside::Proofreader SpellChecker::MakeProofreader() const {
  return {*outside::Speller::Get(language_), [this](std::string_view word) { return IsOwnWord(word); }};
}

std::optional<SpellError> SpellChecker::FindNextError(std::string_view text, outside::Stretch stretch) const {
  const outside::Speller* const speller = outside::Speller::Get(language_);
  if (!speller) return {};
  const outside::Proofreader proofreader = MakeProofreader();
  const std::size_t first = stretch.from;
  while (std::optional<SpellError> error = proofreader.FindNextError(text, stretch)) {
    if (!IsIgnorable(text, *error, options_, speller->IsEnglish())) return error;
    // An ignored word may still be written twice, as in "b2b b2b" with numbers ignored. The token
    // can reach back before the error, so a repetition that starts before the caller's stretch is
    // left out.
    if (error->kind != SpellErrorKind::kRepeatedWord)
      if (auto repeated = AsRepeatedWord(text, *error); repeated && repeated->start >= first) return repeated;
    stretch.from = error->end();
  }
  return {};
}

std::vector<std::string> SpellChecker::GetSuggestions(std::string_view word, std::size_t most) const {
  outside::Speller* const speller = outside::Speller::Get(language_);
  if (!speller) return {};
  const outside::Proofreader proofreader = MakeProofreader();
  std::vector<std::string> suggestions = speller->Suggest(word);
  if (const auto casing = proofreader.IsRight(word) ? std::nullopt : proofreader.RightCasing(word)) {
    // Removed before it is put in front, so the word in its right casing is listed once, and first
    // when the list is cut.
    std::erase(suggestions, *casing);
    suggestions.insert(suggestions.begin(), *casing);
  }
  if (suggestions.size() > most) suggestions.resize(most);
  return suggestions;
}

void SpellChecker::MarkCheckersForDictionary(std::optional<DictionaryId> id) {
  for (SpellChecker* checker : all_checkers)
    if (!id || checker->options_.IsDictionaryEnabled(*id)) checker->dictionaries_changed_ = true;
}

void SpellChecker::RecheckWordInAllTexts(std::string_view word, DictionaryId id) {
  for (SpellChecker* checker : all_checkers)
    if (checker->options_.IsDictionaryEnabled(id)) checker->RecheckWord(word);
}

}  // namespace mailapp
