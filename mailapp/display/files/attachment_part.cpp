// What an attachment is, and how it looks.
#include "mailapp/display/files/attachment_part.h"

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/strings.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/part_data_text.h"
#include "mailapp/display/pictures/picture_part.h"
#include "mailapp/display/pictures/strings.h"
#include "message/html/url.h"
#include "message/mime/tnef_text.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using message::AttachmentDecoder;
using message::CharsetConverter;
using message::Encoding;
using DataPlace = message::EncodedFileInfo::DataPlace;
using Origin = Attachment::Origin;

// Sniffs the contents of a carried file once, and from the result and the attachment's own fields
// works out the caption, the buttons, the size as sent and the text of the section. The
// constructor sets up file_, sniffer_ and location_, on which the later answers rest. Fill tries
// message, TNEF, picture and text in that order, the same tests that CanShow makes for the Show
// button. Decoded pages stay in picture_, so that expanding the section again or cloning it needs
// no second decoding.
constexpr unsigned kFileIcons = 1848;

// Its files stay collapsed, so that data within data is unpacked only as far as the user asks.
class TnefComponents : public message::PartFactory {
 public:
  explicit TnefComponents(int level) : level_(level) {}

  void AddAttachment(message::DisplayText& text, const message::AttachmentInfo& info) override {
    Attachment file{
        .data = info.data, .file_name = info.file_name, .origin = Origin::kTnefComponent, .summary = info.summary};
    InsertPart(TextModel::Of(text), std::make_unique<AttachmentPart>(std::move(file), level_));
  }

 private:
  int level_;
};

bool ShowTnef(TextModel& text, message::PartData& data, int level) {
  // Components sit one level below their section: a section of level 0 gives them level 1.
  TnefComponents components(level + 1);
  return message::ShowTnefWithViews(text, data, components);
}

// Chooses by where the data went, then by whether this is the last piece: kLastPiece with kInCopy
// gives kContainedRepeatedLastPiece.
unsigned PieceNote(const Attachment& file) {
  const bool is_last = file.status == AttachmentDecoder::kLastPiece;
  switch (file.data_place) {
    case DataPlace::kInCopy:
      return is_last ? text::kContainedRepeatedLastPiece : text::kContainedRepeatedPiece;
    case DataPlace::kInWholeFile:
      return is_last ? text::kContainedLastPiece : text::kContainedPiece;
    default:
      return is_last ? text::kContainsLastPiece : text::kContainsPiece;
  }
}

}  // namespace

AttachmentPart::AttachmentPart(Attachment file, int level)
    : FilePart(ObjectType::kFile, level), file_(std::move(file)) {
  // The sniffer gets the type as it was declared, before Complete fills in what was left open. A
  // resent message keeps a default sniffer, so its contents are never examined here.
  if (!IsResent()) sniffer_ = message::ContentSniffer(file_.data.get(), file_.file_name, file_.type, file_.subtype);
  file_.Complete(sniffer_);
  if (!file_.content_location.empty()) location_ = message::ResolveUrl(file_.content_location, file_.content_base);
}

bool AttachmentPart::IsMessage() const {
  return IsResent() || (file_.HasType("message") && core::EqualsNoCase(file_.subtype, "rfc822"));
}

// A declared text type counts only for a file sent as MIME; otherwise the contents must look like
// text.
bool AttachmentPart::IsTextLike() const { return (IsSentAsMime() && file_.HasType("text")) || sniffer_.IsText(); }

// Once decoding has failed, the picture no longer counts as showable, which can disable Show and
// lets Fill go on to the text test.
bool AttachmentPart::IsPictureShowable() const { return IsPictureKind(sniffer_.kind()) && !is_damaged_picture_; }

