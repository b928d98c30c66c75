/*
 * Makes texts fit for header fields by flattening line ends, adding quotes where the syntax needs
 * them and taking them off again.
 */
#include "message/header/quoting.h"

#include <algorithm>

#include "core/base/text.h"
#include "message/header/encoded_words.h"

namespace message {

std::string OnOneLine(std::string text) {
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c == '\r' || c == '\n' || c == '\0'; }, ' ');
  return text;
}

// The quoted form is built along the way and dropped if nothing called for it. Empty text comes
// back empty, without quotes.
std::string QuoteIfNeeded(std::string_view text, std::string_view specials, Quoting quoting) {
  bool needed = false;
  std::string quoted = "\"";
  for (char c : text) {
    // The cast makes eight-bit characters count as plain; as negative chars they would pass for
    // controls.
    const bool plain = std::uint8_t(c) > ' ' || (IsBlank(c) && quoting == Quoting::kPhrase);
    if (!plain || specials.find(c) != specials.npos) needed = true;
    if (c == '"' || c == '\\' || c == '\r') quoted += '\\';
    quoted += c;
  }
  return needed ? quoted + '"' : std::string(text);
}

// A single quote mark stays, since a pair needs two characters.
std::string StripQuotes(std::string_view text) {
  text = Trim(text);
  while (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = Trim(text.substr(1, text.size() - 2));
  std::string stripped(text);
  CollapseBlanks(stripped, Blanks::kSingle);
  return stripped;
}

std::string QuotePhrase(std::string_view name) {
  // Quotes can't tell the character set, so eight-bit names are encoded instead.
  if (HasEightBit(name)) return EncodePhrase(name);
  return QuoteIfNeeded(name, kRfc822Specials, Quoting::kPhrase);
}

}  // namespace message
