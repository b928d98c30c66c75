// What the buttons of an attachment do.
#include "core/base/format.h"
#include "core/base/prompts.h"
#include "mailapp/display/files/attachment_part.h"
#include "mailapp/display/files/attachment_properties_dialog.h"
#include "mailapp/display/files/forwarded_part.h"
#include "mailapp/display/files/strings.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/parts/save_file.h"
#include "mailapp/editor/model/undo_log.h"
#include "platform/base/resources.h"
#include "uikit/views/xfile_dialog.h"

namespace mailapp {
namespace {

using Disposition = Attachment::Disposition;

// Carries out the commands of an attachment's buttons and passes those it doesn't know to
// FilePart. Changed properties go through Change, which swaps the whole Attachment and logs the
// same swap for undo. Treating as forwarded and merging put something else in the part's place
// with ReplaceBy, after which the code here touches no member of the part. Saving may first ask
// about line ends, and giving no answer there ends it.
constexpr int kNameDigits = 3;

std::optional<LineEnds> AskAboutLineEnds() {
  const core::Answer answer = core::GetPrompts().Show(
      {.icon = core::Alert::Icon::kQuestion,
       .title = LoadString(text::kSaveAttachment),
       .lines = {LoadString(text::kBareLineEnds)},
       .buttons = core::Alert::Buttons::kOwn,
       .own_buttons = {LoadString(text::kSaveUnchangedButton), LoadString(text::kTranslateLineEndsButton)}});
  if (answer == core::kFirstOwn) return LineEnds::kUnchanged;
  // Any answer but the two own buttons gives no value, which Save takes as a cancellation.
  return answer == core::kSecondOwn ? std::optional(LineEnds::kCrLf) : std::nullopt;
}

}  // namespace

bool AttachmentPart::RunCommand(unsigned command, const PartContext& context) {
  switch (command) {
    case part_command::kShow:
      return Show();
    case part_command::kHeader:
      ToggleHeaderLines();
      return true;
    case part_command::kProperties:
      return EditProperties(context.owner());
    case part_command::kToggleDisposition: {
      Attachment changed = file_;
      // This goes by what IsInline says rather than by the stored field, so a disposition that was
      // never set turns into inline.
      changed.disposition = IsInline() ? Disposition::kAttachment : Disposition::kInline;
      Change(std::move(changed));
      return true;
    }
    case part_command::kTreatAsForwarded:
      ReplaceBy(std::make_unique<ForwardedPart>(file_.data, file_.holds == Attachment::Holds::kOneMessage));
      return true;
    case part_command::kMerge:
      return Merge();
    default:
      return FilePart::RunCommand(command, context);
  }
}

bool AttachmentPart::Show() {
  if (Expand()) return true;
  core::GetPrompts().Show({.icon = core::Alert::Icon::kInformation,
                           .title = LoadString(text::kShowAttachment),
                           .lines = {LoadString(text::kAttachmentNotShown)}});
  // A failed attempt may have marked the picture as damaged, and the buttons must then be drawn
  // anew with Show disabled.
  RequestRelayout();
  // The command counts as handled even so, since the user has been told.
  return true;
}

void AttachmentPart::Save(const PartContext& context) {
  const std::optional<LineEnds> line_ends = sniffer_.HasBareLineEnds() ? AskAboutLineEnds() : LineEnds::kUnchanged;
  if (!line_ends) return;
  const File file = GetFile();
  const std::optional<std::string> path =
      ChooseSaveFile(context, {.name = ChooseViewName(file, text::kAttachmentDecoding),
                               .stem = uikit::DefaultFileStem(uikit::FileStem::kMime),
                               .digits = kNameDigits,
                               .extension = file.extension,
                               .type_name = core::FormatRes(text::kFilesOfSubtype, file_.subtype)});
  // Only an unchanged copy is noted as the saved file. With line ends translated, the 8 bytes of
  // "one\ntwo\n" become 10 on disk, which is no longer the attachment's data.
  if (path && SavePartData(*file.data, *path, *line_ends) && line_ends == LineEnds::kUnchanged) NoteSaved(*path);
}

// What is inline is shown, and what is attached isn't.
void AttachmentPart::Change(Attachment changed) {
  TextModel& body = *model();
  UndoLog* const log = UndoLog::Of(body);
  // The group joins the swap and the showing or hiding below into one step for undo.
  const UndoLog::Group group(log);
  const auto other = std::make_shared<Attachment>(std::move(changed));
  // The part is looked up by its offset each time, since the object there may have been replaced
  // before an undo. A swap is its own inverse, so the same function serves undo and redo and
  // ignores its argument.
  const auto exchange = [&body, place = offset(), other](bool) {
    auto* const part = dynamic_cast<AttachmentPart*>(body.ObjectAtOffset(place));
    if (!part) return;
    std::swap(part->file_, *other);
    part->RequestRelayout();
  };
  // This must be read before the swap, which changes what IsInline answers.
  const bool was_inline = IsInline();
  exchange(true);
  if (log) log->AddAction(exchange);
  if (IsInline() == was_inline) return;
  if (was_inline)
    Collapse();
  else
    Show();
}

bool AttachmentPart::EditProperties(HWND owner) {
  Attachment changed = file_;
  // The dialog gets the disposition in effect: one not set, or inline where that isn't possible,
  // appears as attached.
  changed.disposition = IsInline() ? Disposition::kInline : Disposition::kAttachment;
  if (!EditAttachmentProperties(owner, changed, sniffer_, IsPictureShowable())) return false;
  Change(std::move(changed));
  return true;
}

bool AttachmentPart::Merge() {
  const std::unique_ptr<TextModel> text = CopyOfText();
  // Without a copy of the text the part stays in place and the command reports failure.
  if (text) ReplaceBy(*text);
  return text != nullptr;
}

}  // namespace mailapp