// The extension that suits the contents; if they tell nothing, the one in the file's name.
std::string AttachmentPart::Extension() const {
  const std::string own = core::SplitPath(file_.file_name).extension;
  if (!sniffer_.extension().empty()) return sniffer_.extension();
  // A declared text file whose contents and name both give no extension gets "txt"; other types
  // may end up with an empty one.
  return own.empty() && file_.HasType("text") ? "txt" : own;
}

std::string AttachmentPart::NameOrDefault() const {
  std::string name = file_.file_name.empty() ? uikit::DefaultFileStem(uikit::FileStem::kAttachment) : file_.file_name;
  // A dot anywhere in the name stops the addition, so "notes.v2" stays as it is, while "scan" with
  // PNG contents becomes "scan.png".
  if (name.find('.') == name.npos && !Extension().empty()) name += "." + core::ToLower(Extension());
  return name;
}

FilePart::File AttachmentPart::GetFile() const {
  return {file_.data, sniffer_.kind(), file_.file_name, Extension(), file_.description};
}

unsigned AttachmentPart::GetViewTitle() const { return text::kViewingAttachment; }

std::string AttachmentPart::EncodedCaption() const {
  std::string caption = LoadString(file_.origin == Origin::kBinHex          ? text::kBinHexCaption
                                   : file_.origin == Origin::kTnefComponent ? text::kTnefComponentCaption
                                                                            : text::kUuencodedCaption);
  // A file of MIME origin gets here only in the writer, when it is to be sent in another way. It
  // then shows the default name if it has none, the same name that GetPostedPart passes on.
  const std::string name = file_.origin == Origin::kMimePart ? NameOrDefault() : file_.file_name;
  caption += name;
  if (file_.status == AttachmentDecoder::kWhole) return caption;
  // The separator needs a name before it; with one, the result looks like "UUEncode: a.bin :
  // (contained part 2 of data)".
  if (!name.empty()) caption += " : ";
  return caption + (file_.IsPiece() ? core::FormatRes(PieceNote(file_), file_.piece) : LoadString(text::kMayBeCorrupt));
}

std::string AttachmentPart::Caption() const {
  const std::string error = file_.data->ok() ? "" : LoadString(text::kFileErrorNote);
  if (IsResent()) return error + file_.description;
  if (IsTnef()) return error + LoadString(text::kTnefCaption);
  // In the writer the form depends on how the file will be sent, in the reader on how it came.
  if (!(IsInWriter() ? IsSentAsMime() : file_.origin == Origin::kMimePart)) return error + EncodedCaption();
  // The description takes precedence over the file name, as in "image/tiff: fax.tif" when only the
  // name is known. With neither, the type stands alone, without the colon.
  const std::string& described = file_.description.empty() ? file_.file_name : file_.description;
  return error + file_.type + "/" + file_.subtype + (described.empty() ? "" : ": " + described);
}

// An estimate that leaves out line breaks and headers.
std::size_t AttachmentPart::EncodedSize() const {
  const std::size_t size = file_.data->size();
  const message::ContentSniffer::Statistics& counts = sniffer_.statistics();
  if (IsResent()) return size;
  // Three bytes become four characters, so 3000 bytes count as 4000. Files not sent as MIME are
  // reckoned the same way.
  if (!IsSentAsMime() || file_.encoding == Encoding::kBase64) return size * 4 / 3;
  if (file_.encoding != Encoding::kQuotedPrintable) return size;
  // An escaped byte takes three characters in place of one, hence two more for each: 1000 bytes
  // with 10 eight-bit ones make 1020.
  return size + 2 * (counts.nuls + counts.controls + counts.eight_bit);
}

LinePart::Label AttachmentPart::GetLabel() const {
  if (file_.IsShownElsewhere()) return {EndIconOf(kFileIcons), {Caption()}};  // without the sign that it opens
  return MakeLabel(kFileIcons, Caption(), file_.data->size(), EncodedSize());
}

unsigned AttachmentPart::GetEndIcon() const { return EndIconOf(kFileIcons); }

