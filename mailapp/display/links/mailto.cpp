#include "mailapp/display/links/mailto.h"

#include <algorithm>

#include "core/base/text.h"
#include "mailapp/display/links/url_text.h"
#include "message/header/encoded_words.h"

namespace mailapp {
namespace {

constexpr std::string_view kEscapedSeparator = "amp;";  // what HTML makes of "&"

// Browsers write links in UTF-8, older programs in the character set of the screen.
std::string Unescape(std::string_view text) { return message::ConvertRawUtf8(UnescapeUrl(text)); }

// Long blanks could push a part of it out of sight.
std::string OneLine(std::string_view escaped) {
  std::string text = UnescapeUrl(escaped);
  std::ranges::replace_if(text, IsControlCharacter, ' ');
  core::CollapseBlanks(text, core::Blanks::kSingle);
  return message::ConvertRawUtf8(text);
}

// Takes what stands before the mark off the text, and the mark with it. A link may be as long as its letter.
std::string_view Cut(std::string_view& text, char mark) {
  const std::string_view cut = text.substr(0, text.find(mark));
  text.remove_prefix(std::min(cut.size() + 1, text.size()));
  return cut;
}

void AddBodyLines(std::string text, std::vector<std::string>& lines) {
  std::erase(text, '\r');
  std::string_view rest = text;
  do lines.emplace_back(Cut(rest, '\n'));
  while (!rest.empty());
}

}  // namespace

NewMail ParseMailto(std::string_view rest) {
  NewMail mail;
  mail.to = OneLine(Cut(rest, '?'));
  while (!rest.empty()) {
    const std::string name = core::ToLower(UnescapeUrl(Cut(rest, '=')));
    const std::string_view value = Cut(rest, '&');
    if (core::StartsWithNoCase(rest, kEscapedSeparator)) rest.remove_prefix(kEscapedSeparator.size());

    if (name == "subject")
      mail.subject = OneLine(value);
    else if (name == "in-reply-to")
      mail.in_reply_to = OneLine(value);
    else if (name == "cc" && !value.empty())
      mail.cc.push_back(OneLine(value));
    else if (name == "to")
      mail.to += (mail.to.empty() ? "" : ",") + OneLine(value);
    else if (name == "body")
      AddBodyLines(Unescape(value), mail.body);
  }
  return mail;
}

}  // namespace mailapp
