// What the parts in a text ask of its document: enclosed messages, removals of attachments, and links.
#include <algorithm>

#include "core/file/saved_file.h"
#include "items/offline_mail_base.h"
#include "items/transfer/message_writer.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/readers/doc_r_text.h"
#include "mailapp/windows/readers/open_reader.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "platform/base/resources.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {

using items::MessageItem;

namespace {

// FindSentMessage reads the item with this number, then still checks that it is outgoing.
constexpr std::uint16_t kWritersCopy = 1;
constexpr int kFileNumberDigits = 3;

// The writer's own copy of a message that was sent from here.
std::optional<MessageItem> FindSentMessage(const std::string& message_id) {
  items::OfflineMailBase& mail = GetApp().mail();
  const auto known = mail.base().FindByMessageId(message_id);
  MessageItem item(mail);
  // An id that the base doesn't know and one that it knows with number 0 both end here, before
  // ReadItem is called.
  const bool is_found =
      known && known->number && mail.ReadItem(known->number, kWritersCopy, item) == store::Found::kFound;
  // An item that was read but isn't outgoing counts as not found, so a received message is not
  // taken for the user's own.
  return is_found && item.Is(MessageItem::kOutgoing) ? std::optional(item) : std::nullopt;
}

// Takes the first tray of this kind among the application's documents. The result is null when
// there is none, so callers have to test it.
DocTray* FindTray(TrayKind kind) {
  const std::vector<DocTray*> trays = GetApp().Documents<DocTray>();
  const auto tray = std::ranges::find(trays, kind, &DocTray::kind);
  return tray == trays.end() ? nullptr : *tray;
}

}  // namespace

std::string DocRText::GetExportPath() const { return origin().identity().export_path; }
void DocRText::SetExportPath(const std::string& folder) { origin().SetExportPath(folder); }

// ---- Enclosed messages

std::optional<Original> DocRText::SelectEnclosed(const EnclosedMessage& enclosed) {
  ReleaseSearch(origin());
  items::StoredItem* item = GetItem();
  if (!item) return std::nullopt;
  Original original{.item = *item};
  // The tray kind is set only when this window was opened from a tray; otherwise the field stays
  // empty.
  if (const auto* tray = dynamic_cast<const DocTray*>(&origin())) original.tray = tray->KindOfActiveView();
  // Within joined sections the lines don't count in any one stored text, so all of it is meant.
  if (sections_.empty()) original.enclosed = Original::Enclosed{enclosed.lines, enclosed.is_mail};
  return original;
}

// An action that failed or was cancelled leaves the window open, whatever the caller asked for.
void DocRText::FinishAction(bool succeeded, Then then) {
  if (succeeded && then == Then::kClose) PostClose();
}

void DocRText::ForwardEnclosed(const EnclosedMessage& enclosed, Then then) {
  // The hold is a named local, so it lasts until the method returns and spans the PostClose that
  // FinishAction may make.
  const Hold hold(*this);
  if (const std::optional<Original> original = SelectEnclosed(enclosed))
    FinishAction(ForwardByMail(origin(), *original), then);
}

void DocRText::ReplyToEnclosed(const EnclosedMessage& enclosed, const message::Mailboxes&, Then then) {
  const Hold hold(*this);
  const std::optional<MailingListTarget> list = GetListAddress();
  std::optional<ReplyKind> kind = ReplyKind::kPrivateMail;
  // Mail that didn't come through a list is answered privately without a question. If the question
  // is about mail, there must be a list, since the condition would have failed otherwise; that is
  // why is_mail can be passed as is_mailing_list.
  if (list || !enclosed.is_mail) kind = ChooseReplyKind({.is_mailing_list = enclosed.is_mail});
  // Without a chosen kind SelectEnclosed isn't called and original stays empty. The test below
  // therefore also covers kind, which is dereferenced further down.
  std::optional<Original> original = kind ? SelectEnclosed(enclosed) : std::nullopt;
  if (!original) return;

  // The window stays open for the entries of a digest, whose sender is a machine.
  if (original->enclosed && then == Then::kClose) {
    // These are the headers of the surrounding message, not of the enclosed one. With "From: dora"
    // and "Resent-From: eve" the forwarder is eve; without the second line it is dora.
    message::MessageHeader outer(is_news());
    outer.ParseHeaders(header_lines_);
    original->enclosed->forwarders = outer.resent.from.empty() ? outer.from : outer.resent.from;
  }
  // The list address goes along only for kMailToList, so that a reply of another kind isn't given
  // it.
  FinishAction(OpenReply(origin(), *original, *kind, kind == ReplyKind::kMailToList ? list : std::nullopt), then);
}

