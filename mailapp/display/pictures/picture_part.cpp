/*
 * Shows one page of a picture within a text and carries out the commands of its context menu.
 * Zooming, rotating, fitting and restoring change the PictureImage and then ask for a new layout.
 * The other commands are translated and run by the nearest file object before the picture. Measure
 * settles the size that Draw relies on: on paper the picture fills it, while on the screen a frame
 * takes up its edge.
 */
#include "mailapp/display/pictures/picture_part.h"

#include <algorithm>
#include <ranges>

#include "mailapp/display/part_commands.h"
#include "mailapp/display/pictures/picture_image.h"
#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/editor/view/part_button.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

using namespace part_command;

constexpr int kBorder = 2;  // a white line, and a black one within it
constexpr int kSlack = 10;  // left free when it is fitted to a page or window
constexpr unsigned kSeparator = 0;
constexpr unsigned kMenu[] = {kSavePicture, kHidePicture, kViewPicture, kViewPictureCustom, kSeparator, kZoom50,
                              kZoom75,      kZoom150,     kZoom200,     kFitPicture,        kSeparator, kRotateLeft,
                              kRotateHalf,  kRotateRight, kSeparator,   kRestorePicture,    kSeparator, kRemovePicture};

// The attachment's command that this one stands for; 0 if the picture carries it out itself.
unsigned AttachmentCommand(unsigned command) {
  switch (command) {
    case kSavePicture:
      return kSave;
    case kHidePicture:
      return kHide;
    case kViewPicture:
      return kViewer;
    case kViewPictureCustom:
      return kCustomViewer;
    case kRemovePicture:
      return kRemove;
    default:
      return 0;
  }
}

}  // namespace

PicturePart::PicturePart(std::shared_ptr<PictureImage> picture)
    : PartView(ObjectType::kPicture), picture_(std::move(picture)) {}

SIZE PicturePart::Measure(uikit::DrawContext& context) {
  // Cleared first, since a part measured for print may be measured for the screen next, and
  // BreaksPrintedPage() must not keep the old answer.
  needs_paper_width_ = false;
  if (!context.IsPrinting()) {
    const SIZE size = picture_->DisplaySize();
    // The frame adds two dots on each side: a picture of 100 by 80 takes 104 by 84.
    return {size.cx + 2 * kBorder, size.cy + 2 * kBorder};
  }
  const auto* const document = dynamic_cast<const DocumentText*>(model());
  const SIZE page = document ? document->EnginePageSize() : SIZE{};
  const auto fitted_to = [&](int width) {
    return picture_->PrintSize(context.GetUnitsPerInch(), {width, page.cy - kSlack});
  };
  const SIZE on_paper = fitted_to(GetDeviceCaps(context.dc(), HORZRES));
  // Tried at the full width of the paper first. Only a fax that comes out wider than the text
  // keeps that size; everything else is fitted to the text's width, less the slack.
  needs_paper_width_ = picture_->IsFax() && page.cx > 0 && on_paper.cx > page.cx;
  return needs_paper_width_ ? on_paper : fitted_to(page.cx - kSlack);
}

// A magnified picture may begin further outside the window than the context's own points reach.
void PicturePart::Draw(uikit::DrawContext& context, POINT origin, bool) {
  const POINT dots = context.units().ToDevice(origin);
  const POINT corner{dots.x - context.origin().x, dots.y - context.origin().y};
  const SIZE size = context.units().ToDevice(GetSize());
  if (context.IsPrinting()) return picture_->Draw(context.dc(), corner, size);

  const RECT frame{origin.x, origin.y, origin.x + size.cx, origin.y + size.cy};
  // The lines lie within one another: if the frame begins at 10, the white line is at 10, the
  // black one at 11, and the picture starts at 12.
  FrameRect(context.dc(), context.ToWindow(frame), GetStockObject(WHITE_BRUSH));
  FrameRect(context.dc(), context.ToWindow(InflateRect(frame, -1, -1)), GetStockObject(BLACK_BRUSH));
  picture_->Draw(context.dc(), {corner.x + kBorder, corner.y + kBorder}, picture_->DisplaySize());
}

bool PicturePart::SetCursor(POINT) {
  SetArrowCursor();
  return true;
}

std::vector<InlineObject::MenuEntry> PicturePart::GetContextMenu() const {
  std::vector<MenuEntry> menu;
  // A writer gets an empty menu. Elsewhere the number of a command is also that of its caption,
  // and a separator has an empty one.
  if (!IsInWriter())
    for (const unsigned command : kMenu) menu.push_back({command == kSeparator ? "" : LoadString(command), command});
  return menu;
}

PartView* PicturePart::FindAttachment() const {
  // Goes backwards, so that the nearest file wins and other pages of the same picture are passed
  // over.
  for (const auto& object : ObjectsBefore() | std::views::reverse)
    if (object->type() == ObjectType::kFile) return dynamic_cast<PartView*>(object.get());
  return nullptr;
}

bool PicturePart::IsCommandEnabled(unsigned command) const {
  if (command == kRestorePicture) return picture_->IsTransformed();
  const unsigned passed = AttachmentCommand(command);
  if (!passed) return std::ranges::count(kMenu, command) > 0;
  const PartView* const attachment = FindAttachment();
  // A command that is passed on depends on the attachment's buttons, so without an attachment it
  // is disabled.
  return attachment && std::ranges::count(attachment->GetButtons(), passed, &ButtonInfo::command) > 0;
}

bool PicturePart::RunCommand(unsigned command, const PartContext& context) {
  if (const unsigned passed = AttachmentCommand(command)) {
    PartView* const attachment = FindAttachment();
    return attachment && attachment->RunCommand(passed, context);
  }
  // An unknown command ends here, before a layout is asked for.
  if (!Transform(command, context.view)) return false;
  RequestRelayout();
  return true;
}

bool PicturePart::Transform(unsigned command, const EView* view) {
  for (const auto& [id, percent] : {std::pair{kZoom50, 50}, {kZoom75, 75}, {kZoom150, 150}, {kZoom200, 200}})
    if (command == id) picture_->ZoomBy(percent);
  // Degrees count to the left, so a turn to the right is 270.
  for (const auto& [id, degrees] : {std::pair{kRotateLeft, 90}, {kRotateHalf, 180}, {kRotateRight, 270}})
    if (command == id) picture_->RotateBy(degrees);
  if (command == kRestorePicture) picture_->ResetTransform();
  // With a window 800 wide and a left margin of 20, the picture gets 800 - 2 * (20 + 2) - 10 =
  // 746. Without a view nothing is zoomed, yet the command still counts as carried out.
  if (command == kFitPicture && view)
    picture_->ZoomToWidth(view->GetClientSize().cx - 2 * (view->GetLeftMargin() + kBorder) - kSlack);
  return std::ranges::count(kMenu, command) > 0;
}

bool PicturePart::OnDoubleClick(EView& view) { return RunCommand(kHidePicture, PartContext::Of(view)); }

std::unique_ptr<InlineObject> PicturePart::Clone(TextModel& target, bool) const {
  // A clone shares the image itself, so zooming or rotating either part changes both. The
  // clipboard gets no picture.
  return target.settings().is_clipboard ? nullptr : std::make_unique<PicturePart>(picture_);
}

}  // namespace mailapp
