/*
 * Gives file sections their common behaviour: a label with sizes, buttons for viewing and removal,
 * and the commands behind them. A derived class supplies the data through GetFile and does the
 * saving; once it calls NoteSaved, viewing and the removal entry can refer to the saved file.
 * Removal takes two steps: kRemove registers the lines with the host and makes the part pending,
 * then kCancelRemove takes that back or kRemoveNow asks the host to carry it out. SetPending
 * switches the label between its normal form and the notice.
 */
#include "mailapp/display/files/file_part.h"

#include <map>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "core/base/text.h"
#include "core/file/path_names.h"
#include "mailapp/display/files/strings.h"
#include "mailapp/display/files/viewed_copies.h"
#include "mailapp/display/part_commands.h"
#include "mailapp/display/part_host.h"
#include "message/decode/decoded_file_name.h"
#include "platform/base/resources.h"
#include "uikit/views/draw_context.h"

namespace mailapp {
namespace {

constexpr unsigned kRemovalIcon = 1851;

// Holds the number of the latest save to each path. All parts share it, so a part can tell that
// another one has saved to the same place since.
std::map<std::string, int> last_saves;  // by the path of the file

std::string_view StartOf(message::PartData& data) {
  // The data is shared and may have been read before, so its position can be anywhere.
  data.Seek(0);
  return data.NextSegment();
}

}  // namespace

// Rounds up to whole kilobytes, so 1 byte is "1k". An M is 1000 of these, or 1,024,000 bytes, and
// further digits are cut off: 1,000,000 bytes give "977k", 1,024,000 give "1.0M" and 20,000,000
// give "19M".
std::string FormatFileSize(std::size_t bytes) {
  const std::string kilobytes = std::to_string((bytes + 1023) / 1024);
  if (kilobytes.size() <= 3) return kilobytes + "k";
  if (kilobytes.size() == 4) return {kilobytes[0], '.', kilobytes[1], 'M'};
  return std::to_string((bytes + 1023) / 1'024'000) + "M";
}

LinePart::Label FilePart::MakeLabel(unsigned first_icon, const std::string& caption, std::size_t size,
                                    std::size_t encoded_size) const {
  if (is_pending_) return {kRemovalIcon, {LoadString(text::kRemovalPending)}, caption};
  const std::string sizes = core::FormatRes(text::kAttachmentSizes, FormatFileSize(size), FormatFileSize(encoded_size));
  if (has_sizes_below_) return {IconOf(first_icon), {caption, sizes}, caption};
  return {IconOf(first_icon), {caption + " : " + sizes}, caption};
}

// The label asks has_sizes_below_, which is only known once the label with everything on one line was measured.
SIZE FilePart::Measure(uikit::DrawContext& context) {
  has_sizes_below_ = false;
  const SIZE size = SectionPart::Measure(context);
  // Printed output stays on one line, and without a view there is no right edge to compare with.
  // When the flag changes, the label does too, so it is measured again.
  has_sizes_below_ = !context.IsPrinting() && view() && size.cx > RightEdge();
  return has_sizes_below_ ? SectionPart::Measure(context) : size;
}

void FilePart::OnViewResized(int, int) {
  // With the sizes below, the current width doesn't tell whether one line would fit by now, so
  // Measure has to try again after each resize.
  if (has_sizes_below_ || GetSize().cx > RightEdge()) PartView::RequestRelayout();
}

std::vector<ButtonInfo> FilePart::PendingRemovalButtons() const {
  if (!is_pending_) return {};
  return {{text::kCancelRemoveButton, part_command::kCancelRemove}, {text::kRemoveNowButton, part_command::kRemoveNow}};
}

void FilePart::AddViewerButtons(std::vector<ButtonInfo>& buttons) const {
  const File file = GetFile();
  // Judges by kind and extension alone, with no data passed. View asks again with the first
  // segment and the final name, so it can still refuse a viewer that was offered here.
  if (IsInWriter() || GetViewerMode(file.kind, file.extension, {}) == ViewerMode::kNotOffered) return;
  buttons.emplace_back(text::kViewerButton, part_command::kViewer);
  buttons.emplace_back(text::kCustomViewerButton, part_command::kCustomViewer);
}

void FilePart::AddRemoveButton(std::vector<ButtonInfo>& buttons) const {
  if (removal_ && !IsInWriter()) buttons.emplace_back(text::kRemoveAttachmentButton, part_command::kRemove);
}

ButtonInfo FilePart::ShowOrHideButton(bool can_show) const {
  if (IsExpanded()) return {text::kFileHideButton, part_command::kHide};
  return {text::kFileShowButton, part_command::kShow, can_show};
}

bool FilePart::RunCommand(unsigned command, const PartContext& context) {
  switch (command) {
    case part_command::kSave:
      Save(context);
      return false;
    case part_command::kViewer:
    case part_command::kCustomViewer:
      View(context, command == part_command::kViewer ? Viewer::kUsual : Viewer::kCustom);
      return false;
    case part_command::kRemove:
      MarkForRemoval(context.host);
      return true;
    case part_command::kCancelRemove:
      // Only MarkForRemoval makes a part pending, and only if removal_ is set, so the access is
      // valid here. The first line is also what the entry was registered with.
      if (is_pending_) context.host.CancelAttachmentRemoval(removal_->lines.begin);
      SetPending(false);
      return true;
    case part_command::kRemoveNow:
      // After a success this part may no longer exist, so nothing may touch a member once
      // RemoveNow has returned true.
      return !RemoveNow(context.host);
    default:
      return SectionPart::RunCommand(command, context);
  }
}

std::string FilePart::ChooseViewName(const File& file, unsigned title) {
  if (file.name.empty()) return {};
  std::string name = file.name;
  // A name without a dot gets the extension that suits the data: "photo" with "JPG" becomes
  // "photo.jpg". It is also the name that stays if the user doesn't answer yes.
  if (name.find('.') == name.npos && !file.extension.empty()) name += "." + core::ToLower(file.extension);
  const message::DecodedFileName better =
      message::AskDecodedFileName(name, {}, file.extension, LoadString(title), core::Alert::Buttons::kYesNo);
  return better.answer == core::kYes ? better.name : name;
}

void FilePart::NoteSaved(const std::string& path) {
  static int saves = 0;
  saved_path_ = path;
  // If one part saves to a path as number 1 and another saves there as number 2, the first finds 2
  // instead of its own 1 and SavedPath returns nothing.
  save_ = last_saves[path] = ++saves;
}

std::string FilePart::SavedPath() const {
  return saved_path_.empty() || last_saves[saved_path_] != save_ ? std::string() : saved_path_;
}

void FilePart::View(const PartContext& context, Viewer viewer) {
  const File file = GetFile();
  const std::string name = ChooseViewName(file, GetViewTitle());
  const std::string extension = name.empty() ? core::ToLower(file.extension) : core::SplitPath(name).extension;
  const ViewerMode mode = GetViewerMode(file.kind, extension, StartOf(*file.data));
  // Decided before a copy is written, so a refusal creates no file.
  if (mode == ViewerMode::kNotOffered || (mode == ViewerMode::kAfterWarning && !AskToViewExecutable())) return;

  // A file serves again only if it still exists and has the extension settled on this time, which
  // may differ from the last time because the user can answer differently.
  const auto suits = [&](const std::string& path) {
    return !path.empty() && core::EqualsNoCase(core::SplitPath(path).extension, extension) &&
           GetFileAttributes(path) != INVALID_FILE_ATTRIBUTES;
  };
  const std::string saved_path = SavedPath();
  // An earlier viewed copy comes first, then the file the user saved, and only then is a new copy
  // written.
  const bool uses_saved = !suits(viewed_copy_) && suits(saved_path);
  if (!uses_saved && !suits(viewed_copy_)) {
    const core::BusyCursor busy;
    viewed_copy_ = WriteViewedCopy(*file.data, name, extension).value_or("");
    if (viewed_copy_.empty()) return;
  }
  ViewFile(context.owner(), std::string(uses_saved ? saved_path : viewed_copy_), file.kind, viewer);
}

void FilePart::MarkForRemoval(PartHost& host) {
  if (!removal_) return;
  const File file = GetFile();
  // The line range is half open but the host wants the last line itself: 10 to 15 is passed as 10
  // and 14. If the host declines, the part stays as it was.
  if (!host.AddAttachmentRemoval({.first_line = removal_->lines.begin,
                                  .last_line = removal_->lines.end - 1,
                                  .wide_spacing = removal_->is_mime_part,
                                  .summary = removal_->summary,
                                  .saved_path = SavedPath(),
                                  .description = file.description == file.name ? "" : file.description,
                                  .file_name = file.name,
                                  .further_lines = removal_->further_lines}))
    return;
  Collapse();
  SetPending(true);
}

// After a success this part may be gone.
bool FilePart::RemoveNow(PartHost& host) {
  if (host.RemoveAttachmentsNow()) return true;
  // The host's call isn't limited to this part, so after a failure all file parts of the model
  // lose their notice.
  for (const auto& object : model()->objects())
    if (auto* const part = dynamic_cast<FilePart*>(object.get())) part->SetPending(false);
  return false;
}

void FilePart::SetPending(bool pending) {
  if (pending == is_pending_) return;
  is_pending_ = pending;
  RequestRelayout();
}

}  // namespace mailapp
