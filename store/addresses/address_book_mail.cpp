// What the delivery and the writers ask of the address book.
#include <algorithm>

#include "core/records/file_transaction.h"
#include "message/header/message_header.h"
#include "store/addresses/address_book_file.h"
#include "store/records/id_list.h"

namespace store {
namespace {

// The numbers share a record with the message's envelope. A message that names more is listed under the first ones.
constexpr std::size_t kMostListings = 250;

}  // namespace

std::optional<std::vector<std::uint32_t>> AddressBookFile::ExpandRecipients(const MessageHeader& header, Learn learn) {
  const Correspondence& resent = header.resent;
  if (learn == Learn::kRecipients) {
    // A re-sent message goes to its Resent- recipients, not to the original ones.
    const Correspondence& sent = header.has_resent_recipients ? resent : header;
    if (!AddUnknown(sent.to) || !AddUnknown(sent.cc) || !AddUnknown(sent.bcc)) return std::nullopt;
  }
  FileReadLock read(*this);
  if (!read) return std::nullopt;
  std::vector<std::uint32_t> numbers;
  AddressEntry entry;
  for (const Mailboxes* field :
       {&header.from, &resent.from, &resent.to, &header.to, &resent.cc, &header.cc, &resent.bcc, &header.bcc}) {
    for (const NamedAddress& mailbox : *field) {
      const Found found = FindAddress(mailbox.address, entry);
      if (found == Found::kFailed) return std::nullopt;
      if (found == Found::kFound && !ContainsId(numbers, entry.number)) numbers.push_back(entry.number);
      if (numbers.size() == kMostListings) return numbers;
    }
  }
  return numbers;
}

bool AddressBookFile::AddUnknown(const Mailboxes& recipients) {
  for (const NamedAddress& recipient : recipients) {
    AddressEntry known;
    const Found found = FindAddress(recipient.address, known);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound || !ParseBookAddress(recipient.address)) continue;
    FileTransaction change({base_, this});  // This joins the transaction that stores the message.
    Person person{.name = recipient.name, .addresses = {{recipient.address}}, .is_automatic = true};
    if (!change || WritePerson(person).outcome == Written::kFailed || !change.Commit()) return false;
  }
  return true;
}

bool AddressBookFile::RecordReadsMime(const NamedAddress& mailbox) {
  FileTransaction change({base_, this});
  AddressEntry address;
  const Found found = change && AddUnknown({mailbox}) ? FindAddress(mailbox.address, address) : Found::kFailed;
  address.flags |= AddressEntry::kMimeKnown | AddressEntry::kReadsMime;
  return found != Found::kFailed && (found == Found::kNone || Put(address)) && change.Commit();
}

}  // namespace store