std::vector<ButtonInfo> AttachmentPart::GetButtons() const {
  std::vector<ButtonInfo> buttons = PendingRemovalButtons();
  // A pending removal replaces the usual buttons, and a note for data shown elsewhere has none, as
  // there is nothing here to save or open.
  if (!buttons.empty() || file_.IsShownElsewhere()) return buttons;
  if (IsResent()) {
    buttons.push_back(ShowOrHideButton());
    if (IsExpanded()) buttons.emplace_back(text::kFileHeaderButton, part_command::kHeader);
    return buttons;
  }
  if (IsInWriter()) return WriterButtons();
  // TNEF data is a container, so saving is left to the components unpacked from it.
  if (!IsTnef()) buttons.emplace_back(text::kFileSaveButton, part_command::kSave, file_.data->size() > 0);
  buttons.push_back(ShowOrHideButton(CanShow()));
  // A single piece isn't a whole file that a viewer could open.
  if (!file_.IsPiece()) AddViewerButtons(buttons);
  AddRemoveButton(buttons);
  return buttons;
}

std::vector<ButtonInfo> AttachmentPart::WriterButtons() const {
  // Buttons that need this stay in the row but are disabled when the text can't be edited here.
  const bool may_change = IsEditable() && !IsInsideOtherSection();
  std::vector<ButtonInfo> buttons;
  if (IsSentAsMime()) {
    buttons.emplace_back(text::kFilePropertiesButton, part_command::kProperties, may_change);
    buttons.emplace_back(IsInline() ? text::kMakeAttachedButton : text::kMakeInlineButton,
                         part_command::kToggleDisposition, may_change && MayBeInline());
  }
  // An expanded section keeps the button even if its contents no longer count as showable, or it
  // couldn't be collapsed.
  if (IsSentAsMime() || CanShow() || IsExpanded()) buttons.push_back(ShowOrHideButton(CanShow()));
  // Forwarded articles or messages offer their own conversion in place of merging, so the two
  // buttons never appear together.
  if (file_.holds != Attachment::Holds::kAnything)
    buttons.emplace_back(text::kTreatAsForwardedButton, part_command::kTreatAsForwarded, may_change);
  else if (IsTnef() || (IsTextLike() && !IsPictureShowable()))
    buttons.emplace_back(text::kFileMergeButton, part_command::kMerge, may_change);
  return buttons;
}

const std::vector<std::shared_ptr<PictureImage>>& AttachmentPart::EnsurePicture(std::size_t most_pixels,
                                                                                core::Progress* progress) const {
  // Only a result with pages is kept. After a call whose pixel limit was too low, a later call
  // with a higher limit decodes again.
  if (picture_.pages.empty()) picture_ = CreatePicture(file_.data, sniffer_.kind(), most_pixels, progress);
  return picture_.pages;
}

bool AttachmentPart::UnpackTnef(const TextModel& outer) {
  return ShowTnef(MakeHiddenText(outer), *file_.data, GetLevel());
}

bool AttachmentPart::Fill(TextModel& text) const {
  // This comes before the text test, since a message may look like text too and would then be
  // shown raw.
  if (IsMessage()) return InsertMessageText(text, *file_.data, BlockKind::kQuoted);
  if (IsTnef()) {
    // Empty or unreadable TNEF data still counts as filled: a notice between two blank lines takes
    // the place of the components.
    if (!ShowTnef(text, *file_.data, GetLevel()))
      for (const std::string& line : {std::string(), LoadString(text::kNothingInTnef), std::string()})
        text.InsertLine(line);
    return true;
  }
  // A picture that yields no pages falls through, so a file declared as text can still be shown as
  // text.
  if (IsPictureShowable() && FillWithPicture(text)) return true;
  if (!IsTextLike()) return false;
  FillWithText(text);
  return true;
}

