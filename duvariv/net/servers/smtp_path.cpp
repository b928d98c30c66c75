#include "duvariv/net/servers/smtp_path.h"

#include <algorithm>

#include "core/text/address.h"
#include "duvariv/net/session/dialogue.h"
#include "message/header/quoting.h"
#include "message/header/reports.h"

namespace duvariv {

namespace {

// Where the path ends: a ">" or a blank in quotes belongs to it.
std::size_t FindEnd(std::string_view text, char end) {
  bool in_quotes = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // A backslash takes the next character with it, so an escaped quote doesn't end the quotes.
    if (text[i] == '\\')
      ++i;
    else if (text[i] == '"')
      in_quotes = !in_quotes;
    else if (text[i] == end && !in_quotes)
      return i;
  }
  return text.size();
}

}  // namespace

SmtpPath::SmtpPath(std::string_view text) {
  const std::string plain = message::OnOneLine(std::string(text));
  text = core::Trim(plain);
  if (text.starts_with(':')) text = core::Trim(text.substr(1));
  const bool has_brackets = text.starts_with('<');
  text.remove_prefix(has_brackets);
  std::string_view address = text.substr(0, FindEnd(text, has_brackets ? '>' : ' '));
  text.remove_prefix(std::min(text.size(), address.size() + 1));
  // Without a colon find gives npos, and npos + 1 is 0, so nothing is removed.
  if (address.starts_with('@')) address.remove_prefix(address.find(':') + 1);  // a route
  const core::AddressParts parts = core::SplitAddress(core::Trim(address));
  local_part = address.find('@') == address.npos ? address : parts.local_part;
  domain = parts.domain;

  while (!text.empty()) {
    std::string value(TakeWord(text));
    if (value.find('=') == value.npos) continue;
    std::string name = core::CutToken(value, '=');
    // emplace keeps the first value if a name comes twice.
    parameters.emplace(std::move(name), std::move(value));
  }
}

std::string SmtpPath::ToText() const { return "<" + local_part + (domain.empty() ? "" : "@" + domain) + ">"; }

std::string SmtpPath::Parameter(std::string_view name) const {
  const auto found = parameters.find(name);
  return found == parameters.end() ? "" : found->second;
}

std::uint16_t SmtpPath::NotifyWishes() const {
  using Recipient = message::ReportedRecipient;
  const std::string value = core::ToUpper(Parameter("NOTIFY"));
  auto wish = [&](const char* word, Recipient::Wish bit) { return value.find(word) != value.npos ? bit : 0; };
  if (wish("NEVER", Recipient::kNever)) return Recipient::kNever;
  const int wishes = wish("SUCCESS", Recipient::kOnSuccess) | wish("FAILURE", Recipient::kOnFailure) |
                     wish("DELAY", Recipient::kOnDelay);
  // Without a known word only a failure is to be reported, while "SUCCESS,DELAY" gives both of
  // those bits and no other.
  return static_cast<std::uint16_t>(wishes ? wishes : Recipient::kOnFailure);
}

}  // namespace duvariv
