/*
 * Sorts the addresses that a collected letter names into lists, by who named them, and marks each
 * as local, the mailbox's own or a mailing list. The constructor does it all in a fixed order: the
 * server's notes, the relays' lines, then the header. The first two supply the addresses by which
 * the header's are recognized as the mailbox's own. At the end, those who have collected mailboxes
 * of their own are taken out of the header's list.
 */
#include "store/delivery/collected_letter.h"

#include <algorithm>
#include <iterator>
#include <set>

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
    // As a "To:" line, the note goes through the parser for address lists, so it may name several
    // people.
    note.ParseHeaders(std::vector{"To: " + std::string(value)});
    std::ranges::move(note.to, std::back_inserter(noted));
  }
  // Without a relay's line nothing shows where the top ends, so the notes found are dropped.
  return {};
}

// A login without "@" is compared with the local part alone: "ann" fits ann@ in whatever domain. A
// full login must equal the whole address, letter case aside.
bool IsAddressOf(const std::string& login, const std::string& address) {
  return login.find('@') == login.npos ? SameName(ParseEnvelopeAddress(address).local_part, login)
                                       : EqualsNoCase(address, InBrackets(login));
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

CollectedLetter::CollectedLetter(const Installation& home, const ServerMailbox& mailbox, const MessageHeader& header,
                                 const std::vector<std::string>& fields)
    : from(mailbox), owner(OwnerOfMailbox(*home.seats, mailbox.login)) {
  std::set<std::string> noted;  // folded. The server may know the mailbox by another name than its login.
  const auto add = [&](Addressees& list, const NamedAddress& named) {
    const std::string address = InBrackets(named.address);
    const RouteAddress parts = ParseEnvelopeAddress(address);
    list.push_back({.mailbox = {named.name, address},
                    .is_here = home.site->IsLocalDomain(parts.domain),
                    .is_own = IsAddressOf(from.login, address) || noted.contains(FoldCase(address)),
                    .is_list = home.rules->FindMailingList(parts).has_value()});
  };
  for (const NamedAddress& named : NotedOnTop(fields)) add(by_server, named);
  bool is_resent = false;
  for (const std::string& field : fields) {
    // Some list servers and employers add only "Resent-From".
    is_resent = is_resent || (header.has_resent_recipients && StartsWithNoCase(field, "Resent-"));
    if (!StartsWithNoCase(field, "Received:")) continue;
    MessageHeader relay;
    relay.ParseHeaders(std::vector{field});
    // Lines below a "Resent-" field are older than the resending. Otherwise by_last_relay is
    // filled until a line names somebody, so a topmost line without recipients leaves its place to
    // the next.
    Addressees& list = is_resent ? before_resending : by_last_relay.empty() ? by_last_relay : earlier.emplace_back();
    for (const std::string& address : relay.DeliveryRecipients()) add(list, {"", address});
  }
  for (Addressees& relay : earlier) std::erase_if(relay, [](const Addressee& one) { return !one.is_here; });

  // This must come before the header's addresses are added, as add() looks them up in `noted`.
  // Until here that was empty, and is_own rested on the login alone.
  for (const Addressees* list : {&by_server, &by_last_relay})
    for (const Addressee& one : *list) noted.insert(FoldCase(one.mailbox.address));
  for (const Mailboxes* list : {&header.resent.to, &header.resent.cc, &header.resent.bcc})
    for (const NamedAddress& named : *list) add(by_header, named);
  for (const Mailboxes* list : {&header.to, &header.cc, &header.bcc, &header.apparently_to})
    for (const NamedAddress& named : *list) add(header.has_resent_recipients ? before_resending : by_header, named);
  // Ann's and Ben's mailboxes are both collected. What lies in Ben's and names only Ann is his, as a blind copy.
  const auto has_own_copy = [&](const Addressee& one) {
    const auto is_his = [&](const std::string& login) { return EqualsNoCase(InBrackets(login), one.mailbox.address); };
    return !owner.empty() && !one.is_own && !one.is_list && std::ranges::any_of(from.collected, is_his);
  };
  names_others = std::erase_if(by_header, has_own_copy) > 0;
}

}  // namespace store
