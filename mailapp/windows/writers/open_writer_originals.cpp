// The writers that begin with a stored message or article.
#include <algorithm>

#include "core/base/busy_cursor.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/trays/tray_row.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "mailapp/windows/writers/open_writer.h"
#include "mailapp/windows/writers/strings.h"
#include "mailapp/windows/writers/withdrawal.h"
#include "mailapp/windows/writers/writer_window.h"
#include "platform/base/resources.h"

namespace mailapp {

using items::MessageItem;

namespace {

using Kind = DocRText::Kind;
using Type = DocRText::Type;

// Makes the writer and loads the original into it. The header builders below read header_lines()
// from the result, so they can only run after this has succeeded; on failure the new writer is
// destroyed and null returned.
std::unique_ptr<DocWText> LoadWriter(Kind kind, Type type, DocStand& origin, const Original& original) {
  const core::BusyCursor busy;
  auto writer = MakeWriter(kind, type, origin);
  return writer->LoadOriginal(original) ? std::move(writer) : nullptr;
}

// A message that is in several mail boxes becomes this one's. None when somebody else was faster.
std::optional<MessageItem> Claimed(DocTray& tray, MessageItem item, unsigned title) {
  // Without a box id there is nothing to claim and the item passes straight through. The callers
  // go on with the returned copy, not with the item they were given.
  if (!tray.box_id() || item.Claim(tray.box_id(), true) == store::Found::kFound) return item;
  ReportDealtWith(title);
  return std::nullopt;
}

// The stored header names no blind recipients, and the message may have reached some of the others already.
bool ChooseRecipientsAgain(DocWText& writer, const MessageItem& sent, const Withdrawal* withdrawal) {
  // A message that was sent in sections has recipients under each of them, so all sections are
  // asked; one without sections stands for itself.
  const std::vector<std::uint32_t> messages = writer.sections().empty() ? std::vector{sent.message} : writer.sections();
  const auto recipients =
      withdrawal ? withdrawal->recipients() : sent.mail().GetRecipientsOfAll(messages, sent.recipient);
  // A list that can't be had stops the opening, whereas an empty one leaves the header as it is.
  if (!recipients) return false;
  if (recipients->empty()) return true;
  const auto reached = std::size_t(std::ranges::count_if(
      *recipients, [](const auto& recipient) { return recipient.status & store::Envelope::kDone; }));
  // With three recipients, one or two reached means partly sent; none or all three doesn't.
  const bool is_partly_sent = reached > 0 && reached < recipients->size();
  // A kept edit that isn't partly sent holds on to the recipients it was saved with. In all other
  // cases the header is rebuilt from the full list, and false from there also stops the opening.
  return (writer.compose_state() && !is_partly_sent) || writer.header().RecipientsForRepost(*recipients);
}

// A stranger has written the header that these recipients come from.
void DropMisleadingRecipients(items::ReplyBuilder& header) {
  for (items::ReplyBuilder::Texts* field : {&header.to, &header.cc})
    for (std::string& line : *field) line = DropMisleadingNames(line);
}

// Called only for a writer without a compose state, because an unsent edit brings its own header,
// which this would overwrite.
void LoadStoredHeader(DocWText& writer) {
  items::ReplyBuilder& header = writer.header();
  header.SetSender(writer.Sender());
  header.LoadForEditing(writer.header_lines());
  // In a message of several sections, "[Club] Trip [2/5]" becomes "[Club] Trip": the last bracket
  // is cut off with all that follows it, and then the space. A message without sections keeps its
  // brackets.
  if (const std::size_t counter = header.subject.rfind('['); !writer.sections().empty() && counter != std::string::npos)
    header.subject = core::Trim(std::string_view(header.subject).substr(0, counter));
  writer.MarkLoadedSignature();
}

}  // namespace

// ---- Replies

std::optional<ReplyKind> ChooseReplyKind(const ReplyQuestion& question) {
  const ReplyKind in_public = question.is_mailing_list ? ReplyKind::kMailToList : ReplyKind::kFollowUp;
  // Yes settles it at once. No isn't a cancel: it leads on to the choice below or, when private
  // mail isn't offered, straight to the public reply.
  if (question.author_wants_mail && AskYesNo(text::kReplyToArticleTitle, LoadString(text::kAuthorWantsMail)))
    return ReplyKind::kPrivateMail;
  if (!question.offers_private) return in_public;
  const core::Answer answer =
      question.is_mailing_list
          ? AskChoice(text::kReplyToListTitle, LoadString(text::kListOrEmail), {text::kReplyToList, text::kReplyByMail})
          : AskChoice(text::kReplyToArticleTitle, LoadString(text::kNewsOrEmail),
                      {text::kReplyToGroup, text::kReplyByMail});
  // The first button is the public reply and the second private mail; any other answer counts as
  // Cancel and gives none.
  if (answer == core::kFirstOwn) return in_public;
  return answer == core::kSecondOwn ? std::optional(ReplyKind::kPrivateMail) : std::nullopt;
}

bool OpenReply(DocStand& origin, const Original& original, ReplyKind kind,
               const std::optional<MailingListTarget>& list) {
  const bool is_follow_up = kind == ReplyKind::kFollowUp;
  auto writer = LoadWriter(is_follow_up ? Kind::kNews : Kind::kMail, Type::kQuoting, origin, original);
  if (!writer) return false;
  if (is_follow_up) {
    writer->header().BuildFollowup(writer->Sender(), writer->header_lines());
  } else {
    // Both the list and the kind are needed. A private reply to a list message still passes the
    // list's address to BuildReply, but with to_list false and no list name.
    const bool to_list = list && kind == ReplyKind::kMailToList;
    const items::ReplyBuilder::ReplySources sources{
        .forwarders = original.enclosed ? original.enclosed->forwarders : message::Mailboxes(),
        .enclosed = writer->enclosed_people(),
        .ignores_resent = original.enclosed.has_value(),
        .list_address = list ? list->address : "",
        .to_list = to_list,
        .own_list = to_list && list->is_own ? list->name : ""};
    if (!writer->header().BuildReply(writer->Sender(), writer->header_lines(), sources)) return false;
    // Has to follow BuildReply, which fills the recipients from the original's header.
    DropMisleadingRecipients(writer->header());
    if (to_list) writer->SetListName(list->name);
  }
  // The attribution goes in before the signature.
  writer->InsertTemplate(origin.identity().attribution);
  writer->InsertSignature();
  return OpenWriterWindow(std::move(writer), is_follow_up ? text::kFollowupWriterTitle : text::kReplyWriterTitle);
}

bool Reply(DocTray& tray, const MessageItem& item, DocRText* reader) {
  std::optional<MessageItem> claimed = Claimed(tray, item, text::kReplyWriterTitle);
  if (!claimed) return false;
  // A filed list also shows what still lies in a tray, but a reply from there leaves it alone.
  const TrayClass listed = tray.box_id() ? ClassOf(claimed->tray()) : tray.GetTrayClass();
  // Original holds a reference to the claimed copy, which therefore has to live until OpenReply
  // returns.
  Original original{.item = *claimed, .reader = reader};
  // For any other class the tray stays unset, so no filing is offered after posting.
  if (IsBoxPane(listed) || listed == TrayClass::kWasteBasket) original.tray = KindOf(listed);
  return OpenReply(tray, original, ReplyKind::kPrivateMail);
}

// ---- Sending on

bool ForwardByMail(DocStand& origin, const Original& original, Forwarding how) {
  const bool is_unaltered = how == Forwarding::kUnaltered;
  auto writer =
      LoadWriter(Kind::kMail, is_unaltered ? Type::kForwardingUnchanged : Type::kForwarding, origin, original);
  if (!writer) return false;
  if (is_unaltered) {
    writer->header().LoadForResend(writer->Sender(), writer->header_lines());
  } else {
    // When the header shows that the message was already sent on, the user's forwarding text is
    // left out, but the signature still goes in. An unaltered message gets neither, so its text
    // stays as its author wrote it.
    const bool was_sent_on = writer->header().PrepareForward(writer->Sender(), writer->header_lines());
    if (!was_sent_on) writer->InsertTemplate(origin.identity().forward);
    writer->InsertSignature();
  }
  return OpenWriterWindow(std::move(writer), text::kForwardWriterTitle);
}

bool Forward(DocTray& tray, const MessageItem& item, Forwarding how, bool files_automatically) {
  std::optional<MessageItem> claimed = Claimed(tray, item, text::kForwardWriterTitle);
  if (!claimed) return false;
  // A tray without a box id can list items from several places, so the kind comes from the view
  // that is active, not from the item.
  const TrayKind kind = tray.box_id() ? claimed->tray() : tray.KindOfActiveView();
  return ForwardByMail(tray, {.item = *claimed, .tray = kind, .files_automatically = files_automatically}, how);
}

// ---- Editing again

bool OpenInWriter(DocStand& origin, const Original& original) {
  // Null for an enclosed message and for an item that isn't a MessageItem, so each use below tests
  // it first.
  const auto* stored = original.enclosed ? nullptr : dynamic_cast<const MessageItem*>(&original.item);
  // Who else may read a sent message must not learn its blind recipients, nor write in its sender's name.
  if (stored && stored->Is(MessageItem::kOutgoing) && !stored->IsWrittenByUser())
    return ForwardByMail(origin, original);
  // An enclosed message says itself whether it is mail. Otherwise an item that isn't a MessageItem
  // counts as news, and a MessageItem is asked.
  const bool is_news = original.enclosed ? !original.enclosed->is_mail : !stored || IsArticle(*stored);
  // A report can't be written by hand, and a section makes no sense without the others.
  const bool is_fixed = stored && (stored->Is(MessageItem::kNullSender) || stored->Is(MessageItem::kIsFragment));
  auto writer =
      LoadWriter(is_news ? Kind::kNews : Kind::kMail, is_fixed ? Type::kReposting : Type::kEditing, origin, original);
  if (!writer) return false;
  if (!writer->compose_state()) LoadStoredHeader(*writer);
  // What was sent on as it was still is its author's, so nobody changes its text.
  if (writer->header().HasForwardHeader() && !writer->Resends()) {
    // The loaded writer is replaced by one for unchanged forwarding, always as mail. The header
    // has to be loaded anew, because nothing carries over from the first writer.
    writer = LoadWriter(Kind::kMail, Type::kForwardingUnchanged, origin, original);
    if (!writer) return false;
    writer->header().LoadForResend(writer->Sender(), writer->header_lines());
  }
  const bool is_own = stored && stored->Is(MessageItem::kOutgoing);
  // Comes after the possible replacement above, so that the recipients end up in the writer that
  // is really opened.
  if (is_own && !is_news && !ChooseRecipientsAgain(*writer, *stored, original.withdrawal)) return false;
  // Incoming mail gives true and an incoming article false, but anything enclosed gives true, even
  // an article.
  const bool is_strangers = original.enclosed || (!is_own && !is_news);  // a report, or what it encloses
  if (is_strangers) DropMisleadingRecipients(writer->header());
  DocWText& opened = *writer;
  if (!OpenWriterWindow(std::move(writer), text::kRepostWriterTitle)) return false;
  // Whoever sent the report chose whom the enclosed message names, and the usual window shows only the first.
  if (is_strangers) opened.ShowRecipients();
  // The withdrawal is finished last, so a failure in any step above returns before the message is
  // taken from the out tray. Its result becomes the result of the whole call.
  return !original.withdrawal || original.withdrawal->Finish(opened);
}

bool CopyMessage(DocTray& tray, const MessageItem& item) {
  std::optional<MessageItem> claimed = Claimed(tray, item, text::kCopyWriterTitle);
  // Without a claim there is no writer either, and Claimed has already told the user. No tray is
  // given, so filing the original isn't offered after posting.
  auto writer = claimed ? LoadWriter(Kind::kMail, Type::kEditing, tray, {.item = *claimed}) : nullptr;
  if (!writer) return false;
  if (!writer->compose_state()) {
    const store::TextPair sender = claimed->GetSender().value_or(store::TextPair());
    // The pair holds the name first and the address second. Without an address To stays empty,
    // even if there is a name.
    const std::string to = sender.second.empty() ? "" : message::FormatMailbox({sender.first, sender.second});
    writer->header().NewMessage(writer->Sender(), to, claimed->GetSubject().value_or(""));
  }
  return OpenWriterWindow(std::move(writer), text::kCopyWriterTitle);
}

bool CancelArticle(DocStand& origin, const Original& original) {
  auto writer = LoadWriter(Kind::kNews, Type::kCancelling, origin, original);
  if (!writer) return false;
  // The check needs the loaded header lines, so the writer exists by now; on refusal it is dropped
  // unopened after the message.
  if (!writer->header().BuildCancel(writer->Sender(), writer->header_lines())) {
    core::GetPrompts().Show({.icon = core::Alert::Icon::kStop,
                             .title = LoadString(text::kCancelArticleTitle),
                             .lines = {LoadString(text::kCancelOwnOnly)}});
    return false;
  }
  writer->InsertBody({LoadString(text::kCancelReason)});
  writer->InsertEmptySignature();
  return OpenWriterWindow(std::move(writer), text::kCancelWriterTitle);
}

}  // namespace mailapp
