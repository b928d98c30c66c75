// One page of a picture, within the section of its attachment. Its context menu zooms and rotates it, and passes the
// other commands on to the attachment.
#pragma once

#include "mailapp/display/parts/part_view.h"

namespace mailapp {

class PictureImage;

class PicturePart : public PartView {
 public:
  explicit PicturePart(std::shared_ptr<PictureImage> picture);

  std::vector<MenuEntry> GetContextMenu() const override;
  bool IsCommandEnabled(unsigned command) const override;
  bool RunCommand(unsigned command, const PartContext& context) override;
  bool IsDoubleClickable() const override { return !IsInWriter(); }
  bool OnDoubleClick(EView& view) override;  // hides it
  bool SetCursor(POINT point) override;
  bool AcceptsCaret() const override { return false; }
  bool BreaksPrintedPage() const override { return needs_paper_width_; }
  std::unique_ptr<InlineObject> Clone(TextModel& target, bool keep_identity) const override;

 private:
  SIZE Measure(uikit::DrawContext& context) override;
  void Draw(uikit::DrawContext& context, POINT origin, bool selected) override;
  PartView* FindAttachment() const;
  bool Transform(unsigned command, const EView* view);

  std::shared_ptr<PictureImage> picture_;
  bool needs_paper_width_ = false;  // a printed fax that is wider than the text
};

}  // namespace mailapp
