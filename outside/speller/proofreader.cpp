/*
 * Goes through a text word by word and returns the first error it meets, with its place in the
 * whole text. Each word is tried for repetition, then for spelling and capitals, and only a word
 * that passes goes on to the checks of the punctuation after it, the article and the start of a
 * sentence. These look at the text around the word, also outside the stretch. Nothing is
 * remembered between calls, so a caller goes on from the end of the last error.
 */
#include "outside/speller/proofreader.h"

#include <algorithm>
#include <initializer_list>

#include "outside/speller/casing.h"

namespace outside {
namespace {

using Words = std::initializer_list<std::string_view>;

constexpr std::string_view kBlanks = " \t\r\n\f";
constexpr std::string_view kOpeningMarks = "*_\"'([{\x91\x93";
constexpr std::string_view kClosingMarks = "*_\"')]}\x92\x94";
constexpr std::string_view kJoints = ".,;:!?";
constexpr char kCurlyApostrophe = '\x92';
constexpr char kMiddleDot = '\xB7';  // in the Catalan "col\xB7legi"

bool IsOneOf(char c, std::string_view set) { return set.find(c) != set.npos; }
bool IsOneOf(std::string_view word, Words words) { return std::ranges::find(words, word) != words.end(); }
bool BeginsWithOneOf(std::string_view word, Words starts) {
  return std::ranges::any_of(starts, [&](std::string_view start) { return word.starts_with(start); });
}
bool IsWordChar(char c) { return (c >= 'a' && c <= 'z') || IsLetter(c) || IsDigit(c); }
bool IsInnerMark(char c) { return c == '\'' || c == kCurlyApostrophe || c == '-' || c == kMiddleDot; }

// Apostrophes, hyphens and middle dots belong to a word when more of it follows.
std::size_t WordEnd(std::string_view text, std::size_t at) {
  // "dog's" is one word, but "dogs'" ends before its apostrophe, and "well--known" ends after
  // "well" because another hyphen follows the first.
  while (at < text.size() &&
         (IsWordChar(text[at]) || (IsInnerMark(text[at]) && at + 1 < text.size() && IsWordChar(text[at + 1]))))
    ++at;
  return at;
}

// Returns the place just after the last character that is not in the set, or 0 if there is none.
std::size_t SkipBack(std::string_view text, std::size_t at, std::string_view set) {
  while (at > 0 && IsOneOf(text[at - 1], set)) --at;
  return at;
}

bool RepeatsWordBefore(std::string_view text, std::size_t start, std::string_view word) {
  // Only spaces may stand between the two words; a comma or a line break makes the second one no
  // repetition.
  const std::size_t end = SkipBack(text, start, " ");
  if (end == start || end < word.size()) return false;
  const std::size_t begin = end - word.size();
  // In "bathe the" the earlier "the" is only the end of a word. In "it's s" the apostrophe before
  // the first "s" follows a letter, so it opens nothing.
  const bool is_whole = begin == 0 || IsOneOf(text[begin - 1], kBlanks) ||
                        (IsOneOf(text[begin - 1], kOpeningMarks) && (begin < 2 || !IsWordChar(text[begin - 2])));
  return is_whole && CompareNoCase(text.substr(begin, word.size()), word) == 0;
}

// The article that an English word takes; none when its letters don't tell.
std::optional<std::string_view> ArticleFor(std::string_view word) {
  if (word.size() < 2 || !IsSmall(word[0]) || HasCapital(word)) return {};
  // Abbreviations are read letter by letter, and before the other words "a" is a letter itself.
  if (word.find_first_of("aeiouy") == word.npos || IsOneOf(word, {"and", "or", "is", "as", "in", "if", "of", "on"}))
    return {};
  if (BeginsWithOneOf(word, {"herb", "histor", "hotel", "x", "url", "faq"})) return {};
  // Has to come before the next list, which holds shorter beginnings of the same words:
  // "uninteresting" takes "an" by "unin", while "university" gets as far as "uni" and takes "a".
  if (BeginsWithOneOf(word, {"hour", "honest", "honour", "honor", "heir", "unin", "unim", "unid", "oner"})) return "an";
  if (BeginsWithOneOf(word, {"eu", "ewe", "one", "once", "uni", "unanim", "use", "usu", "usa", "uti", "ute", "uto",
                             "ura", "uri", "uro", "ubi", "uk"}))
    return "a";
  if (std::uint8_t(word[0]) >= 0x80) return {};
  return IsOneOf(word[0], "aeiou") ? "an" : "a";
}

std::optional<SpellError> CheckArticle(std::string_view text, std::size_t start, std::size_t end,
                                       bool starts_sentence) {
  const std::string article = InSmall(text.substr(start, end - start));
  // Within a sentence a capital A names something, as in "plan A".
  if ((article != "a" && article != "an") || (IsCapital(text[start]) && !starts_sentence)) return {};
  if (start > 0 && !IsOneOf(text[start - 1], kBlanks) && !IsOneOf(text[start - 1], kOpeningMarks)) return {};
  const std::size_t next = text.find_first_not_of(' ', end);
  // Something other than a space follows directly, as in "a,", or the text ends.
  if (next == end || next == text.npos) return {};
  // If a mark such as a quotation mark comes next, the word is empty and ArticleFor gives no
  // answer.
  const std::optional<std::string_view> right = ArticleFor(text.substr(next, WordEnd(text, next) - next));
  if (!right || *right == article) return {};
  return SpellError{start, end - start, SpellErrorKind::kArticleMismatch,
                    IsCapital(text[start]) ? Capitalised(*right) : std::string(*right)};
}

}  // namespace

bool StartsSentence(std::string_view text, std::size_t start, bool text_starts_sentence) {
  if (start + 1 < text.size() && text[start + 1] == ')') return false;  // The letter of an item, as in "b)".
  // In "end. (Then" the word starts at "T", `opening` is at the bracket and `gap` is just after
  // the full stop.
  const std::size_t opening = SkipBack(text, start, kOpeningMarks), gap = SkipBack(text, opening, kBlanks);
  if (gap == 0) return text_starts_sentence;
  const std::size_t end = SkipBack(text, gap, kClosingMarks);
  // Without a blank between them, the word belongs to what stands before it.
  if (gap == opening || end == 0) return false;
  // A question or a call in quotation marks often stands within its sentence.
  if (text[end - 1] != '.') return end == gap && IsOneOf(text[end - 1], "!?");

  const std::size_t blank = text.find_last_of(kBlanks, end - 1);
  const std::size_t first = blank == text.npos ? 0 : blank + 1;
  // The last word before the full stop, without that stop: "e.g" for "e.g.".
  const std::string before = InSmall(text.substr(first, end - 1 - first));
  // The length is tested first because the next two tests need two characters. They catch an
  // ellipsis and forms such as "e.g", and the length itself catches initials such as "J.".
  const bool is_abbreviation =
      before.size() < 2 || before.back() == '.' || before[before.size() - 2] == '.' ||
      IsOneOf(before, {"etc", "vs", "cf", "approx", "viz", "eg", "ie", "inc", "ltd", "mr", "mrs", "dr"});
  return !is_abbreviation;
}

// An own word may also begin a sentence, or be written in capitals.
bool Proofreader::IsOwnWord(std::string_view word) const {
  if (own_words_(word)) return true;
  if (word.empty() || !IsCapital(word[0])) return false;
  // Only the first letter may differ: with "blog" as an own word, "Blog" passes and "BLog" does
  // not.
  if (HasSmall(word)) return own_words_(::ToLower(word[0]) + std::string(word.substr(1)));
  return own_words_(InSmall(word)) || own_words_(Capitalised(InSmall(word)));
}

bool Proofreader::IsRight(std::string_view word) const {
  const bool is_small_i = word.starts_with('i') && (word.size() == 1 || word[1] == '\'');
  if ((!is_small_i || !speller_.IsEnglish()) && speller_.Check(word)) return true;
  // An own word "blog" also covers "blog's"; the length makes sure that something is left once the
  // ending is cut off.
  const bool is_possessive = word.size() > 2 && word.back() == 's' && IsInnerMark(word[word.size() - 2]);
  return IsOwnWord(word) || (is_possessive && IsOwnWord(word.substr(0, word.size() - 2)));
}

std::optional<std::string> Proofreader::RightCasing(std::string_view word) const {
  const std::string small = InSmall(word), capitalised = Capitalised(small);
  const bool begins_with_capital = !word.empty() && IsCapital(word[0]);
  // The form nearest to what was typed comes first: "THe" is tried as "The", "tHe" as "the". All
  // capitals come last.
  for (const std::string& form : {begins_with_capital ? capitalised : small, capitalised, InCapitals(word)})
    if (form != word && IsRight(form)) return form;
  return {};
}

std::optional<SpellError> Proofreader::CheckWord(std::string_view text, std::size_t start, std::size_t end) const {
  const std::string_view word = text.substr(start, end - start);
  if (!std::ranges::any_of(word, IsLetter) || IsRight(word)) return {};
  // The full stop is not part of the word, but an abbreviation may be right only with it.
  if (text.substr(end).starts_with('.') && IsRight(text.substr(start, word.size() + 1))) return {};
  // A compound that is not known as a whole is right if its parts are. In "well-knwon" the parts
  // are 0 to 4 and 5 to 10, so the error covers only the second. Further hyphens are dealt with by
  // the call for the rest.
  if (const std::size_t hyphen = word.find('-'); hyphen != word.npos) {
    const std::optional<SpellError> first = CheckWord(text, start, start + hyphen);
    return first ? first : CheckWord(text, start + hyphen + 1, end);
  }
  if (std::optional<std::string> casing = RightCasing(word))
    return SpellError{start, word.size(), SpellErrorKind::kCapitalisation, std::move(*casing)};
  return SpellError{start, word.size(), SpellErrorKind::kNotInDictionary};
}

// The word is right. Is another right one joined to it by a punctuation mark?
std::optional<SpellError> Proofreader::CheckJoint(std::string_view text, std::size_t start, std::size_t end) const {
  if (end + 1 >= text.size() || !IsOneOf(text[end], kJoints) || !IsLetter(text[end + 1])) return {};
  const std::size_t second_end = WordEnd(text, end + 1);
  const std::string_view first = text.substr(start, end - start), second = text.substr(end + 1, second_end - end - 1);
  const std::string_view both = text.substr(start, second_end - start);
  // Single letters around a full stop make an abbreviation.
  if (text[end] == '.' && (first.size() < 2 || second.size() < 2)) return {};
  // An unknown second word is left for its own turn, and an own word may contain the mark itself.
  if (!IsLetter(first.back()) || !IsRight(second) || IsOwnWord(both)) return {};
  // The error covers both words and the mark, so "red,blue" is replaced as a whole by "red, blue".
  return SpellError{start, both.size(), SpellErrorKind::kMissingSpaces,
                    std::string(first) + text[end] + ' ' + std::string(second)};
}

std::optional<SpellError> Proofreader::FindNextError(std::string_view text, const Stretch& stretch) const {
  const std::size_t to = std::min(stretch.to, text.size());
  // A word that begins before `to` is checked to its end, even beyond it. `from` must not lie
  // within a word, or the rest of that word is taken for a whole one.
  for (std::size_t start = stretch.from, end; start < to; start = end) {
    end = IsWordChar(text[start]) ? WordEnd(text, start) : start + 1;
    if (!IsWordChar(text[start])) continue;
    const std::string_view word = text.substr(start, end - start);
    const bool is_name = end + 1 < text.size() && text[end] == '_' && IsWordChar(text[end + 1]);  // such as "test_file"
    if (!is_name && RepeatsWordBefore(text, start, word))
      return SpellError{start, word.size(), SpellErrorKind::kRepeatedWord};
    // The "i" of "i.e." is no word.
    if (word.size() == 1 && end + 1 < text.size() && text[end] == '.' && IsLetter(text[end + 1])) continue;
    if (auto error = CheckWord(text, start, end)) return error;
    if (auto error = CheckJoint(text, start, end)) return error;
    // Looks back through the text, so it is called only for words whose check depends on it.
    const auto starts_sentence = [&] { return StartsSentence(text, start, stretch.text_starts_sentence); };
    if (word.size() <= 2 && ::ToLower(word[0]) == 'a' && speller_.IsEnglish())
      if (auto error = CheckArticle(text, start, end, starts_sentence())) return error;
    if (stretch.report_sentence_starts && IsSmall(word[0]) && starts_sentence())
      return SpellError{start, word.size(), SpellErrorKind::kSentenceStartCapital, Capitalised(word)};
  }
  return {};
}

}  // namespace outside
