// The writers that begin with nothing but what their callers give them.
#include "mailapp/windows/writers/open_writer.h"

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "mailapp/display/links/mailto.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "mailapp/windows/writers/header/address_list_field.h"
#include "mailapp/windows/writers/header/address_text.h"
#include "mailapp/windows/writers/strings.h"
#include "mailapp/windows/writers/writer_window.h"
#include "platform/base/resources.h"
#include "store/records/id_list.h"

namespace mailapp {
namespace {

using Kind = DocRText::Kind;
using Type = DocRText::Type;

// Null when the file can't be attached, which the user has been told.
std::unique_ptr<DocWText> MakeNewWriter(Kind kind, DocStand& origin, const std::string& file) {
  auto writer = MakeWriter(kind, file.empty() ? Type::kNew : Type::kFromFile, origin);
  if (file.empty()) return writer;
  const core::BusyCursor busy;
  // When the file can't be inserted, the writer is destroyed on return, before any window has been
  // opened for it.
  return writer->text().InsertFileObject(file) ? std::move(writer) : nullptr;
}

// Fills header, tags and body but leaves the signature to the caller, since a letter gets a real
// one and a request to a machine an empty one.
std::unique_ptr<DocWText> MakeDraftWriter(DocStand& origin, const MailDraft& draft) {
  auto writer = MakeNewWriter(Kind::kMail, origin, draft.file);
  if (!writer) return nullptr;
  items::ReplyBuilder& header = writer->header();
  // The recipient is left empty here because SetTo puts in the encoded list just below.
  header.NewMessage(writer->Sender(), "", draft.subject);
  header.SetTo(EncodeNames(draft.to));
  header.SetCc(EncodeNames(draft.cc));
  header.SetBcc(EncodeNames(draft.bcc));
  header.in_reply_to = draft.in_reply_to;
  store::AddIds(writer->ownership().tags, draft.tags);
  writer->InsertBody(draft.body);
  return writer;
}

// Takes the writer over, so a caller that needs it afterwards must keep a reference from before
// the move. The signature goes in last, after any body or attached file.
bool SignAndOpen(std::unique_ptr<DocWText> writer, unsigned title) {
  writer->InsertSignature();
  return OpenWriterWindow(std::move(writer), title);
}

// One address in To and no Cc gives false; two addresses in To, or any Cc entry, give true. Drafts
// that don't come from a link give false whatever they hold. CountAddresses is used rather than
// the size of the list because DraftOf puts the whole To text of a link into a single entry.
bool HasHiddenRecipients(const MailDraft& draft) {
  return draft.is_from_link && (!draft.cc.empty() || CountAddresses(draft.to) > 1);
}

bool OpenRequest(DocStand& origin, const MailDraft& request) {
  auto writer = MakeDraftWriter(origin, request);
  if (!writer) return false;
  // Taken before the move, which leaves `writer` empty. It is used only after OpenWriterWindow has
  // returned true, since a writer that failed to open can't be relied on to exist.
  DocWText& opened = *writer;
  writer->InsertEmptySignature();
  writer->SetForMachine();
  if (!OpenWriterWindow(std::move(writer))) return false;
  if (HasHiddenRecipients(request)) opened.ShowRecipients();
  return true;
}

}  // namespace

bool OpenNewMail(DocStand& origin, const MailDraft& draft) {
  auto writer = MakeDraftWriter(origin, draft);
  if (!writer) return false;
  DocWText& opened = *writer;
  // The title depends on To alone: a draft with only Cc recipients is still titled as a new topic.
  if (!SignAndOpen(std::move(writer), draft.to.empty() ? text::kNewTopicTitle : text::kMailToTitle)) return false;
  if (HasHiddenRecipients(draft)) opened.ShowRecipients();
  return true;
}

// Names in To and Cc pass through DropMisleadingNames because whoever wrote the link chose them.
// The draft's Bcc, file and tags stay empty, and is_from_link makes OpenNewMail show recipients
// that would otherwise go unseen.
MailDraft DraftOf(const NewMail& mail) {
  MailDraft draft{.subject = mail.subject, .in_reply_to = mail.in_reply_to, .body = mail.body, .is_from_link = true};
  if (!mail.to.empty()) draft.to = {DropMisleadingNames(mail.to)};
  for (const std::string& others : mail.cc) draft.cc.push_back(DropMisleadingNames(others));
  return draft;
}

bool StartMailTo(std::string_view text) { return OpenNewMail(*GetApp().default_box(), DraftOf(ParseMailto(text))); }

bool OpenNewListMessage(DocStand& origin, const MailingListTarget& list, const std::string& file) {
  auto writer = MakeNewWriter(Kind::kMail, origin, file);
  if (!writer) return false;
  // The list's name goes into the header only when the household runs the list; for others the
  // address stands alone. The writer itself is told the name in both cases.
  writer->header().AddressTo(writer->Sender(), list.address, list.is_own ? list.name : "");
  writer->SetListName(list.name);
  return SignAndOpen(std::move(writer), text::kUntitledThread);
}

bool OpenNewArticle(DocStand& origin, const std::string& newsgroups, const std::string& file) {
  auto writer = MakeNewWriter(Kind::kNews, origin, file);
  if (!writer) return false;
  // The newsgroups take the place that the recipient has in mail, and the subject is left for the
  // user to fill in.
  writer->header().NewMessage(writer->Sender(), newsgroups, "");
  return SignAndOpen(std::move(writer), text::kUntitledThread);
}

// ---- Requests to machines

bool OpenServerMessage(DocStand& origin, const MailDraft& request) {
  // False covers a file that couldn't be attached as well as a window that didn't open, so the
  // report here may follow one about the file.
  if (OpenRequest(origin, request)) return true;
  ReportOpenFailed(text::kServerMessageTitle);
  return false;
}

bool OpenSubscribeMessage(DocStand& origin, const MailDraft& request) {
  if (OpenRequest(origin, request)) return true;
  WarnUser(text::kSubscribeWriterTitle, LoadString(text::kSubscribeNotDisplayed));
  return false;
}

bool OpenUnsubscribeMessage(DocStand& origin, const MailDraft& request) {
  if (OpenRequest(origin, request)) return true;
  WarnUser(text::kUnsubscribeWriterTitle, LoadString(text::kUnsubscribeNotDisplayed));
  return false;
}

void AnnounceSubscribeMessage() { InformUser(text::kSubscribeToList, LoadString(text::kSubscriptionAnnounced)); }

// Only asks and sends nothing; the request itself is opened by OpenUnsubscribeMessage.
// `with_others` picks the wording into which the list's name is put.
bool ConfirmUnsubscribe(std::string_view list, bool with_others) {
  return AskYesNo(text::kUnsubscribeFromList,
                  LoadString(text::kUnsubscriptionAnnounced) + "\n\n" +
                      core::FormatRes(with_others ? text::kUnsubscribeSeveral : text::kUnsubscribeOne, list));
}

}  // namespace mailapp
