#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {

// TODO(texts): the writers.
bool OpenNewMail(DocStand&, const MailDraft&) { return false; }
bool StartMailTo(std::string_view) { return false; }
bool OpenServerMessage(DocStand&, const MailDraft&) { return false; }
bool OpenSubscribeMessage(DocStand&, const MailDraft&) { return false; }
bool OpenUnsubscribeMessage(DocStand&, const MailDraft&) { return false; }
void AnnounceSubscribeMessage() {}
bool ConfirmUnsubscribe(std::string_view, bool) { return false; }
bool OpenNewListMessage(DocStand&, const MailingListTarget&, const std::string&) { return false; }
bool OpenNewArticle(DocStand&, const std::string&, const std::string&) { return false; }
bool Reply(DocTray&, const items::MessageItem&, DocRText*) { return false; }
bool Forward(DocTray&, const items::MessageItem&, Forwarding, bool) { return false; }
bool CopyMessage(DocTray&, const items::MessageItem&) { return false; }
bool ForwardByMail(DocStand&, const Original&, Forwarding) { return false; }
bool OpenInWriter(DocStand&, const Original&) { return false; }
bool CancelArticle(DocStand&, const Original&) { return false; }
bool OpenReply(DocStand&, const Original&, ReplyKind, const std::optional<MailingListTarget>&) { return false; }
std::optional<ReplyKind> ChooseReplyKind(const ReplyQuestion&) { return {}; }
bool StoreWriters() { return true; }
void ReopenWriters() {}

}  // namespace mailapp
