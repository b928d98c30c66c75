// Reading and changing the persons and lists of the address book.
#include <algorithm>
#include <set>

#include "core/base/text.h"
#include "core/records/file_transaction.h"
#include "store/addresses/address_book_file.h"
#include "store/records/id_list.h"

namespace store {
namespace {

// A name stands in one line of a list and of a header.
std::string CleanName(std::string name) {
  // Without the cast, bytes from 0x80 up would be negative where char is signed, and accented
  // letters would turn into blanks.
  std::ranges::replace_if(
      name, [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
  CollapseBlanks(name, Blanks::kSingle);
  return name.substr(0, kLongestText);
}

// Two bits hold three states: one says whether the answer is known, the other what it is. Unknown
// is 0.
std::uint8_t FlagsOf(ReadsMime mime) {
  if (mime == ReadsMime::kUnknown) return 0;
  return mime == ReadsMime::kYes ? AddressEntry::kMimeKnown | AddressEntry::kReadsMime : AddressEntry::kMimeKnown;
}

ReadsMime MimeOf(const AddressEntry& address) {
  if (!(address.flags & AddressEntry::kMimeKnown)) return ReadsMime::kUnknown;
  return address.flags & AddressEntry::kReadsMime ? ReadsMime::kYes : ReadsMime::kNo;
}

// Of addresses that differ only in case the first stays; empty and overlong ones go. The name is
// seen to afterwards, because a nameless person is called after the first address that is left.
void Tidy(Person& person) {
  std::set<std::string> seen;
  std::erase_if(person.addresses, [&](const Person::Address& address) {
    return address.text.empty() || address.text.size() > kLongestText || !seen.insert(FoldCase(address.text)).second;
  });
  person.name = CleanName(person.name);
  if (person.name.empty() && !person.addresses.empty()) person.name = CleanName(person.addresses.front().text);
  person.notes.resize(std::min(person.notes.size(), Person::kLongestNotes));
}

}  // namespace

// The first address stands for the person, so the order of addresses matters. A name that merely
// repeats the address is left empty.
std::optional<NamedAddress> Person::Mailbox() const {
  if (addresses.empty()) return std::nullopt;
  const std::string& address = addresses.front().text;
  return NamedAddress{SameName(name, address) ? std::string() : name, address};
}

std::vector<std::uint32_t> Person::AddressNumbers() const {
  std::vector<std::uint32_t> numbers;
  for (const Address& address : addresses) numbers.push_back(address.number);
  return numbers;
}

std::optional<std::string> ParseBookAddress(std::string_view text) {
  NamedAddress mailbox;
  if (!ParseMailbox(text, mailbox) || CountMailboxes(text) != 1 || mailbox.address.size() > kLongestText)
    return std::nullopt;
  const AddressParts parts = SplitAddress(mailbox.address);
  return parts.local_part.empty() || parts.domain.empty() ? std::nullopt : std::optional(mailbox.address);
}

// ---- Reading

Found AddressBookFile::FindStored(std::uint32_t number, StoredRecord& record, AddressEntry& entry) {
  // Hands out the record beside the entry because Drop needs it to delete. Bytes that don't parse
  // are turned down as a match and leave the entry as it was.
  return FindRecord({address_index::kNumbers, number}, record, [&](const StoredRecord& candidate) {
    std::optional<AddressEntry> read = AddressEntry::FromBytes(candidate.bytes);
    if (read) entry = std::move(*read);
    return read.has_value();
  });
}

Found AddressBookFile::FindEntry(std::uint32_t number, AddressEntry& entry) {
  StoredRecord record;
  return FindStored(number, record, entry);
}

// An entry of another kind counts as not found, though it has been copied into the caller's entry
// by then.
Found AddressBookFile::FindOfKind(std::uint32_t number, EntryKind kind, AddressEntry& entry) {
  const Found found = FindEntry(number, entry);
  return found == Found::kFound && entry.kind != kind ? Found::kNone : found;
}

Found AddressBookFile::FindAddress(std::string_view address, AddressEntry& entry) {
  StoredRecord record;
  // Different addresses can share a hash, so each candidate's text is compared before it is
  // accepted.
  return FindRecord({address_index::kAddresses, NameHash(address)}, record, [&](const StoredRecord& candidate) {
    std::optional<AddressEntry> read = AddressEntry::FromBytes(candidate.bytes);
    if (!read || !SameName(read->name, address)) return false;
    entry = std::move(*read);
    return true;
  });
}

Found AddressBookFile::FindReadsMime(std::string_view address, ReadsMime& mime) {
  AddressEntry entry;
  const Found found = FindAddress(address, entry);
  mime = MimeOf(entry);
  return found;
}

Found AddressBookFile::ReadPerson(std::uint32_t number, Person& person) {
  FileReadLock read(*this);
  AddressEntry entry, address;
  const Found found = read ? FindOfKind(number, EntryKind::kPerson, entry) : Found::kFailed;
  if (found != Found::kFound) return found;
  person = {number, std::move(entry.name), std::move(entry.notes), {}, (entry.flags & AddressEntry::kAutomatic) != 0};
  // A member that is gone or is no address is passed over; only a failure to read ends the call,
  // and then the person may be half filled.
  for (std::uint32_t member : entry.members) {
    const Found has_address = FindOfKind(member, EntryKind::kAddress, address);
    if (has_address == Found::kFailed) return has_address;
    if (has_address == Found::kFound) person.addresses.push_back({address.name, MimeOf(address), member});
  }
  return found;
}

// The list is left untouched unless one is found, and ReadMailboxes relies on that.
Found AddressBookFile::ReadList(std::uint32_t number, PersonList& list) {
  AddressEntry entry;
  const Found found = FindOfKind(number, EntryKind::kList, entry);
  if (found == Found::kFound) list = {number, std::move(entry.name), std::move(entry.members)};
  return found;
}

std::optional<std::vector<AddressEntry>> AddressBookFile::ReadLists() {
  std::vector<AddressEntry> lists;
  IndexKey key;
  Found found = key.First(*this, address_index::kLists);
  for (; found == Found::kFound; found = key.Next(*this, address_index::kLists))
    if (FindEntry(key.value(), lists.emplace_back()) == Found::kFailed) return std::nullopt;
  return found == Found::kFailed ? std::nullopt : std::optional(std::move(lists));
}

bool AddressBookFile::VisitPersons(const std::function<void(const Person&)>& visit) {
  FileReadLock read(*this);
  if (!read) return false;
  std::string key(EntryNameKey::kLength, '\0');
  Person person;
  Found found = FirstKey(address_index::kNames, key);
  for (; found == Found::kFound; found = NextKey(address_index::kNames, key)) {
    // Numbers that turn out not to be persons are skipped, and the walk goes on.
    const Found is_person = ReadPerson(EntryNameKey::NumberOf(key), person);
    if (is_person == Found::kFailed) return false;
    if (is_person == Found::kFound) visit(person);
  }
  return found != Found::kFailed;
}

std::optional<Mailboxes> AddressBookFile::ReadMailboxes(const std::vector<std::uint32_t>& entries) {
  FileReadLock read(*this);
  if (!read) return std::nullopt;
  Mailboxes mailboxes;
  std::set<std::uint32_t> seen;
  for (std::uint32_t entry : entries) {
    // Each entry begins as a list of itself. If it is a list, ReadList puts its persons there; if
    // it is a person, the list of one stays. So 5 and a list of 5 and 6 give the mailboxes of 5
    // and 6, once each.
    PersonList list{.persons = {entry}};
    if (ReadList(entry, list) == Found::kFailed) return std::nullopt;
    for (std::uint32_t number : list.persons) {
      Person person;
      if (ReadPerson(number, person) == Found::kFailed) return std::nullopt;
      if (person.Mailbox() && seen.insert(number).second) mailboxes.push_back(*person.Mailbox());
    }
  }
  return mailboxes;
}

// ---- Changing

// Takes the place of the record with its number. Like Drop, it needs the caller's transaction.
bool AddressBookFile::Put(AddressEntry& entry) {
  // Zero asks for a new number, which must be set before the bytes and keys are made from the
  // entry. Otherwise the old record goes first, so that the number stays unique.
  if (entry.number == 0)
    entry.number = NextSerial(kLastNumberAt);
  else if (!Drop(entry.number))
    return false;
  NextSerial(kChangeStampAt);
  StoredRecord record{.bytes = entry.ToBytes()};
  return AppendRecord(record, entry.Keys());
}

bool AddressBookFile::Drop(std::uint32_t number) {
  StoredRecord record;
  AddressEntry entry;
  const Found found = FindStored(number, record, entry);
  // An entry that isn't there counts as dropped, so Put can also store a number that has no record
  // yet.
  if (found != Found::kFound) return found == Found::kNone;
  NextSerial(kChangeStampAt);
  return DeleteRecord(record, entry.Keys());
}

// An address may belong to one person only. The result names the first address that somebody else
// holds, together with the holder; an empty result means that reading failed.
AddressBookFile::Written AddressBookFile::FindOtherHolder(const Person& person) {
  for (const Person::Address& address : person.addresses) {
    AddressEntry known, holder;
    const Found found = FindAddress(address.text, known);
    if (found == Found::kFailed) return {};
    if (found == Found::kNone || known.person == person.number) continue;
    if (FindEntry(known.person, holder) == Found::kFailed) return {};
    return {Written::kAddressTaken, address.text, holder.name};
  }
  return {Written::kDone};
}

bool AddressBookFile::PutPerson(Person& person) {
  Person old;
  const Found found = person.number ? ReadPerson(person.number, old) : Found::kNone;
  if (found == Found::kFailed) return false;
  // A person whose number has gone from the book is stored as a new one. The number is needed now,
  // because the addresses below carry it.
  if (found == Found::kNone) person.number = NextSerial(kLastNumberAt);

  const auto find = [](std::vector<Person::Address>& addresses, const Person::Address& wanted) {
    return std::ranges::find_if(addresses,
                                [&](const Person::Address& known) { return SameName(known.text, wanted.text); });
  };
  // A new address takes the number of one that is gone: the mail that is listed under it stays the person's.
  std::vector<std::uint32_t> free;
  for (const Person::Address& former : old.addresses)
    if (find(person.addresses, former) == person.addresses.end()) free.push_back(former.number);
  auto next_free = free.begin();
  for (Person::Address& address : person.addresses) {
    // An address that stays keeps its number, a new one takes a free number, and 0 makes Put give
    // out the next. If a had 4 and b had 5, then a, c and d get 4, 5 and a fresh number.
    const auto kept = find(old.addresses, address);
    AddressEntry entry{.number = kept != old.addresses.end() ? kept->number
                                 : next_free != free.end()   ? *next_free++
                                                             : 0,
                       .kind = EntryKind::kAddress,
                       .flags = FlagsOf(address.mime),
                       .person = person.number,
                       .name = address.text};
    if (!Put(entry)) return false;
    address.number = entry.number;
  }
  AddressEntry entry{.number = person.number,
                     .flags = static_cast<std::uint8_t>(person.is_automatic ? AddressEntry::kAutomatic : 0),
                     .name = person.name,
                     .notes = person.notes,
                     .members = person.AddressNumbers()};
  // Numbers that were passed on are among the members and already hold their new address, so only
  // those left over are dropped.
  for (const Person::Address& former : old.addresses)
    if (!ContainsId(entry.members, former.number) && !Drop(former.number)) return false;
  return Put(entry);
}

AddressBookFile::Written AddressBookFile::WritePerson(Person& person) {
  // The work is done on a copy, so the caller's person changes only once the commit has succeeded.
  Person stored = person;
  Tidy(stored);
  if (stored.name.empty() || stored.addresses.size() > Person::kMostAddresses) return {};
  FileTransaction change({this});
  const Written written = change ? FindOtherHolder(stored) : Written{};
  // A refusal is committed, too: the caller's transaction goes on.
  if (written.outcome == Written::kFailed || (written.outcome == Written::kDone && !PutPerson(stored)) ||
      !change.Commit())
    return {};
  if (written.outcome == Written::kDone) person = std::move(stored);
  return written;
}

bool AddressBookFile::WriteList(PersonList& list) {
  AddressEntry entry{.kind = EntryKind::kList, .name = CleanName(list.name)}, known;
  if (entry.name.empty() || list.persons.size() > PersonList::kMostPersons) return false;
  FileTransaction change({this});
  Found found = change ? FindOfKind(list.number, EntryKind::kList, known) : Found::kFailed;
  if (found == Found::kFailed) return false;
  if (found == Found::kFound) entry.number = list.number;
  // Persons who are gone and repeated ones are left out, and the order stays: 3, 9, 3 becomes just
  // 3 if 9 no longer exists.
  for (std::uint32_t person : list.persons) {
    found = FindOfKind(person, EntryKind::kPerson, known);
    if (found == Found::kFailed) return false;
    if (found == Found::kFound && !ContainsId(entry.members, person)) entry.members.push_back(person);
  }
  if (!Put(entry) || !change.Commit()) return false;
  // The caller gets the list as stored, with its number, cleaned name and remaining persons.
  list = {entry.number, std::move(entry.name), std::move(entry.members)};
  return true;
}

bool AddressBookFile::RemoveEntry(std::uint32_t number) {
  FileTransaction change({this});
  AddressEntry entry;
  const Found found = change ? FindEntry(number, entry) : Found::kFailed;
  if (found == Found::kFailed) return false;
  // A number that isn't there is no failure. An address isn't removed by itself, since its person
  // would still list it; PutPerson takes care of that.
  if (found == Found::kNone || entry.kind == EntryKind::kAddress) return change.Commit();
  if (entry.kind == EntryKind::kPerson) {
    // The lists are read in full before the first change, because Put alters the index that
    // ReadLists walks.
    std::optional<std::vector<AddressEntry>> lists = ReadLists();
    if (!lists || !std::ranges::all_of(entry.members, [&](std::uint32_t address) { return Drop(address); }))
      return false;
    // Only lists that held the person are written again.
    for (AddressEntry& list : *lists)
      if (std::erase(list.members, number) && !Put(list)) return false;
  }
  return Drop(number) && change.Commit();
}

}  // namespace store
