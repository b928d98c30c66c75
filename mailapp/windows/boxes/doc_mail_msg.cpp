/*
 * Lists the messages of an address book entry and follows that entry, or holds a fixed list when
 * tracked_entry_ is 0. The following happens in Selector, which compares the book's stamp with the
 * one last seen and reads the members again when they differ.
 */
#include "mailapp/windows/boxes/doc_mail_msg.h"

#include "core/app/user_rights.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/strings.h"
#include "mailapp/windows/writers/open_writer.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/installation.h"

namespace mailapp {
namespace {

// One of the user's own names. A workgroup's name is not: others receive its mail, too.
bool IsOwnAddress(const std::string& address) {
  const store::Installation& home = GetApp().installation();
  const std::size_t at = address.rfind('@');
  // The last @ parts name and domain, so a@b@c gives the domain c.
  if (at == address.npos || !home.site->IsLocalDomain(address.substr(at + 1))) return false;
  const std::optional<store::EmailName> name = home.seats->FindEmailName(address.substr(0, at));
  return name && home.seats->Admits(name->seats, core::GetUserRights()) && !home.seats->FindWorkgroup(name->owner);
}

}  // namespace

DocMailMsg::DocMailMsg(const std::string& name) : DocMailFil(kMessageListSection, name, TrayKind::kMailList) {
  SetTitle(ReadTitle());
  selector_ = ReadValues();
  // A sole value is tracked. book_stamp_ is still empty here, so the first Selector call reads the
  // members.
  if (selector_.size() == 1) tracked_entry_ = selector_.front();
}

DocMailMsg::DocMailMsg(const std::string& name, const std::string& title, std::uint32_t entry,
                       const std::vector<std::uint32_t>& entries)
    : DocMailFil(kMessageListSection, name, TrayKind::kMailList),
      tracked_entry_(entry),
      book_stamp_(GetAddressBookStamp()) {
  selector_ = entries;
  WriteTitle(title);
  WriteValues(entry ? std::vector{entry} : entries);
}

const std::vector<std::uint32_t>& DocMailMsg::Selector() {
  if (!tracked_entry_) return selector_;
  const std::uint32_t stamp = GetAddressBookStamp();
  // An empty stamp equals no number and forces a read. After that, 5 against 5 keeps the list and
  // 5 against 6 reads it again.
  if (std::exchange(book_stamp_, stamp) == stamp) return selector_;
  const std::optional<std::vector<std::uint32_t>> members = ReadEntryMembers(tracked_entry_);
  // An entry without members becomes a fixed list of itself and is tracked no more. A read without
  // a result lists nothing, and the next try waits for another stamp.
  if (members && members->empty())
    selector_ = {std::exchange(tracked_entry_, 0)};
  else
    selector_ = members.value_or(std::vector<std::uint32_t>());
  return selector_;
}

bool DocMailMsg::HasEntryIn(const std::vector<std::uint32_t>& entries) const {
  return tracked_entry_ && std::ranges::find(entries, tracked_entry_) != entries.end();
}

void DocMailMsg::NewMessage(const std::string& path) {
  // A fixed list gives an empty address and opens a writer without a recipient; a tracked entry
  // that yields no address at all opens none.
  const std::optional<std::string> address = tracked_entry_ ? ReadEntryAddress(tracked_entry_) : std::string();
  if (!address) return;
  MailDraft draft{.file = path};
  message::NamedAddress parsed;
  if (!address->empty() && message::ParseMailbox(*address, parsed) && !IsOwnAddress(parsed.address))
    draft.to = {*address};
  OpenNewMail(OwnerBox(), draft);
}

unsigned DocMailMsg::OwnEmptyTextId(const CView&) const { return text::kNoMessagesListed; }

}  // namespace mailapp
