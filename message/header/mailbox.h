// One person or list as headers name them, and the operations on single addresses.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/text/address.h"
#include "message/namespace.h"

namespace message {

struct NamedAddress {
  std::string name;     // decoded and without quotes; may be empty
  std::string address;  // local part "@" domain
  bool operator==(const NamedAddress&) const = default;
};
using Mailboxes = std::vector<NamedAddress>;

// An address between angle brackets. The route, "@relay,@relay:", is what old mailers put in front.
struct RouteAddress {
  std::string route;
  std::string local_part;
  std::string domain;
};

// Returns false if the text has an error; `mailbox` then holds what could be read. Text after the mailbox is ignored.
bool ParseMailbox(std::string_view text, NamedAddress& mailbox);
// The same, showing the first error under this title.
bool CheckMailbox(std::string_view text, const std::string& title, NamedAddress& mailbox);
int CountMailboxes(std::string_view text);

RouteAddress ParseAngleAddress(std::string_view text);
// Strips the routing that old relays put around a name: "host!user" and "user%host" give "user".
RouteAddress ParseEnvelopeAddress(std::string_view text);

std::string FormatMailbox(const NamedAddress& mailbox);  // Ann Example <ann@example.com>, or the bare address
std::string FormatMailboxParts(std::string_view name, std::string_view local_part, std::string_view domain);
std::string FormatRouteAddr(const RouteAddress& address);  // "<>" without a local part

bool IsValidNewsgroupName(std::string_view text);
bool HasWildcard(std::string_view text);
// Whether the text is a valid MIME type or subtype. If not, an error is shown under that title.
bool CheckMimeToken(std::string_view text, std::string_view name, const std::string& title);

}  // namespace message
