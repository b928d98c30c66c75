// How a text document reads a stored item.
#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "items/message_item.h"
#include "mailapp/display/display_part_factory.h"
#include "mailapp/display/shown_text.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/readers/doc_r_text.h"
#include "mailapp/windows/readers/mail_sections.h"
#include "mailapp/windows/readers/questions.h"
#include "mailapp/windows/readers/strings.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/installation.h"

namespace mailapp {

using items::MessageItem;
using items::StoredItem;
using Reading = StoredItem::Reading;

namespace {

// Types that open no titled writer, such as kContents and kCancelling, get the title of the mail
// reader.
unsigned TitleOf(DocRText::Type type) {
  switch (type) {
    case DocRText::Type::kQuoting:
      return text::kReplyWriterTitle;
    case DocRText::Type::kForwarding:
    case DocRText::Type::kForwardingUnchanged:
      return text::kForwardWriterTitle;
    case DocRText::Type::kEditing:
      return text::kCopyWriterTitle;
    case DocRText::Type::kReposting:
      return text::kRepostWriterTitle;
    default:
      return text::kMailReaderTitle;
  }
}

}  // namespace

// Reads the item by itself or joined with its other sections, and reports a failed reading here,
// so callers need no message of their own. After false, text_ is already the new text, perhaps
// only partly filled, while an open view still shows the former one.
bool DocRText::LoadItem(StoredItem& item, const StoredItem::ReadOptions& options) {
  const Hold hold(*this);
  const auto* mail = dynamic_cast<const MessageItem*>(&item);
  // This and the next field are set before the reading because FillHeaderSummary, called back in
  // the middle of it, decides by them whether to warn.
  has_body_ = item.HasText();
  warns_of_partial_ = !mail || !mail->Is(MessageItem::kOutgoing);
  sections_.clear();
  NewText();

  // A search stops at the section with the match, and what is sent on whole is one message.
  const bool is_whole = options.kind == StoredItem::ReadOptions::kAsStored && !options.shown;
  const bool joins = is_whole && !IsSearchOwner(&origin()) && type_ != Type::kForwardingUnchanged &&
                     type_ != Type::kCancelling && !options.prefer_stored_copy;
  // None and an empty list differ. An empty list, or one with a single number, leads to reading
  // the item alone; none means that collecting failed, and then neither branch below reads
  // anything.
  std::optional<Sections> sections = joins ? CollectSections(item) : Sections();
  Reading reading;
  if (sections && sections->size() > 1) {
    reading = JoinSections(item, std::move(*sections));
  } else if (sections) {
    // Without joins the other sections were never looked for, so nothing could be said about their
    // absence.
    const bool lacks_sections = type_ == Type::kReposting && joins && mail && mail->Is(MessageItem::kIsFragment);
    if (lacks_sections && !AskOkCancel(text::kRepostMessageTitle, LoadString(text::kSectionsMissing))) return false;
    using Medium = DisplayPartFactory::Medium;
    DisplayPartFactory parts(type_ == Type::kContents ? Medium::kPaper : Medium::kScreen);
    reading = item.OpenInReader({.text = text_.get(), .parts = &parts, .document = this}, options);
  }

  if (reading.result == Reading::kGone)
    ReportGone(item);
  else if (reading.result != Reading::kShown)
    WarnUser(text::kReaderTitle, LoadString(text::kFailedToRead));
  // A reading can be shown and cancelled at once. That gives no warning, but still counts as not
  // loaded.
  return reading.result == Reading::kShown && !reading.is_cancelled;
}

// Reads the sections as one text and then decides whether to keep it. If it is not kept, the item
// is read again by itself and sections_ stays empty, as LoadItem left it.
Reading DocRText::JoinSections(StoredItem& item, Sections sections) {
  // Put together, they are no longer a message that could be sent again as it is.
  if (type_ == Type::kReposting) SetType(Type::kEditing);
  DisplayPartFactory parts;
  const Reading reading = item.OpenSectionsInReader(sections, {.text = text_.get(), .parts = &parts, .document = this});
  // The checks below judge the list as the reading has left it: it came in with at least two
  // numbers, but may be shorter now.
  if (reading.result != Reading::kShown || reading.is_cancelled) return reading;

  // When a message is edited again, the others may turn out to be a letter of their own, to somebody else.
  const bool are_others = type_ == Type::kEditing && std::ranges::find(sections, item.message) == sections.end();
  if (sections.size() > 1 && !are_others) {
    sections_ = std::move(sections);
    if (type_ != Type::kContents) ReportDecodedFiles();
    return reading;
  }
  // It stands by itself. Read without the others, its files can be removed.
  if (type_ == Type::kReading && sections == Sections{item.message})
    WarnUser(text::kReaderTitle, LoadString(text::kOtherPartsIgnored));
  // The joined text is given up, so that the item is read into an empty one. What the view shows
  // was set aside by the earlier NewText and isn't touched.
  NewText();
  DisplayPartFactory own_parts;
  return item.OpenInReader({.text = text_.get(), .parts = &own_parts, .document = this}, {});
}

// An item that is not a MessageItem gives an empty list, not none, and so is read alone.
std::optional<DocRText::Sections> DocRText::CollectSections(StoredItem& item) {
  Sections numbers;
  if (const auto* mail = dynamic_cast<const MessageItem*>(&item)) {
    const std::optional<std::vector<MessageItem>> sections = FindMailSections(*mail);
    if (!sections) return std::nullopt;
    for (const MessageItem& section : *sections) numbers.push_back(section.message);
  }
  return numbers;
}

void DocRText::ReportDecodedFiles() const {
  const auto [complete, incomplete] = CountDecodedFiles(*text_);
  // Nothing is said when all files are complete. With 3 complete and 1 incomplete, the plural text
  // with 3 is followed by the singular one.
  if (incomplete == 0) return;
  InformUser(text::kReaderTitle,
             core::FormatRes(complete == 1 ? text::kOneFileDecoded : text::kFilesDecoded, complete) + "\n" +
                 core::FormatRes(incomplete == 1 ? text::kOneFileIncomplete : text::kFilesIncomplete, incomplete));
}

void DocRText::ReportGone(const StoredItem& item) {
  if (item.IsMail())
    ReportDeleted(TitleOf(type_));
  else
    WarnUser(text::kNewsReaderTitle, LoadString(text::kArticleExpired));
}

void DocRText::ShowNewText() {
  // The view has to move to the new text before the old one is freed in the next statement, or it
  // would go on using a deleted text.
  if (view_ && replaced_text_) view_->AttachText(*text_);
  replaced_text_.reset();
}

// ---- What the message model calls

DocRText::Answer DocRText::FillHeaderSummary(const message::MessageHeader& header) {
  // The user's outgoing messages never count as partial here, so they are accepted without the
  // first question.
  const bool is_partial = !header.partial_id.empty() && warns_of_partial_;
  if (is_partial && type_ == Type::kReading && has_body_) {
    const std::string warning = LoadString(text::kPortionOfMessage) + LoadString(text::kPartsNotReceived) +
                                LoadString(text::kMayNotBeIntelligible);
    // A refusal returns before summary_ is set, which therefore keeps its former content.
    if (!AskOkCancel(text::kReaderTitle, warning)) return Answer::kRefused;
  }
  // What is sent on is this section alone, even if the others are here.
  const bool is_sent_on = type_ == Type::kForwarding || type_ == Type::kForwardingUnchanged;
  // This asks for partial_id itself and not is_partial, so that forwarding a section of an
  // outgoing message also brings up the question.
  if (is_sent_on && !header.partial_id.empty() &&
      !AskOkCancel(TitleOf(type_), LoadString(text::kPortionOfMessage) + LoadString(text::kMayNotBeIntelligible)))
    return Answer::kRefused;
  is_header_suspect_ = header.is_suspect && type_ == Type::kReading;
  summary_ = SummarizeHeader(header, [this](const std::string& address) { return IsUsersAddress(address); });
  return is_partial ? Answer::kIncomplete : Answer::kAccepted;
}

bool DocRText::IsUsersAddress(const std::string& address) const {
  const store::Installation& installation = GetApp().installation();
  const core::AddressParts parts = core::SplitAddress(address);
  return installation.site->IsLocalDomain(parts.domain) &&
         installation.seats->MayUseEmailName(parts.local_part, core::GetUserRights());
}

message::DisplayText::Kind DocRText::StyleForLine(std::string_view line, bool in_signature) {
  // IsQuoteLine comes last because the news reader passes the line on to its QuoteTracker, which
  // is thus not given lines of a signature.
  const bool is_quoted = type_ == Type::kReading && IsMimeProcessing() && !in_signature && IsQuoteLine(line);
  return message::DisplayText::Kind(is_quoted ? BlockKind::kQuoted : TextKind());
}

bool DocRText::IsQuoteLine(std::string_view line) {
  // Every line starts with an empty mark, so without the first test a text that has no mark would
  // be shown as quoted throughout. With the mark ">", the line ">Hello" is a quote and "Hello" is
  // not.
  return !text_->quote_mark().empty() && line.starts_with(text_->quote_mark());
}

}  // namespace mailapp
