#include "store/delivery/collected_letter.h"

#include <algorithm>
#include <iterator>

#include "core/base/text.h"
#include "core/text/address.h"
#include "message/header/header_lines.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/name_hash.h"
#include "store/rules/rule_tables.h"

namespace store {

namespace {

// Relays leave out recipients if there were several. The server's note lies on top of their lines; further down, the
// sender may have written it.
Mailboxes NotedOnTop(const std::vector<std::string>& fields) {
  Mailboxes noted;
  for (const std::string& field : fields) {
    const auto [name, value] = message::SplitHeaderLine(field);
    if (EqualsNoCase(name, "Received") && !message::IsFetchLine(field)) return noted;
    if (!EqualsNoCase(name, "X-Original-To") && !EqualsNoCase(name, "Envelope-To") &&
        !EqualsNoCase(name, "X-Envelope-To"))
      continue;
    MessageHeader note;
    note.ParseHeaders(std::vector{"To: " + std::string(value)});
    std::ranges::move(note.to, std::back_inserter(noted));
  }
  return {};
}

}  // namespace

std::string InBrackets(const std::string& address) { return address.starts_with('<') ? address : "<" + address + ">"; }

std::string OwnerOfMailbox(const SeatTables& seats, std::string_view login) {
  for (const std::string_view name : {login, SplitAddress(login).local_part}) {
    const std::optional<EmailName> found = seats.FindEmailName(name);
    if (found && !seats.Expand(found->seats).empty()) return std::string(name);
  }
  return {};
}

CollectedLetter::CollectedLetter(const Installation& home, std::string_view mailbox, const MessageHeader& header,
                                 const std::vector<std::string>& fields)
    : login(mailbox), owner(OwnerOfMailbox(*home.seats, mailbox)) {
  for (const NamedAddress& noted : NotedOnTop(fields)) Add(home, Addressee::kServer, noted);
  int source = Addressee::kLastRelay;
  for (const std::string& field : fields) {
    if (StartsWithNoCase(field, "Resent-")) source = Addressee::kEarlier;
    if (!StartsWithNoCase(field, "Received:")) continue;
    MessageHeader relay;
    relay.ParseHeaders(std::vector{field});
    for (const std::string& address : relay.DeliveryRecipients()) Add(home, source, {"", address});
    if (!relay.DeliveryRecipients().empty()) ++source;
  }
  for (const Mailboxes* list : {&header.resent.to, &header.resent.cc, &header.resent.bcc})
    for (const NamedAddress& named : *list) Add(home, Addressee::kHeader, named);
  for (const Mailboxes* list : {&header.to, &header.cc, &header.bcc, &header.apparently_to})
    for (const NamedAddress& named : *list)
      Add(home, header.has_resent_recipients ? Addressee::kEarlier : Addressee::kHeader, named);
  std::ranges::stable_sort(addressees, {}, &Addressee::source);
}

void CollectedLetter::Add(const Installation& home, int source, const NamedAddress& named) {
  const std::string address = InBrackets(named.address);
  const RouteAddress parts = ParseEnvelopeAddress(address);
  const bool is_here = home.site->IsLocalDomain(parts.domain);
  // Further back, a letter may have been for somebody of the same name elsewhere.
  if (!is_here && source > Addressee::kLastRelay && source < Addressee::kHeader) return;
  const bool is_login =
      login.find('@') == login.npos ? SameName(parts.local_part, login) : EqualsNoCase(address, InBrackets(login));
  const bool is_noted = source >= Addressee::kHeader && noted_.contains(FoldCase(address));
  if (source <= Addressee::kLastRelay) noted_.insert(FoldCase(address));
  const bool is_list = home.rules->FindMailingList(parts).has_value();
  addressees.push_back({{named.name, address}, source, is_here, is_login || is_noted, is_list});
}

}  // namespace store
