// Quoting and cleaning of texts for use in headers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/text/header_tokenizer.h"
#include "message/namespace.h"

namespace message {

// Texts from outside may hold line ends, which would begin headers of their own, and zeros. They become blanks.
std::string OnOneLine(std::string text);

// In double quotes when it holds one of the specials or a control character; blanks need them too, except in phrases.
enum class Quoting { kPhrase, kWord };
std::string QuoteIfNeeded(std::string_view text, std::string_view specials, Quoting quoting);
// Without the quotes around it, however many there are; runs of blanks become one.
std::string StripQuotes(std::string_view text);

// A display name, quoted or encoded.
std::string QuotePhrase(std::string_view name);

}  // namespace message
