// Opens the windows in which mail and news are written, and keeps their texts from one session to the next.
//
// A function that returns false has opened nothing: the user cancelled a question, or was told what failed. `origin` is
// the tray or stand whose identity, signature and folders the writer uses.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "message/header/mailbox.h"
#include "message/mime/part_factory.h"
#include "store/mail/tray_key.h"

namespace items {
class MessageItem;
class StoredItem;
}  // namespace items

namespace mailapp {

class DocRText;
class DocStand;
class DocTray;
class Withdrawal;
struct NewMail;

// ---- New mail

struct MailDraft {
  std::vector<std::string> to, cc, bcc;  // Addresses, or "!name" for a mailing list of the household.
  std::string subject, in_reply_to;
  std::vector<std::string> body;  // Its lines.
  std::string file;               // The path of a file to attach.
  std::vector<std::uint32_t> tags;
  bool is_from_link = false;  // Recipients that the first line doesn't show are shown in the header's form.
};
MailDraft DraftOf(const NewMail& link);
bool OpenNewMail(DocStand& origin, const MailDraft& draft = {});
// Starts a message from the default mail box. The text is what follows "mailto:".
bool StartMailTo(std::string_view text);

// Requests to a machine. They get no signature, and may be posted as they are.
bool OpenServerMessage(DocStand& origin, const MailDraft& request);
bool OpenSubscribeMessage(DocStand& origin, const MailDraft& request);
bool OpenUnsubscribeMessage(DocStand& origin, const MailDraft& request);
// The dialogs of the mailing lists call these before the two above.
void AnnounceSubscribeMessage();
[[nodiscard]] bool ConfirmUnsubscribe(std::string_view list, bool with_others);

struct MailingListTarget {
  std::string name;
  std::string address;  // Where it is posted to.
  bool is_own = false;  // The household runs it.
};
bool OpenNewListMessage(DocStand& origin, const MailingListTarget& list, const std::string& file = {});

// ---- New articles

bool OpenNewArticle(DocStand& origin, const std::string& newsgroups, const std::string& file = {});

// ---- From a stored message or article

struct Original {
  items::StoredItem& item;
  // Where a mail message lies. After posting, the user is offered to file it; without a tray it is left alone.
  std::optional<store::Tray> tray = {};
  bool files_automatically = false;
  DocRText* reader = nullptr;  // It shows the item; what is selected there can be quoted.

  // Only this message within the item is meant.
  struct Enclosed {
    message::LineRange lines;
    bool is_mail = true;
    message::Mailboxes forwarders = {};  // Through whom it came; a reply may go to them, too.
  };
  std::optional<Enclosed> enclosed = {};
  Withdrawal* withdrawal = nullptr;  // Takes the message out of the out tray once its writer is open.
};

// These three take a message that is in several mail boxes for the tray's own, and find where it lies themselves.
bool Reply(DocTray& tray, const items::MessageItem& item, DocRText* reader = nullptr);
enum class Forwarding { kQuoted, kUnaltered };
bool Forward(DocTray& tray, const items::MessageItem& item, Forwarding how, bool files_automatically = false);
bool CopyMessage(DocTray& tray, const items::MessageItem& item);  // Its text, in a message to its sender.

bool ForwardByMail(DocStand& origin, const Original& original, Forwarding how = Forwarding::kQuoted);
// Goes on writing a message or an article of the user's own. What another user has sent is forwarded.
bool OpenInWriter(DocStand& origin, const Original& original);
bool CancelArticle(DocStand& origin, const Original& original);

// `list` is the mailing list that the message came through.
enum class ReplyKind { kPrivateMail, kMailToList, kFollowUp };
bool OpenReply(DocStand& origin, const Original& original, ReplyKind kind,
               const std::optional<MailingListTarget>& list = {});
// Asks how an article or a message of a mailing list is to be answered; none after Cancel. Unless `offers_private`,
// only an author who wants answers by mail leads to a question.
struct ReplyQuestion {
  bool is_mailing_list = false;
  bool author_wants_mail = false;
  bool offers_private = true;
};
std::optional<ReplyKind> ChooseReplyKind(const ReplyQuestion& question);

// ---- Unsent edits

// At exit: saves every writer. Returns false, after telling the user, when one can't be saved or is being posted.
[[nodiscard]] bool StoreWriters();
void CloseStoredWriters();
// At start-up, once the desk is there: opens the writers of the last session.
void ReopenWriters();

}  // namespace mailapp
