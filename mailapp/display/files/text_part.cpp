/*
 * Shows a text of a message, or a part of a report, as a section that can be expanded or
 * collapsed, saved and copied. While the message is read, its lines go to what text() returns: the
 * model if the section is expanded, a hidden text if it is closed. Finish has to follow, as it
 * settles the result that captions, labels, saving and copies draw on. The row that GetFormat
 * finds for the type and subtype decides on caption, icons and file type.
 */
#include "mailapp/display/files/text_part.h"

#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/strings.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/parts/save_file.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using core::EqualsNoCase;

constexpr unsigned kTextIcons = 1839, kUnsupportedIcons = 1842, kReportIcons = 1845, kVCardIcons = 1858;
constexpr int kNameDigits = 2;

// With ": " and "a.txt", "Text" becomes "Text: a.txt". If more is empty, the separator is left out
// too.
std::string Joined(std::string text, std::string_view separator, const std::string& more) {
  return more.empty() ? text : text.append(separator).append(more);
}

}  // namespace

struct TextPart::Format {
  bool is_text;              // or a part of a report
  std::string_view subtype;  // empty for all others
  unsigned caption, icons;
  uikit::FileType file_type;
  bool keeps_extension;  // the one in its name
};

const TextPart::Format& TextPart::GetFormat() const {
  static constexpr Format kFormats[] = {
      {true, "x-vcard", text::kVCardSection, kVCardIcons, uikit::kVCardFiles, false},
      {true, "sgml", text::kSgmlSection, kTextIcons, uikit::kTextFiles, true},
      {true, "html", text::kHtmlSection, kTextIcons, uikit::kHtmlFiles, false},
      {true, "rtf", text::kRtfSection, kTextIcons, uikit::kRtfFiles, false},
      {true, "", text::kAttachedText, kTextIcons, uikit::kTextFiles, true},
      {false, "delivery-status", text::kDeliveryStatusPart, kReportIcons, uikit::kTextFiles, true},
      {false, "disposition-notification", text::kDispositionPart, kReportIcons, uikit::kTextFiles, true},
      {false, "", text::kReportPart, kReportIcons, uikit::kTextFiles, true},
  };
  const Format* format = kFormats;
  // Takes the first row that fits, so the rows with an empty subtype must stay last in their
  // group. They also make sure that the loop ends. text/csv passes four rows and gets
  // kAttachedText, message/delivery-status gets the sixth.
  while (format->is_text != EqualsNoCase(info_.type, "text") ||
         !(format->subtype.empty() || EqualsNoCase(format->subtype, info_.subtype)))
    ++format;
  return *format;
}

// The base is initialised before info_, so info.level is read before info is moved from.
TextPart::TextPart(message::TextPartInfo info, const TextModel& outer)
    : FilePart(ObjectType::kTextSection, info.level), info_(std::move(info)) {
  if (info_.is_closed)
    hidden_while_read_ = &MakeHiddenText(outer);
  else
    BeginExpanded();
}

message::DisplayText& TextPart::text() { return hidden_while_read_ ? *hidden_while_read_ : *model(); }

void TextPart::Finish(const message::TextPartResult& result) {
  result_ = result;
  if (!result_.bytes) result_.bytes = result_.html;
  // The lines as shown serve as the data if there is nothing better. This has to come before
  // InsertEnd, so that the closing line isn't among them. offset() + 1 skips the part itself.
  if (!result_.bytes)
    result_.bytes = MakePartData(IsExpanded() ? ExportLines(*model(), {offset() + 1, model()->cursor()})
                                              : ExportLines(*hidden_text()));
  // vCards and reports keep their own icons and captions whatever their charset.
  if (GetFormat().icons != kTextIcons) result_.is_unsupported = false;
  if (!result.summary.empty() && result.lines.begin < result.lines.end) SetRemoval({result.lines, result.summary});
  hidden_while_read_ = nullptr;
  if (IsExpanded()) InsertEnd();
}

void TextPart::Remove() { model()->DropFrom(offset()); }

unsigned TextPart::FirstIcon() const { return result_.is_unsupported ? kUnsupportedIcons : GetFormat().icons; }

