// What the rest of the program asks of the address book and the administration.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"

namespace message {
struct NamedAddress;
}
namespace uikit {
class XPropertySheet;
}

namespace mailapp {

class DocMailBox;
class DocOff;
class SettingsPage;

// ---- The address book's window. There is one; it handles the Import command itself.
DocOff* OpenAddressBook();  // at start-up; null when it failed
DocOff* AddressBookDoc();   // the open one, or null

// ---- Its entries, for the lists of their messages
std::uint32_t GetAddressBookStamp();  // changes whenever the book does
// The numbers under which the mail base lists an entry's messages. Empty for an entry that has none of its own; nothing
// when the book can't be read.
std::optional<std::vector<std::uint32_t>> ReadEntryMembers(std::uint32_t entry);
// "Ann Example <ann@example.com>"; "" for an entry that can't be written to; nothing when the book can't be read.
std::optional<std::string> ReadEntryAddress(std::uint32_t entry);

// ---- For the readers and writers
// Lets the user pick people and lists from the address book; none after Cancel. An entry is an address with its name,
// or "!name" for a mailing list of the household.
struct PickedAddresses {
  std::vector<std::string> to, cc, bcc;
  bool in_three_lists = false;  // Otherwise all are in `to`, and go into the field that has the focus.
};
std::optional<PickedAddresses> PickAddresses(HWND owner);
// What the address book says of whether somebody's mail program understands MIME.
enum class MimeKnowledge { kNotListed, kUndecided, kNoMime, kReadsMime };
MimeKnowledge LookUpMimeKnowledge(const message::NamedAddress& person);
bool RecordReadsMime(const message::NamedAddress& person);  // Adds an entry if there is none. False after a failure.
// Lets the user change the tags of a message that belongs to the seat. False after Cancel.
bool ChooseTags(HWND owner, std::uint16_t seat, std::vector<std::uint32_t>& tags);

// ---- For the newsgroup dialogs

// Lets the user choose who may read the group: users and workgroups, none for everybody. False after Cancel.
bool ChooseNewsgroupReaders(HWND owner, const std::string& group, std::vector<std::uint16_t>& readers);

// Takes these mailing lists, given by their groups ("!name"), out of the routeing rules, and opens the mail that
// unsubscribes from each.
void SendListUnsubscriptions(const std::vector<std::string>& groups);

// The two buttons of the rating dialogs. They ask the user, and return whether the services have changed.
bool AddRatingService(HWND owner);
bool RemoveRatingService(HWND owner, std::uint32_t service);

// ---- File, New. They make what the user asked for and open it (windows/boxes/open_trays.h).
void RunMailBoxWizard(HWND owner);
void RunMailListWizard(HWND owner);

// ---- File, Configure. The main window enables them by the user's rights.
void ConfigureUsers(HWND owner);  // without the right to alter users: the user's own details
void ConfigureWorkgroups(HWND owner);
void ConfigureEmailNames(HWND owner);
void ConfigureRouteing(HWND owner);
void ConfigureTags(HWND owner);

// ---- The pages "Tags" and "Rules" of "Alter mailbox" (shell/settings/settings_page.h). The first one's Apply sets the
// box's default owner and access in its identity, and calls DocMailBox::StoreBoxSettings with the tags.
std::vector<std::unique_ptr<SettingsPage>> MakeMailBoxPages(uikit::XPropertySheet& sheet, DocMailBox& box);

}  // namespace mailapp
