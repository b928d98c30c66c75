#include "mailapp/display/links/mailto.h"

#include <algorithm>

#include "core/base/text.h"
#include "mailapp/display/links/url_text.h"

namespace mailapp {
namespace {

constexpr std::string_view kEscapedSeparator = "amp;";  // what HTML makes of "&"

std::string OnOneLine(std::string text) {
  std::ranges::replace_if(text, IsControlCharacter, ' ');
  return text;
}

void AddBodyLines(std::string text, std::vector<std::string>& lines) {
  std::erase(text, '\r');
  do lines.push_back(core::CutToken(text, '\n'));
  while (!text.empty());
}

}  // namespace

NewMail ParseMailto(std::string_view text) {
  std::string rest(text);
  NewMail mail;
  mail.to = OnOneLine(UnescapeUrl(core::CutToken(rest, '?')));
  while (!rest.empty()) {
    const std::string name = core::ToLower(UnescapeUrl(core::CutToken(rest, '=')));
    const std::string value = UnescapeUrl(core::CutToken(rest, '&'));
    if (core::StartsWithNoCase(rest, kEscapedSeparator)) rest.erase(0, kEscapedSeparator.size());

    if (name == "subject")
      mail.subject = OnOneLine(value);
    else if (name == "in-reply-to")
      mail.in_reply_to = OnOneLine(value);
    else if (name == "cc")
      mail.cc.push_back(OnOneLine(value));
    else if (name == "to")
      mail.to += (mail.to.empty() ? "" : ",") + OnOneLine(value);
    else if (name == "body")
      AddBodyLines(value, mail.body);
  }
  return mail;
}

}  // namespace mailapp
