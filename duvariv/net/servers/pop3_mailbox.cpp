/*
 * Opens a user's mail for one POP3 session, reads its texts and writes read marks and deletions
 * back to the store. Open checks the login, claims the user and a user slot, and loads the
 * entries; Close gives all that back and tells the other programs which boxes changed.
 * RemoveDeleted needs the entries, so it must run before Close.
 */
#include "duvariv/net/servers/pop3_mailbox.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/app/user_rights.h"
#include "core/kit/kit.h"
#include "core/records/file_transaction.h"
#include "duvariv/net/mail/site.h"
#include "duvariv/net/servers/strings.h"
#include "platform/base/host_text.h"
#include "store/admin/admin_file.h"
#include "store/spool/mail_spool.h"

namespace duvariv {

using namespace store;

namespace {

// A name or a password. Mail programs send it in UTF-8, and old ones as it is stored here.
std::string AsStored(const std::string& sent) {
  std::string text;
  // C3 BC becomes FC, for example, while a lone FC isn't UTF-8 and is kept as it came.
  return Windows1252FromUtf8(sent, &text) ? text : sent;
}

}  // namespace

// Test and entry are one step under the lock, so two sessions can't both get the same user.
bool ServedUsers::Claim(std::uint16_t user) {
  std::lock_guard guard(mutex_);
  return users_.insert(user).second;
}

void ServedUsers::Release(std::uint16_t user) {
  std::lock_guard guard(mutex_);
  users_.erase(user);
}

// Both numbers in hexadecimal: message 26 and recipient 1 give "1A-1".
std::string Pop3Mailbox::Entry::UniqueId() const { return FormatStr("%1!lX!-%2!lX!", item.message, item.recipient); }

Pop3Mailbox::Opened Pop3Mailbox::Open(const std::string& name, const std::string& password) {
  // Looks at the normalized text, so that blanks don't pass for a password.
  if (NormalizeKeyText(password).empty()) return Opened::kBadPassword;
  std::uint16_t user = 0;
  const Found found =
      RefreshTables(home_) ? home_.admin->CheckSignOn(AsStored(name), AsStored(password), user) : Found::kFailed;
  if (found != Found::kFound) return found == Found::kNone ? Opened::kBadPassword : Opened::kFailed;
  const std::optional<std::uint32_t> rights = home_.admin->ReadRights(user);
  if (!rights) return Opened::kFailed;
  if (!HasRight(kLocalPop3, *rights, user, home_.seats)) return Opened::kDenied;
  if (!served_.Claim(user)) return Opened::kInUse;

  name_ = name;
  // From here on IsOpen() is true and Close() undoes the claim. The returns above hold nothing
  // yet, and user 0 stands for a closed mailbox.
  user_ = user;
  slot_ = home_.admin->ClaimUserSlot(user, true);
  const Opened result = !slot_ ? Opened::kTooManyUsers : Load() ? Opened::kDone : Opened::kFailed;
  if (result != Opened::kDone) Close();
  return result;
}

// Two bytes in front of each stored line stand where CR LF is sent, so the stored length is the size.
bool Pop3Mailbox::Load() {
  std::optional<std::vector<MailBase::UserMessage>> items = home_.mail->WalkUserMessages(user_);
  if (!items) return false;
  for (const MailBase::UserMessage& item : *items) {
    // A header that can't be read counts as empty, so that one such message doesn't shut the whole
    // mailbox.
    std::string header = home_.mail_spool->ReadHeader(item.message).value_or("");
    // The place in this list is the message number. Deleting only sets a flag, so numbers don't
    // shift during a session.
    entries_.push_back({item, SpoolBlock(header).text_length()});
  }
  return true;
}

void Pop3Mailbox::Close() {
  // Makes a second call harmless: the server closes after QUIT and again at the end of the talk,
  // and the destructor once more.
  if (!IsOpen()) return;
  if (slot_) home_.admin->ReleaseUserSlot(*std::exchange(slot_, std::nullopt));
  served_.Release(std::exchange(user_, 0));
  entries_.clear();
  // The set names each box once, however many of its messages changed.
  reporter_.Notify([boxes = std::exchange(changed_boxes_, {})](InterApp& other) {
    for (std::uint32_t box : boxes) other.Post(kMessageFiled, box);
    if (!boxes.empty()) other.Post(kMailBaseChanged);
  });
}

Pop3Mailbox::Totals Pop3Mailbox::CountUndeleted() const {
  Totals totals;
  for (const Entry& entry : entries_)
    if (!entry.is_deleted) totals = {totals.count + 1, totals.size + entry.size};
  return totals;
}

std::optional<ChunkList> Pop3Mailbox::ReadText(const Entry& entry) {
  std::optional<StoredText> text = home_.mail_spool->ReadMessage(entry.item.message);
  if (!text) return std::nullopt;
  if (text->found) return std::move(text->lines);
  const std::string host = LocalHostName(home_);
  TextBlocks note;
  note.Append("From: Larkmoor_POP3_Server@" + host);
  note.Append("To: " + name_ + "@" + host);
  note.Append("Date: " + CurrentTime().FormatRfc822());
  note.Append("Subject: Message no longer available");
  // Ends the header of the note; TOP counts body lines from here.
  note.Append("");
  note.Append("This message is a replacement, the original message is no longer available");
  ChunkList lines;
  lines.TakeAll(note);
  return lines;
}

// The client has its text whatever becomes of the mark. What others have as well isn't marked: that would claim it for
// this user, whose program fetches everything.
void Pop3Mailbox::MarkRead(Entry& entry) {
  MailBase::UserMessage& item = entry.item;
  StoredRecord record;
  if (item.is_read || home_.mail->FindItem(item.message, item.recipient, record) != Found::kFound ||
      ItemRecord(record.bytes).Is(ItemRecord::kSeveralBoxes))
    return;
  // Set before the store is asked, so a second RETR in this session doesn't try again even if the
  // mark couldn't be written.
  item.is_read = true;
  const std::optional<MailBase::FlagChange> change =
      home_.mail->SetItemFlags(ItemRecord::kRead, ItemRecord::kRead, item.message, item.recipient, user_, item.box);
  changed_boxes_.insert(item.box);
  if (change) changed_boxes_.insert(change->other_boxes.begin(), change->other_boxes.end());
}

bool Pop3Mailbox::RemoveDeleted() {
  const auto count = std::ranges::count(entries_, true, &Entry::is_deleted);
  if (count == 0) return true;
  // The deletions stand or fall together: Commit is reached only when each copy was removed.
  FileTransaction transaction({home_.mail, home_.mail_spool});
  for (const Entry& entry : entries_) {
    if (!entry.is_deleted) continue;
    if (!home_.mail->RemoveUserCopy(entry.item, user_)) return false;
    // Only noted here. Close() sends the news, after the commit.
    changed_boxes_.insert(entry.item.box);
  }
  if (!transaction.Commit()) return false;
  reporter_.Log(text::kPop3Deleted, count, name_);
  return true;
}

}  // namespace duvariv
