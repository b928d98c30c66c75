/*
 * Reads, checks and formats single addresses. Each reading function sets up a parser of its own,
 * hands it the text in the mode that fits, and then calls one grammar rule. The yes-or-no checks
 * built on a parser go by its error count afterwards, so the reading must come before the count.
 * Formatting goes the other way, from the parts back to header text.
 */
#include "message/header/mailbox.h"

#include "message/header/address_parser.h"
#include "message/header/quoting.h"

namespace message {

using Mode = HeaderTokenizer::Mode;

bool CheckMailbox(std::string_view text, const std::string& title, NamedAddress& mailbox) {
  AddressParser parser;
  parser.SetReporting(title);
  parser.SetContext({}, text);
  parser.BeginValue(text, Mode::kNormal);
  mailbox = parser.ReadMailbox();
  return parser.errors() == 0;
}

bool ParseMailbox(std::string_view text, NamedAddress& mailbox) { return CheckMailbox(text, {}, mailbox); }

int CountMailboxes(std::string_view text) {
  AddressParser parser;
  parser.BeginValue(text, Mode::kNormal);
  int count = 0;
  // Commas are skipped before each test for the end, so empty entries don't count and a trailing
  // comma adds nothing.
  for (parser.SkipCommas(); !parser.Is(parser.kEnd); parser.SkipCommas()) {
    parser.ReadMailbox();
    ++count;
  }
  return count;
}

RouteAddress ParseAngleAddress(std::string_view text) {
  AddressParser parser;
  parser.BeginValue(text, Mode::kRaw);
  return parser.RouteAddr();
}

RouteAddress ParseEnvelopeAddress(std::string_view text) {
  AddressParser parser;
  parser.BeginValue(text, Mode::kNormal);
  RouteAddress address = parser.AngleAddrOrEmpty();
  // Without "!" rfind gives npos, and npos + 1 wraps to 0, so nothing is erased.
  // "host1!host2!user" has its last "!" at 11; erasing 12 characters leaves "user".
  address.local_part.erase(0, address.local_part.rfind('!') + 1);
  // Without "%" find gives npos, and the minimum keeps the whole size.
  address.local_part.resize(std::min(address.local_part.size(), address.local_part.find('%')));
  return address;
}

std::string FormatMailbox(const NamedAddress& mailbox) {
  if (mailbox.name.empty()) return mailbox.address;
  return QuotePhrase(mailbox.name) + " <" + mailbox.address + ">";
}

std::string FormatMailboxParts(std::string_view name, std::string_view local_part, std::string_view domain) {
  return FormatMailbox({std::string(name), JoinAddress(local_part, domain)});
}

std::string FormatRouteAddr(const RouteAddress& address) {
  // Without a local part the route and domain are dropped too.
  if (address.local_part.empty()) return "<>";
  return "<" + address.route + JoinAddress(address.local_part, address.domain) + ">";
}

bool IsValidNewsgroupName(std::string_view text) {
  AddressParser parser;
  parser.BeginValue(text, Mode::kRaw);
  parser.NewsgroupName();
  return parser.errors() == 0;
}

bool HasWildcard(std::string_view text) { return text.find_first_of("*?") != text.npos; }

bool CheckMimeToken(std::string_view text, std::string_view name, const std::string& title) {
  HeaderTokenizer parser;
  parser.SetReporting(title);
  parser.BeginText(text, name, Mode::kMime);
  parser.Expect(parser.kWord);
  parser.Expect(parser.kEnd);
  return parser.errors() == 0;
}

}  // namespace message
