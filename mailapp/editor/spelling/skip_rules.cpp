/*
 * Filters what the proofreader reports, so that numerals, addresses, file names and the like
 * aren't shown as errors. IsIgnorable is the gate: it tries the tests that need only the word or
 * its neighbours, and widens the error to its whole token only for the test of internet names.
 * AsRepeatedWord takes a second look at an error and may turn it into a repetition. Everything is
 * worked out from the text and the positions passed in, and no state is kept.
 */
#include "mailapp/editor/spelling/skip_rules.h"

#include <algorithm>

#include "core/base/text.h"
#include "outside/speller/casing.h"

namespace mailapp {
namespace {

// These are compared without regard to case and without the dot, so an entry must not contain one.
constexpr std::string_view kExtensions[] = {"txt", "exe", "com", "dll", "ini",  "htm", "html", "jpeg", "jpg",
                                            "gif", "wav", "doc", "xls", "mpeg", "mpg", "tiff", "tif",  "url",
                                            "wri", "tmp", "hlp", "bmp", "pdf",  "pcx", "mov"};
// Unlike an extension, a domain counts only with something before its dot: ".org" alone is no
// name, but ".txt" is.
constexpr std::string_view kDomains[] = {"com", "gov", "org", "net", "edu", "at", "au", "be", "ca", "ch",
                                         "de",  "dk",  "es",  "fi",  "fr",  "fx", "gr", "ie", "it", "jp",
                                         "nl",  "no",  "nz",  "pt",  "ru",  "se", "uk", "us", "za"};
constexpr std::string_view kSchemes[] = {"http://", "ftp://",  "gopher://",   "nntp://",  "telnet://",
                                         "wais://", "file://", "prospero://", "https://", "wwws://",
                                         "mailto:", "news:",   "mid:",        "cid:"};

// As in "news.example.org", but not in "e.g.".
bool HasThreeDottedParts(std::string_view token) {
  // Each round looks at two dots and needs text between and after them. In "news.example.org" they
  // are at 4 and 12, and an 'o' follows, so it matches. In "e.g." the second dot ends the token,
  // so the search runs out. A token of dots alone never enters the loop, because npos isn't less
  // than the size.
  for (std::size_t from = token.find_first_not_of('.'); from < token.size();) {
    const std::size_t first = token.find('.', from);
    const std::size_t second = first == token.npos ? first : token.find('.', first + 1);
    if (second == token.npos) break;
    if (second > first + 1 && second + 1 < token.size() && token[second + 1] != '.') return true;
    from = second + 1;
  }
  return false;
}

bool HasKnownEnding(std::string_view token) {
  const std::size_t dot = token.rfind('.');
  if (dot == token.npos) return false;
  const auto is_ending = [&](std::string_view ending) { return core::EqualsNoCase(token.substr(dot + 1), ending); };
  // A token that ends in a dot leaves an empty ending, which equals no entry.
  return std::ranges::any_of(kExtensions, is_ending) || (dot > 0 && std::ranges::any_of(kDomains, is_ending));
}

// Only a small "i" with a dot or bracket right behind it counts, as at the head of a list. No
// option turns this off.
bool IsListNumeral(std::string_view text, const SpellError& error) {
  return error.length == 1 &&
         (text.substr(error.start).starts_with("i.") || text.substr(error.start).starts_with("i)"));
}

// The word must not be empty, as its first letter decides which case the rest must have: "XIV" and
// "xiv" pass, "Xiv" doesn't. Only the letters are tested, not their order. A lone "i" in English
// stays an error, since it may be the pronoun.
bool IsRomanNumeral(std::string_view word, bool is_english) {
  if (is_english && word == "i") return false;
  return word.find_first_not_of(outside::IsCapital(word[0]) ? "CDILMVX" : "cdilmvx") == word.npos;
}

bool IsHarmlessRepetition(std::string_view text, const SpellError& error) {
  const std::string_view word = text.substr(error.start, error.length);
  if (std::ranges::all_of(word, core::IsDigit)) return true;
  // Looks at what stands before the word, apart from spaces. In "that that" it is the 't' that
  // also ends the word, so the repetition stands. In "that, that" it is the comma, so the
  // repetition is harmless; a line break between them has the same effect.
  const std::size_t before = text.substr(0, error.start).find_last_not_of(' ');
  return before == text.npos || text[before] != word.back();
}

// People disagree about the article of "usenet", and the next line may be about something else.
bool IsHarmlessArticle(std::string_view text, const SpellError& error) {
  std::size_t next = error.end();
  while (next < text.size() && (text[next] == ' ' || IsSpellPunctuation(text[next]))) ++next;
  // Spaces were skipped above, so a blank here is a tab, a line break or a form feed. At the end
  // of the text neither test holds, and the error stands.
  return (next < text.size() && IsSpellBlank(text[next])) || core::StartsWithNoCase(text.substr(next), "usenet");
}

}  // namespace

bool IsSpellBlank(char character) {
  return character == ' ' || character == '\t' || character == '\r' || character == '\n' || character == '\f';
}

// Slash, backslash and '@' are left out on purpose: TokenAround would otherwise strip the leading
// slash by which IsInternetName knows a path.
bool IsSpellPunctuation(char character) {
  constexpr std::string_view kPunctuation = "!\"'()*,-.:;<>?[]_`{}";
  return kPunctuation.find(character) != kPunctuation.npos;
}

// Widens to the blanks first and trims afterwards, so punctuation inside the token stays. From
// "example" in "(news.example.org)," it gets "news.example.org". A token of punctuation alone
// shrinks to an empty range.
TextRange TokenAround(std::string_view text, TextRange range) {
  while (range.begin > 0 && !IsSpellBlank(text[range.begin - 1])) --range.begin;
  while (range.end < text.size() && !IsSpellBlank(text[range.end])) ++range.end;
  while (!range.empty() && IsSpellPunctuation(text[range.begin])) ++range.begin;
  while (!range.empty() && IsSpellPunctuation(text[range.end - 1])) --range.end;
  return range;
}

bool IsInternetName(std::string_view token) {
  // The size is tested first, so that the later looks into the token stay within it.
  const bool has_drive = token.size() > 2 && IsLetter(token[0]) && token.substr(1).starts_with(":\\");
  if (has_drive || token.starts_with('/') || token.starts_with('\\') || token.find('@') != token.npos) return true;
  return HasThreeDottedParts(token) || HasKnownEnding(token) ||
         std::ranges::any_of(kSchemes, [&](std::string_view scheme) { return core::StartsWithNoCase(token, scheme); });
}

bool IsIgnorable(std::string_view text, const SpellError& error, const SpellOptions& options, bool is_english) {
  const std::string_view word = text.substr(error.start, error.length);
  if (options.ignore_upper && !outside::HasSmall(word)) return true;
  if (options.ignore_numbers && std::ranges::any_of(word, core::IsDigit)) return true;
  if (error.kind == SpellErrorKind::kRepeatedWord && IsHarmlessRepetition(text, error)) return true;
  if (error.kind == SpellErrorKind::kArticleMismatch && IsHarmlessArticle(text, error)) return true;
  if (IsListNumeral(text, error) || (options.ignore_roman && IsRomanNumeral(word, is_english))) return true;
  if (!options.ignore_urls) return false;
  // The error may be only a piece of an address, such as "example" in "news.example.org", so the
  // whole token is judged.
  const TextRange token = TokenAround(text, {error.start, error.end()});
  return IsInternetName(text.substr(token.begin, token.size()));
}

std::optional<SpellError> AsRepeatedWord(std::string_view text, const SpellError& error) {
  const TextRange token = TokenAround(text, {error.start, error.end()});
  const std::size_t last = text.substr(0, token.begin).find_last_not_of(' ');
  // Gives up when nothing precedes the token, when no space parts it from what does, or when a tab
  // or line break comes between.
  if (last == text.npos || last + 1 == token.begin || IsSpellBlank(text[last])) return {};
  const TextRange previous = TokenAround(text, {last, last + 1});
  // In "teh teh" the token is 4 to 7 and last is 2, so the previous token is 0 to 3 and equal. In
  // "teh, teh" last is the comma at 3, but the trimmed token ends at 3 and not 4, so it is no
  // repetition. Case must match too.
  if (previous.end != last + 1 ||
      text.substr(previous.begin, previous.size()) != text.substr(token.begin, token.size()))
    return {};
  return SpellError{token.begin, token.size(), SpellErrorKind::kRepeatedWord};
}

}  // namespace mailapp
