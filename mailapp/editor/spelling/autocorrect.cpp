/*
 * Decides whether a typed word gets its capitals corrected, and returns the new spelling or
 * nothing. Autocorrect remembers the last word it corrected; meeting it again unchanged at the
 * same offset counts as the user taking the correction back, which puts an exception in one of two
 * lists shared by all Autocorrector objects.
 */
#include "mailapp/editor/spelling/autocorrect.h"

#include "outside/speller/casing.h"

namespace mailapp {
namespace {

using outside::IsCapital;
using outside::IsSmall;

WordList ends_no_sentence;
WordList keeps_two_capitals;

bool HasTwoInitialCapitals(std::string_view word) {
  // "TWo" passes, but "TV" is too short and "TWoS" has a later capital.
  return word.size() >= 3 && IsCapital(word[0]) && IsCapital(word[1]) && IsSmall(word[2]) &&
         !outside::HasCapital(word.substr(2));
}

}  // namespace

std::optional<std::string> Autocorrector::CorrectCapsLock(std::string_view word) {
  if (word.empty() || !IsSmall(word[0]) || outside::HasSmall(word.substr(1))) return {};
  return outside::Capitalised(outside::InSmall(word));
}

std::optional<std::string> Autocorrector::Autocorrect(const Word& word, const SpellOptions& options) {
  if (word.text.empty()) return {};
  const bool was_undone = word.offset == last_corrected_.offset && word.text == last_corrected_.text;
  std::string corrected = word.text;
  if (options.correct_initial && word.starts_sentence && IsSmall(word.text[0])) {
    // With no preceding word there is nothing to note, but the word is still left alone.
    if (was_undone && !word.preceding.empty()) ends_no_sentence.insert(word.preceding);
    if (was_undone || ends_no_sentence.contains(word.preceding)) return {};
    corrected = outside::Capitalised(corrected);
  } else if (options.correct_double && HasTwoInitialCapitals(word.text)) {
    if (was_undone) keeps_two_capitals.insert(word.text);
    if (keeps_two_capitals.contains(word.text)) return {};
    corrected[1] = ::ToLower(corrected[1]);
  } else {
    return {};
  }
  // The word is kept as it was typed, since was_undone compares it with what the user restored.
  last_corrected_ = word;
  return corrected;
}

}  // namespace mailapp
