// Puts whole URLs together from the links in a text and the characters behind them.
#pragma once

#include <string>
#include <vector>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class LinkPart;
class TextModel;
struct PartContext;

// The URL that a marker begins. It ends with its line, unless it stands in brackets.
std::string ContinueUrl(const TextModel& text, const LinkPart& marker);

struct CollectedUrls {
  std::vector<std::string> urls;
  std::vector<std::string> texts;  // all that can be read in the range; a part on a line of its own begins a new one
};
// The user has selected the range, so a URL that reaches the end of a line goes on in the next one.
CollectedUrls CollectUrls(const TextModel& text, TextRange range);

// Offers the URLs of the selection in the Save URL dialog; without a selection, those of all links in the text.
void RequestUrls(const PartContext& context, const TextModel& text, TextRange selection);

}  // namespace mailapp
