/*
 * Gives the rest of the program short calls for reading the application's one open address book
 * and for announcing changes to it. Where a result is optional, nothing means that the read
 * failed, while an empty value means that there is none.
 */
#include "mailapp/admin/addresses/book_access.h"

#include "core/app/window_messages.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "store/setup/user_files.h"

namespace mailapp {

using store::Found;

store::AddressBookFile& GetAddressBook() { return GetApp().files().address_book(); }

void NotifyEntriesChanged(const std::vector<std::uint32_t>& entries) {
  // The message carries a pointer to the caller's vector. That works because sending returns only
  // after the windows have handled it; a receiver that needs the numbers later must copy them.
  // Callers that can't name the entries pass an empty vector.
  CWnd::SendMessageToDescendants(GetApp().main_window(), wm::kEntriesChanged, 0, LPARAM(&entries));
}

void OpenMessagesOfPerson(std::uint32_t entry) {
  store::Person person;
  if (GetAddressBook().ReadPerson(entry, person) == Found::kFound && !person.addresses.empty())
    OpenMessageList(person.name, entry, person.AddressNumbers());
}

// A stamp that can't be read counts as 0, the value an AddressListBox starts with.
std::uint32_t GetAddressBookStamp() { return GetAddressBook().GetChangeStamp().value_or(0); }

std::optional<std::vector<std::uint32_t>> ReadEntryMembers(std::uint32_t entry) {
  store::Person person;
  if (GetAddressBook().ReadPerson(entry, person) == Found::kFailed) return std::nullopt;
  return person.AddressNumbers();
}

std::optional<std::string> ReadEntryAddress(std::uint32_t entry) {
  store::Person person;
  if (GetAddressBook().ReadPerson(entry, person) == Found::kFailed) return std::nullopt;
  const std::optional<message::NamedAddress> mailbox = person.Mailbox();
  // A person without a mailbox gives an empty string, so callers can tell this from a failed read.
  return mailbox ? message::FormatMailbox(*mailbox) : std::string();
}

MimeKnowledge LookUpMimeKnowledge(const message::NamedAddress& person) {
  store::ReadsMime mime = store::ReadsMime::kUnknown;
  // A failed lookup ends here too and looks like an address that isn't in the book.
  if (GetAddressBook().FindReadsMime(person.address, mime) != Found::kFound) return MimeKnowledge::kNotListed;
  if (mime == store::ReadsMime::kUnknown) return MimeKnowledge::kUndecided;
  return mime == store::ReadsMime::kYes ? MimeKnowledge::kReadsMime : MimeKnowledge::kNoMime;
}

bool RecordReadsMime(const message::NamedAddress& person) {
  if (!GetAddressBook().RecordReadsMime(person)) return false;
  NotifyEntriesChanged({});
  return true;
}

}  // namespace mailapp
