#include "mailapp/windows/writers/doc_w_mail.h"

#include "core/text/eight_bit.h"
#include "mailapp/commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/writers/frame_w_text.h"
#include "mailapp/windows/writers/header/mail_header_form.h"
#include "mailapp/windows/writers/mime_recipients.h"
#include "mailapp/windows/writers/strings.h"
#include "platform/base/resources.h"
#include "platform/window/thread_call.h"

namespace mailapp {
namespace {

using Entries = std::vector<std::string>;

void Append(Entries& entries, const Entries& added) { entries.insert(entries.end(), added.begin(), added.end()); }

Entries AllRecipients(const items::ReplyBuilder& header) {
  Entries all = header.GetTo();
  Append(all, header.GetCc());
  Append(all, header.GetBcc());
  return all;
}

// A file, or a forwarded message that isn't plain ASCII.
bool NeedsMime(InlineObject& object) {
  const message::PostedPart* const part = object.GetPostedPart();
  return part && (!part->NameInText().empty() || object.GetPostingWarning(false) ||
                  object.GetEncodingLevel(false) != message::PostingConverter::k7Bit);
}

// Without MIME, many mail programs show such text as gibberish.
bool NeedsMime(const TextModel& text, TextRange range = kWholeText) {
  for (const TextRecord& record : text.Records(range))
    if (record.object ? NeedsMime(*record.object) : core::HasEightBit(record.text)) return true;
  return false;
}

// Empties the lists if the user wants their addresses replaced. Returns false after Cancel.
bool AskToReplace(std::initializer_list<Entries*> lists) {
  std::size_t count = 0;
  for (const Entries* list : lists) count += CountAddresses(*list);
  if (count == 0) return true;
  const core::Answer answer =
      AskChoice(text::kLookUpAddressTitle, LoadString(count == 1 ? text::kReplaceAddress : text::kReplaceAddresses),
                {text::kReplaceAddressButton, text::kAddAddressButton});
  if (answer != core::kFirstOwn) return answer == core::kSecondOwn;
  for (Entries* list : lists) list->clear();
  return true;
}

}  // namespace

const MessageMap& DocWMail::Messages() {
  static const MessageMap map{DocWText::Messages(), {OnCommand(command::kAddressBook, &DocWMail::LookUpAddress)}};
  return map;
}

HeaderForm* DocWMail::MakeHeaderForm() { return new MailHeaderForm; }
MailHeaderBar& DocWMail::bar() const { return static_cast<FrameWMail&>(window()).header_bar(); }

// A reply to an article is tagged with its newsgroups. Those that a letter names would open the answer to whoever may
// use their tags.
DocRText::Answer DocWMail::FillHeaderSummary(const message::MessageHeader& header) {
  if (header.IsNews()) static_cast<void>(GetApp().mail().base().AddNewsTags(header.newsgroups, ownership().tags));
  return DocWText::FillHeaderSummary(header);
}

// ---- MIME

void DocWMail::OnViewReady(EView& view) {
  DocWText::OnViewReady(view);
  checked_recipients_ = AllRecipients(ReadHeader());
  watch_.emplace(*this);
  if (!SendsMime() && NeedsMime(text())) CheckMimeSoon();
}

void DocWMail::ContentWatch::OnTextChanged(const TextChange& change) {
  if (writer.is_mime_chosen_ || writer.SendsMime() || change.what != TextChange::kContent || !change.inserted) return;
  if (NeedsMime(writer.text(), {change.offset, change.offset + change.inserted})) writer.CheckMimeSoon();
}

// The text can't be changed while it tells of a change, and the window may be gone before it next looks for a message.
void DocWMail::CheckMimeSoon() const {
  PostThreadCall(GetCurrentThreadId(), [frame = window().m_hWnd] {
    if (auto* const writer = CWnd::FromHandle<FrameWMail>(frame)) writer->TextViewFocused();
  });
}

void DocWMail::ChooseMime(bool is_mime) {
  is_mime_chosen_ = true;
  ApplyMime(is_mime);
}

void DocWMail::CheckMime() {
  if (is_mime_chosen_ || Resends() || IsPosting() || !view()) return;
  items::ReplyBuilder header = ReadHeader();
  Entries recipients = AllRecipients(header);
  const bool needs_mime = NeedsMime(text());
  if (recipients == checked_recipients_ && (SendsMime() || !needs_mime)) return;
  checked_recipients_ = std::move(recipients);
  header.Reparse();
  const MimeRecipients people(header.parsed, mime_addresses_);
  const bool is_mime = people.AllReadMime() || (needs_mime && !people.SomeLackMime());
  // Nobody could read a forwarded message that has lost what its encoding was.
  if (!is_mime && text().AskObjects(false)) return;
  if (is_mime != SendsMime()) ApplyMime(is_mime);
}

void DocWMail::ApplyMime(bool is_mime) {
  const Hold hold(*this);
  text().settings().is_mime = is_mime;
  bar().ShowMime(is_mime);
  NoteChange();
  for (const auto& object : text().objects()) text().Invalidate(*object);
  view()->RefreshAfterPartChange();
  view()->ShowMimeNotice();
}

// ---- The address book

void DocWMail::LookUpAddress() {
  const unsigned focused_field = form() ? static_cast<MailHeaderForm*>(form())->FocusInCcOrBcc() : 0;
  if (const std::optional<PickedAddresses> picked = PickAddresses(window())) AddAddresses(*picked, focused_field);
}

void DocWMail::AddAddresses(const PickedAddresses& picked, unsigned focused_field) {
  items::ReplyBuilder changed = ReadHeader();
  Entries to = changed.GetTo(), cc = changed.GetCc(), bcc = changed.GetBcc();
  if (picked.in_three_lists) {
    if (!AskToReplace({&to, &cc, &bcc})) return;
    Append(to, picked.to);
    Append(cc, picked.cc);
    Append(bcc, picked.bcc);
  } else {
    Entries& target = focused_field == MailHeaderForm::kCc ? cc : focused_field == MailHeaderForm::kBcc ? bcc : to;
    if (target.size() == 1 && !AskToReplace({&target})) return;
    Append(target, picked.to);
  }

  // An open form holds the copies until its OK.
  items::ReplyBuilder& receiver = form() ? changed : header();
  receiver.SetCc(cc);
  receiver.SetBcc(bcc);
  if (form()) static_cast<MailHeaderForm*>(form())->ShowBuilderAddresses(changed);
  bar().ShowAddresses(to);
  NoteChange();
  if (!form()) CheckMime();
}

}  // namespace mailapp
