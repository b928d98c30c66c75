// Finds the errors in a piece of text: unknown and doubled words, wrong capitals, missing spaces and wrong articles.
//
//   Proofreader reader(*Speller::Get(2057), own_words);
//   std::size_t from = 0;
//   while (auto error = reader.FindNextError(text, {from})) from = error->end();
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "outside/speller/speller.h"

namespace outside {

enum class SpellErrorKind {
  kOther,
  kNotInDictionary,
  kRepeatedWord,  // The error is the second of the two.
  kCapitalisation,
  kMissingSpaces,
  kArticleMismatch,
  kSentenceStartCapital,
};

struct SpellError {
  std::size_t start = 0, length = 0;
  SpellErrorKind kind = SpellErrorKind::kOther;
  std::string correction = {};  // For the kinds that have only one.

  std::size_t end() const { return start + length; }
};

// Which words of a text are looked at. The text around them is their context.
struct Stretch {
  std::size_t from = 0, to = std::string_view::npos;  // Where they begin.
  bool text_starts_sentence = true;
  bool report_sentence_starts = false;
};

class Proofreader {
 public:
  // Returns whether the text's owner knows a word exactly as it is written.
  using OwnWords = std::function<bool(std::string_view word)>;
  Proofreader(Speller& speller, OwnWords own_words) : speller_(speller), own_words_(std::move(own_words)) {}

  std::optional<SpellError> FindNextError(std::string_view text, const Stretch& stretch) const;
  bool IsRight(std::string_view word) const;
  // The word with other capitals, if that makes it right.
  std::optional<std::string> RightCasing(std::string_view word) const;

 private:
  bool IsOwnWord(std::string_view word) const;
  std::optional<SpellError> CheckWord(std::string_view text, std::size_t start, std::size_t end) const;
  std::optional<SpellError> CheckJoint(std::string_view text, std::size_t start, std::size_t end) const;

  Speller& speller_;
  OwnWords own_words_;
};

// Whether a sentence begins with the word at `start`.
bool StartsSentence(std::string_view text, std::size_t start, bool text_starts_sentence);

}  // namespace outside
