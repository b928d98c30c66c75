// The bar above a text that shows its margins and tab stops. The user drags them, clicks to set a tab stop, and drags
// one off the bar to remove it.
//
// A frame creates the bar and shows or hides it. The view gives it the format, and is sent wm::kRulerChanged when the
// user has changed that.
#pragma once

#include <optional>

#include "mailapp/editor/view/ruler/ruler_drag.h"
#include "uikit/draw/mouse_capture.h"
#include "uikit/views/lcontrol_bar.h"

namespace mailapp {

class RulerBar : public uikit::LControlBar {
 public:
  static constexpr unsigned kId = 0xE811;

  [[nodiscard]] bool Create(HWND frame);  // Hidden.

  const RulerFormat& format() const { return format_; }
  void SetFormat(const RulerFormat& format);
  int Origin() const;  // Where the ruler's zero lies in the document.

  const MessageMap& Messages() override;
  void FollowView() override;

 protected:
  void DrawContents(uikit::DrawContext& context) override;
  void OnBarMouseMove(UINT keys, POINT at) override;
  void OnBarLButtonDblClk(UINT keys, POINT at) override { OnBarLButtonDown(keys, at); }
  void OnBarLButtonDown(UINT keys, POINT at) override;
  void OnBarLButtonUp(UINT keys, POINT at) override;

 private:
  void EndDrag(bool drop);
  void OnCancelMode() { EndDrag(false); }
  bool OnEraseBkgnd() { return true; }
  void OnTimer(UINT id);

  RulerFormat format_;
  std::optional<RulerDrag> drag_;
  std::optional<POINT> press_;  // Until the mouse has moved: a mere click leaves a marker where it is.
  uikit::MouseCapture capture_;
  int edges_ = 0;  // The sides of the bar that the mouse is beyond.
};

}  // namespace mailapp