bool AttachmentPart::FillWithPicture(TextModel& text) const {
  if (picture_.pages.empty()) {
    const auto progress = core::GetPrompts().ShowProgress(NameOrDefault(), LoadString(text::kProcessingPicture));
    // Cancelling also leaves no pages, but it mustn't mark the picture as damaged, or the user
    // couldn't try again.
    is_damaged_picture_ = EnsurePicture(kAnyPixels, progress.get()).empty() && !progress->IsCancelled();
  }
  for (const auto& page : picture_.pages) InsertPart(text, std::make_unique<PicturePart>(page));
  // With 5 pages in the file and 3 decoded, the line reports 2 of 5 as not shown.
  if (const auto missing = picture_.page_count - std::ssize(picture_.pages); missing > 0)
    text.InsertLine(core::FormatRes(text::kPagesNotShown, missing, picture_.page_count));
  return !picture_.pages.empty();
}

void AttachmentPart::FillWithText(TextModel& text) const {
  // Plain ASCII reads the same either way, so the data is scanned for UTF-8 only when it has
  // eight-bit bytes.
  const int guess = sniffer_.statistics().eight_bit > 0 && IsUtf8Text(*file_.data) ? CharsetConverter::kUtf8
                                                                                   : CharsetConverter::kUnlabelled;
  const int charset = CharsetConverter::CharsetCode(file_.charset, guess);
  InsertFileText(text, *file_.data,
                 {charset == CharsetConverter::kUnknownSet ? guess : charset,
                  sniffer_.statistics().line_ends == message::ContentSniffer::kCr});
}

std::vector<std::string> AttachmentPart::GetHeaderLines() const { return ReadHeaderLines(*file_.data); }

bool AttachmentPart::FindByReference(std::string_view reference, bool by_content_id, bool activate) {
  if (!view() || reference.empty()) return false;
  // The stored id has angle brackets and the reference has none: "a1" matches "<a1>".
  const bool matches = by_content_id ? file_.content_id == "<" + std::string(reference) + ">"
                                     : !file_.content_location.empty() &&
                                           (reference == file_.content_location || reference == location_);
  if (matches && activate) RunCommand(part_command::kViewer, PartContext::Of(*view()));
  return matches;
}

// On the clipboard the text of an expanded section stands for itself.
std::unique_ptr<InlineObject> AttachmentPart::Clone(TextModel& target, bool keep_identity) const {
  const bool for_clipboard = target.settings().is_clipboard;
  if (for_clipboard && ((IsExpanded() && !ShowsImage()) || file_.IsShownElsewhere())) return nullptr;
  Attachment file = file_;
  // A pasted file is like one attached by the user, whatever way it first came. A resent message
  // must keep its origin, on which its caption and contents depend.
  if (for_clipboard && !IsResent()) file.origin = Origin::kMimePart;
  auto copy = std::make_unique<AttachmentPart>(std::move(file), for_clipboard ? 0 : GetLevel());
  if (for_clipboard) return copy;
  copy->CopySection(*this, target, keep_identity);
  // The copy shares the decoded pages; a clipboard copy returns earlier, collapsed and without
  // them.
  copy->picture_ = picture_;
  return copy;
}

InlineObject::Text AttachmentPart::GetText() const {
  return {core::FormatRes(text::kAttachmentWasHere, Caption()), true};
}

message::PostingConverter::Transfer AttachmentPart::GetEncodingLevel(bool with_mime) const {
  // Without MIME the answer is 7-bit whatever the encoding field says.
  return with_mime && file_.encoding == Encoding::k8Bit ? message::PostingConverter::k8Bit
                                                        : message::PostingConverter::k7Bit;
}

message::PostedPart* AttachmentPart::GetPostedPart() {
  // The details are set anew on each call, because the user may have changed the properties since
  // the last one. The result belongs to this part and mustn't outlive it.
  posted_.SetDetails({NameOrDefault(), IsInline(), EncodedSize()});
  return &posted_;
}

}  // namespace mailapp