std::string TextPart::Caption() const {
  const Format& format = GetFormat();
  // A text of no special format shows the charset in place of its name. An HTML page keeps its
  // name and has the charset added.
  if (result_.is_unsupported && format.caption == text::kAttachedText)
    return Joined(LoadString(text::kUnsupportedText), ": ", result_.charset_name);
  const std::string caption =
      Joined(LoadString(format.caption), ": ", info_.description.empty() ? info_.file_name : info_.description);
  if (!result_.is_unsupported) return caption;
  return Joined(caption + LoadString(text::kUnsupportedCharset), ", ", result_.charset_name);
}

LinePart::Label TextPart::GetLabel() const {
  if (!GetFormat().is_text) return {IconOf(FirstIcon()), {Caption()}};
  return MakeLabel(FirstIcon(), Caption(), result_.bytes ? result_.bytes->size() : 0, result_.read);
}

std::string TextPart::GetEndCaption() const { return LoadString(text::kEndOfText) + Caption(); }

std::vector<ButtonInfo> TextPart::GetButtons() const {
  std::vector<ButtonInfo> buttons = PendingRemovalButtons();
  // While a removal is pending, its buttons take the place of all others.
  if (!buttons.empty()) return buttons;
  buttons = {{text::kFileSaveButton, part_command::kSave}, ShowOrHideButton()};
  if (GetFormat().is_text) AddViewerButtons(buttons);
  AddRemoveButton(buttons);
  return buttons;
}

FilePart::File TextPart::GetFile() const {
  const Format& format = GetFormat();
  std::string extension = core::SplitPath(info_.file_name).extension;
  // A plain a.diff keeps its extension and so does an HTML page called a.html, but rich text
  // called a.doc gets that of its file type, as does a name without one.
  const bool is_long_html = format.file_type == uikit::kHtmlFiles && EqualsNoCase(extension, "html");
  if (extension.empty() || !(format.keeps_extension || is_long_html))
    extension = uikit::FileTypeExtension(format.file_type);
  return {result_.bytes, message::KindUnknown, info_.file_name, extension, info_.description};
}

unsigned TextPart::GetViewTitle() const { return text::kViewingText; }

void TextPart::Save(const PartContext& context) {
  const File file = GetFile();
  const Format& format = GetFormat();
  SaveProposal proposal{
      .name = ChooseViewName(file, GetViewTitle()),
      .stem = uikit::DefaultFileStem(format.is_text ? uikit::FileStem::kAttachment : uikit::FileStem::kStatus),
      .digits = kNameDigits};
  // An extension that isn't the usual one of the format is proposed by itself, so that the saved
  // file can keep it.
  if (EqualsNoCase(file.extension, uikit::FileTypeExtension(format.file_type)))
    proposal.types = {format.file_type};
  else
    proposal.extension = file.extension;
  if (const auto path = ChooseSaveFile(context, proposal); path && SavePartData(*file.data, *path)) NoteSaved(*path);
}

// An expanded one is copied as its text. A collapsed one becomes an attachment in a message that is written.
std::unique_ptr<InlineObject> TextPart::Clone(TextModel& target, bool keep_identity) const {
  const TextSettings& settings = target.settings();
  if (IsExpanded() && (settings.writer_text || settings.is_clipboard)) return nullptr;
  if (settings.writer_text)
    return std::make_unique<AttachmentPart>(Attachment{.data = result_.bytes,
                                                       .type = info_.type,
                                                       .subtype = info_.subtype,
                                                       .charset = result_.charset_name,
                                                       .description = info_.description,
                                                       .file_name = info_.file_name});
  auto copy = std::make_unique<TextPart>(info_, target);
  // The constructor may have set up a hidden text as if a message were about to be read. No Finish
  // follows for a copy, so the pointer is cleared here.
  copy->hidden_while_read_ = nullptr;
  copy->result_ = result_;
  copy->CopySection(*this, target, keep_identity);
  copy->CopyHiddenText(*this);
  return copy;
}

void TextPart::ExportText(TextModel& target) const {
  // An expanded part adds nothing here, as its lines are already in the text around it.
  if (hidden_text()) target.CopyFrom(*hidden_text(), kWholeText, false);
}

}  // namespace mailapp
