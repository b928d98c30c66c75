// What the delivery and the writers ask of the address book.
#include <algorithm>

#include "core/base/text.h"
#include "core/records/file_transaction.h"
#include "core/text/address.h"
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

Found AddressBookFile::VisitNames(std::string_view name, std::size_t letters,
                                  const std::function<bool(AddressEntry&)>& visit) {
  std::string key(sizeof(std::uint32_t), '\0');  // the record
  key += EntryNameKey::Value(0, name);
  const std::string wanted = key.substr(key.size() - std::min(letters, EntryNameKey::kNameLength));
  AddressEntry entry;
  Found found = SeekKey(address_index::kNames, key);
  for (; found == Found::kFound && key.ends_with(wanted); found = NextKey(address_index::kNames, key)) {
    const Found is_here = FindEntry(EntryNameKey::NumberOf(key), entry);
    if (is_here == Found::kFailed || (is_here == Found::kFound && visit(entry))) return is_here;
  }
  return found == Found::kFailed ? found : Found::kNone;
}

// Older entries of the program's own keep such characters, which count in the order of the names.
Found AddressBookFile::FindName(std::string_view name) {
  const std::string visible = core::VisibleName(name);
  const auto looks_alike = [&](const AddressEntry& entry) {
    return core::EqualsNoCase(core::VisibleName(entry.name), visible);
  };
  const Found found = VisitNames(visible, EntryNameKey::kNameLength, looks_alike);
  return found == Found::kNone && name != visible ? VisitNames(name, EntryNameKey::kNameLength, looks_alike) : found;
}

Found AddressBookFile::FindByBeginning(std::string_view beginning, AddressEntry& entry) {
  FileReadLock read(*this);
  std::optional<AddressEntry> oldest;
  const Found made = !read ? Found::kFailed : VisitNames(beginning, beginning.size(), [&](AddressEntry& known) {
    if (!core::StartsWithNoCase(known.name, beginning)) return false;
    const bool is_made = !(known.flags & AddressEntry::kAutomatic);
    if (is_made || !oldest || known.number < oldest->number) oldest = std::move(known);
    return is_made;
  });
  if (made == Found::kFailed || !oldest) return made;
  entry = std::move(*oldest);
  return Found::kFound;
}

// The name may come from a stranger whose letter was answered. If somebody else has it, the new entry is listed under
// its address, so that nobody chooses the one in place of the other.
bool AddressBookFile::AddUnknown(const Mailboxes& recipients) {
  for (const NamedAddress& recipient : recipients) {
    AddressEntry known;
    const Found found = FindAddress(recipient.address, known);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound || !ParseBookAddress(recipient.address)) continue;
    FileTransaction change({base_, this});  // This joins the transaction that stores the message.
    const Found namesake = recipient.name.empty() ? Found::kNone : FindName(recipient.name);
    if (namesake == Found::kFailed) return false;
    Person person{.name = namesake == Found::kFound ? "" : core::VisibleName(recipient.name),
                  .addresses = {{recipient.address}},
                  .is_automatic = true};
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