void DocRText::SaveEnclosed(const EnclosedMessage& enclosed) {
  const Hold hold(*this);
  const std::optional<Original> original = SelectEnclosed(enclosed);
  if (!original) return;
  const store::Installation& installation = GetApp().installation();
  // The stored item decides which spool is read. What is enclosed decides only the separator, the
  // dialog's title and the file type, because the two kinds can differ. The cast gives both
  // branches one type.
  store::SpoolFile& spool =
      original->item.IsMail() ? static_cast<store::SpoolFile&>(*installation.mail_spool) : *installation.news_spool;
  const items::StoredMessage stored{spool, original->item.message, original->item.sent};
  items::WrittenLines lines{.separator = enclosed.is_mail ? items::Separator::kMailbox : items::Separator::kNewsBatch};
  // The end of the range lies one past its last line, whereas the writer wants the last line
  // itself: 5 to 8 becomes first 5, last 7. The maximum keeps an end of 0 from wrapping around.
  // Without an enclosed range the defaults stay.
  if (original->enclosed) {
    lines.first = enclosed.lines.begin;
    lines.last = std::max<std::size_t>(enclosed.lines.end, 1) - 1;
  }

  uikit::XFileDialog dialog(*frame(),
                            LoadString(enclosed.is_mail ? text::kSaveEnclosedMessage : text::kSaveEnclosedArticle),
                            {.types = {enclosed.is_mail ? uikit::kMailFiles : uikit::kNewsFiles}, .save = true});
  const uikit::FileChoice choice =
      dialog.Run({.name = uikit::DefaultFileStem(enclosed.is_mail ? uikit::FileStem::kMail : uikit::FileStem::kNews),
                  .folder = origin().identity().decode_path,
                  .digits = kFileNumberDigits,
                  .ask = true});
  if (choice == uikit::FileChoice::kCancelled) return;
  // The folder is remembered before anything is written, so the choice holds even if writing
  // fails. Cancelling leaves the old folder.
  origin().SetDecodePath(dialog.GetFolder());
  // The file and the spool report their own failures.
  items::ExportFile file;
  // Declared after the file and therefore destroyed before it.
  core::SavedFile saved(file);
  const bool appends = choice == uikit::FileChoice::kAppend;
  // Each step runs only if the one before succeeded, so Finish is never reached after a failed or
  // partial write.
  static_cast<void>(saved.Open(dialog.GetPathName(), appends ? core::SaveMode::kAppend : core::SaveMode::kReplace) &&
                    items::WriteStoredMessage(stored, lines, items::AppendTo(file)) && saved.Finish());
}

void DocRText::RepostEnclosed(const std::string& message_id, const EnclosedMessage& enclosed, Then then) {
  const Hold hold(*this);
  if (std::optional<MessageItem> sent = FindSentMessage(message_id); sent && sent->IsVisibleToUser()) {
    // A sent message that still lies in an out tray is edited again there; any other visible one
    // opens in a writer. Only without such a copy does the method fall back on the enclosed text.
    DocTray* const out_tray = OutTrayOf(*sent);
    if (!out_tray) return FinishAction(OpenInWriter(origin(), {.item = *sent}), then);
    out_tray->ReEdit(*sent);
    // Read again because ReEdit may have changed the stored item. The action counts as done only
    // if the message still exists and has left the out tray.
    sent = FindSentMessage(message_id);
    return FinishAction(sent && sent->tray() != TrayKind::kOutTray, then);
  }
  std::optional<Original> original = SelectEnclosed(enclosed);
  // The stored item around the enclosed message must be mail; for an article nothing happens.
  if (!original || !original->item.IsMail()) return;
  // The writer gets no tray, as in the call for a sent message above.
  original->tray.reset();
  FinishAction(OpenInWriter(origin(), *original), then);
}

void DocRText::FindOriginal(const std::string& message_id, Then then) {
  const Hold hold(*this);
  const std::optional<MessageItem> sent = FindSentMessage(message_id);
  // A copy that exists but is hidden from the user gets a warning of its own. After either warning
  // the window stays open.
  if (!sent || !sent->IsVisibleToUser())
    return WarnUser(text::kReaderTitle, LoadString(sent ? text::kOriginalIsPrivate : text::kOriginalNotFound));
  // A new window, since the tray's kept reader may be this one, whose part is still running its command.
  if (DocTray* tray = FindTray(sent->tray() == TrayKind::kWasteBasket ? TrayKind::kWasteBasket : TrayKind::kAll))
    FinishAction(OpenInReader(*tray, *sent, {.new_window = true}), then);
}

// ---- Removals

bool DocRText::AddAttachmentRemoval(const items::RemovedPart& part) {
  const Hold hold(*this);
  if (!CanRemoveAttachments()) return false;
  // The list stays sorted by first line and holds each line once, which the binary search relies
  // on. With 10 and 40 marked, 25 goes between them; a second 10 changes nothing and still returns
  // true.
  const auto place = std::ranges::lower_bound(removals_, part.first_line, {}, &items::RemovedPart::first_line);
  if (place == removals_.end() || place->first_line != part.first_line) removals_.insert(place, part);
  return true;
}

void DocRText::CancelAttachmentRemoval(std::size_t first_line) {
  // Erasing keeps the order of the rest. A line that isn't marked is ignored.
  std::erase_if(removals_, [&](const items::RemovedPart& part) { return part.first_line == first_line; });
}

// ---- Links

LinkOrigin DocRText::GetLinkOrigin() const {
  // The values are matched by position, so their order must follow the members of LinkOrigin.
  return {summary_.subject, summary_.date, summary_.from, GroupName(), summary_.reply_to, header_lines_};
}

void DocRText::OpenNewMail(const NewMail& mail) {
  const Hold hold(*this);
  MailDraft draft = DraftOf(mail);
  if (const auto* tray = dynamic_cast<const DocTray*>(&origin()); tray && tray->TagList())
    draft.tags = *tray->TagList();
  // The qualifier is needed: the member of the same name would otherwise hide the free function.
  mailapp::OpenNewMail(origin(), draft);
}

void DocRText::OpenServerMessage(const NewMail& mail) {
  const Hold hold(*this);
  mailapp::OpenServerMessage(origin().OwnerBox(), DraftOf(mail));
}

PartHost::GroupResult DocRText::OpenGroup(const std::string& name) {
  const Hold hold(*this);
  return OpenNewsgroup(name) ? GroupResult::kOpened : GroupResult::kNoStand;
}

}  // namespace mailapp
