// The base of every document of the mail program. A document has one frame; AppOff::OpenFrame makes it.
#pragma once

#include <string_view>

#include "uikit/views/xmdi_document.h"

namespace mailapp {

class DocStand;
class FrameKid;

class DocOff : public uikit::XMDIDocument {
 public:
  ~DocOff() override;

  void SetTitle(std::string_view title) override;  // cut to 200 characters

  FrameKid* frame() const { return frame_; }  // from the frame's WM_CREATE on; null for a document without a window
  bool IsFrameMinimized() const;              // True also without a frame.
  void EnableIfShown(CCmdUI& ui, bool condition = true) const { ui.Enable(condition && !IsFrameMinimized()); }
  void BringToFront();     // activates the frame, and opens it if it is an icon
  bool IsInFront() const;  // of the program's documents, and not minimised
  // The keyboard is in this document: no other one is in front of it, no dialog, and no other program.
  bool IsInUse() const;

  virtual void SetFrameIcon();  // Shows the icon of the frame's kind.

  // Every open document hears of a stand or tray that is about to close. One that was opened from it closes itself, or
  // forgets it.
  virtual void OriginClosing(DocStand&) {}

 private:
  friend class FrameKid;
  FrameKid* frame_ = nullptr;
};

}  // namespace mailapp
