/*
 * Implements the section for an enclosed message: its caption and buttons, and the commands that
 * show it, merge it, quote it or turn it into a file. Merge and Quote first build their result in
 * a separate TextModel and call ReplaceBy as the last step, so a message that can't be read is
 * reported and stays in place. The caption is worked out once from the header, while the texts are
 * made from the data when needed.
 */
#include "mailapp/display/files/forwarded_part.h"

#include "core/base/prompts.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/parts/strings.h"
#include "mailapp/editor/model/edit_context.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

// The result is false in every case, so that a failing command can report and return in one
// statement.
bool ReportUnreadable(unsigned title, unsigned line = text::kEnclosedOpenFailed) {
  core::GetPrompts().Show({.title = LoadString(title), .lines = {LoadString(line)}});
  return false;
}

MessageCaption CaptionOf(const ForwardedMessage& forwarded) {
  const message::MessageHeader& header = forwarded.header;
  // The reply prefix is kept apart from the subject, so it is put back here.
  MessageCaption caption{.is_mail = forwarded.is_mail,
                         .word = LoadString(forwarded.is_mail ? text::kEnclosedMessage : text::kEnclosedArticle),
                         .subject = (header.has_reply_prefix ? "Re: " : "") + header.subject};
  if (!header.from.empty()) {
    const message::NamedAddress& from = header.from.front();
    caption.sender = from.name.empty() ? from.address : from.name + " <" + from.address + ">";
  }
  if (header.date.IsSet()) caption.date = header.date.FormatLong();
  return caption;
}

}  // namespace

// The caption is read from message(), which belongs to posted_, so posted_ must stay declared
// before caption_.
ForwardedPart::ForwardedPart(std::shared_ptr<message::PartData> data, bool is_mail)
    : SectionPart(ObjectType::kMessage, 0),
      posted_(ForwardedMessage(std::move(data), is_mail)),
      caption_(CaptionOf(message())) {}

std::string ForwardedPart::GetEndCaption() const { return LoadString(text::kEndOfEnclosed) + GetTitle(); }

std::vector<ButtonInfo> ForwardedPart::GetButtons() const {
  using namespace part_command;
  std::vector<ButtonInfo> buttons{{text::kMessageShowButton, kShow}};
  if (IsExpanded()) buttons = {{text::kMessageHideButton, kHide}, {text::kMessageHeaderButton, kHeader}};
  if (!IsEditable()) return buttons;
  // Within another section these buttons are still listed, but not enabled.
  const bool may_change = !IsInsideOtherSection();
  buttons.emplace_back(text::kMessageMergeButton, kMerge, may_change);
  buttons.emplace_back(message().is_mail ? text::kQuoteMessageButton : text::kQuoteArticleButton, kQuote, may_change);
  buttons.emplace_back(text::kTreatAsFileButton, kTreatAsFile, may_change);
  return buttons;
}

bool ForwardedPart::Fill(TextModel& text) const { return InsertMessageText(text, *message().data, BlockKind::kQuoted); }

bool ForwardedPart::RunCommand(unsigned command, const PartContext& context) {
  switch (command) {
    case part_command::kShow:
      return Expand() || ReportUnreadable(text::kInspectText);
    case part_command::kHeader:
      ToggleHeaderLines();
      return true;
    case part_command::kMerge:
      return Merge();
    case part_command::kQuote:
      return Quote(context.host);
    case part_command::kTreatAsFile:
      // The two numbers are 0 and 1 for a mail, 1 and 0 for an article.
      ReplaceBy(std::make_unique<AttachmentPart>(
          Attachment::OfMessages(message().data, message().is_mail ? 0 : 1, message().is_mail ? 1 : 0)));
      return true;
    default:
      return SectionPart::RunCommand(command, context);
  }
}

bool ForwardedPart::Merge() {
  // Null means that the message couldn't be read; nothing has been replaced at that point.
  const std::unique_ptr<TextModel> text = CopyOfText();
  if (!text) return ReportUnreadable(text::kMergeMessage);
  ReplaceBy(*text);
  return true;
}

bool ForwardedPart::Quote(PartHost& host) {
  const std::unique_ptr<TextModel> text = MakeInnerModel(*model());
  // The attribution goes in before the kind is set, so it stays outside the quotation: "Bob
  // writes", then ">At one?".
  for (const std::string& line : host.AttributionLines(message().header)) text->InsertLine(line);
  text->set_kind(BlockKind::kQuotedInReply);
  // The header is quoted only if the user has it on display.
  if (ShowsHeaderLines()) text->InsertLines(message().header_lines, text->cursor(), false);
  if (!InsertMessageText(*text, *message().data, BlockKind::kQuotedInReply))
    return ReportUnreadable(text::kMergeMessage);
  // Comes after the last insertion, so that one pass marks both header and body.
  RenewQuoteMarks(*text, {0, text->size()});
  ReplaceBy(*text);
  return true;
}

// On the clipboard the text of an expanded section stands for itself.
std::unique_ptr<InlineObject> ForwardedPart::Clone(TextModel& target, bool keep_identity) const {
  // With null there is no object on the clipboard, only the text that the section shows.
  if (target.settings().is_clipboard && IsExpanded()) return nullptr;
  // The copy shares the message data through its pointer but works out its own caption.
  auto copy = std::make_unique<ForwardedPart>(message().data, message().is_mail);
  copy->CopySection(*this, target, keep_identity);
  return copy;
}

void ForwardedPart::ExportText(TextModel& target) const {
  // While the section is expanded, its body is copied as part of the surrounding text. A collapsed
  // section exports the text it has hidden; if it has none, a copy is made just for this call, and
  // a failure there is reported and adds nothing.
  if (IsExpanded() || hidden_text()) return ExportMessage(target, hidden_text());
  if (const std::unique_ptr<TextModel> text = CopyOfText())
    ExportMessage(target, text.get());
  else
    ReportUnreadable(text::kCopyForwarded, text::kCopyForwardedFailed);
}

InlineObject::Text ForwardedPart::GetText() const { return {"[ " + GetTitle() + " ]", true}; }

std::optional<std::string> ForwardedPart::GetPostingWarning(bool with_mime) const {
  if (with_mime || !message().NeedsMime()) return std::nullopt;
  // Two texts are joined: what is wrong without MIME, and the advice to merge the message first.
  return LoadString(text::kForwardNeedsMime) + LoadString(text::kMergeBeforePosting);
}

message::PostingConverter::Transfer ForwardedPart::GetEncodingLevel(bool with_mime) const {
  return message().GetTransfer(with_mime);
}

}  // namespace mailapp
