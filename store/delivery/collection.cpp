/*
 * Gathers whom relays and the server name as recipients of a collected letter, and finds whose
 * mailbox it came from. The constructor fills `noted` and `owner` once, and IsOwnAddress then
 * answers from `noted` and the login. RecipientsInRelays stands apart from these and keeps the
 * relays' lines separate.
 */
#include "store/delivery/collection.h"

#include <algorithm>
#include <iterator>

#include "core/base/text.h"
#include "core/text/address.h"
#include "message/header/header_lines.h"
#include "store/records/name_hash.h"

namespace store {

std::string InBrackets(const std::string& address) { return address.starts_with('<') ? address : "<" + address + ">"; }

std::vector<std::string> RecipientsOnTop(const std::vector<std::string>& fields) {
  std::vector<std::string> recipients;
  for (const std::string& field : fields) {
    const auto [name, value] = message::SplitHeaderLine(field);
    if (EqualsNoCase(name, "Received") && !message::IsFetchLine(field)) return recipients;
    if (!EqualsNoCase(name, "X-Original-To") && !EqualsNoCase(name, "Envelope-To") &&
        !EqualsNoCase(name, "X-Envelope-To"))
      continue;
    MessageHeader note;
    note.ParseHeaders(std::vector{"To: " + std::string(value)});
    for (const NamedAddress& mailbox : note.to) recipients.push_back(InBrackets(mailbox.address));
  }
  // Notes count only if a relay's line follows them. Without one they are dropped.
  return {};
}

std::vector<std::vector<std::string>> RecipientsInRelays(std::span<const std::string> fields) {
  std::vector<std::vector<std::string>> relays;
  for (const std::string& field : fields) {
    if (!StartsWithNoCase(field, "Received:")) continue;
    MessageHeader relay;
    relay.ParseHeaders(std::vector{field});
    // A line that names nobody still adds an empty list, so the positions match those of the
    // "Received:" lines.
    relays.push_back(relay.DeliveryRecipients());
  }
  return relays;
}

Collection::Collection(const SeatTables& seats, std::string_view mailbox, const MessageHeader& header,
                       const std::vector<std::string>& fields)
    : login(mailbox), noted(header.DeliveryRecipients()) {
  std::ranges::move(RecipientsOnTop(fields), std::back_inserter(noted));
  // The full login is tried before its local part, and owner.empty() lets the first match stand.
  for (const std::string_view name : {std::string_view(login), SplitAddress(login).local_part}) {
    const std::optional<EmailName> found = seats.FindEmailName(name);
    if (owner.empty() && found && !seats.Expand(found->seats).empty()) owner = name;
  }
}

// Noted addresses count even if they differ from the login. After them a full login must match as
// a whole, while one without "@" is compared with the local part only.
bool Collection::IsOwnAddress(const std::string& address) const {
  const std::string full = InBrackets(address);
  const auto is_same = [&](const std::string& other) { return EqualsNoCase(other, full); };
  if (std::ranges::any_of(noted, is_same)) return true;
  if (login.find('@') != login.npos) return is_same(InBrackets(login));
  return SameName(ParseEnvelopeAddress(full).local_part, login);
}

}  // namespace store
