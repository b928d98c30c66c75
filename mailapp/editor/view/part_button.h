// A push button inside an inline object. It is no window: the object draws it, the editor hands it the mouse, and a
// click posts its command to the view, which passes it to the object's OnCommand. Points are those of the document.
#pragma once

#include <string_view>

#include "uikit/bars/hot_spot.h"
#include "uikit/views/draw_context.h"

namespace mailapp {

class EView;

// The commands that a view passes to its inline objects.
inline constexpr unsigned kFirstObjectCommand = 3800, kLastObjectCommand = 3999;

class PartButton {
 public:
  PartButton(std::string_view caption, unsigned command);
  PartButton(const PartButton& other);  // For another object: it has no view and no place yet.
  PartButton& operator=(const PartButton&) = delete;

  unsigned command() const { return spot_.command(); }
  const std::string& caption() const { return spot_.text(); }
  void SetCaption(std::string_view caption) { spot_.SetText(caption, false); }
  bool IsEnabled() const { return spot_.IsEnabled(); }
  bool IsPressed() const { return spot_.IsPressed(); }
  void Enable(bool enabled, bool redraw);

  // Takes its size from its caption in the shared font. Returns its place in a row of buttons, in which it stands at x.
  RECT MeasureCaption(uikit::DrawContext& context, int x, bool enabled);
  void SetSize(SIZE size, HFONT font, bool enabled);  // The font is the caller's.
  SIZE size() const { return size_; }

  void Attach(EView* view);  // Null for none.
  void Draw(uikit::DrawContext& context, POINT row_origin);

  bool HitTest(POINT point);                                                 // False while it is disabled.
  bool OnLButtonDown(UINT keys, POINT point, uikit::MouseCapture& capture);  // Whether it takes the press.
  void OnMouseMove(POINT point, uikit::MouseCapture& capture);
  void OnLButtonUp(POINT point, uikit::MouseCapture& capture);
  void Release(uikit::MouseCapture& capture);  // Without a command.

 private:
  RECT GetRect() const;
  POINT FollowScrolling(POINT point = {});

  uikit::HotSpot spot_;
  EView* view_ = nullptr;
  HFONT own_font_ = nullptr;
  SIZE size_;
  int x_ = 0;
  std::optional<POINT> row_origin_;  // None until it is drawn.
};

HFONT PartButtonFont();  // Shared, and never to be deleted.
void SetArrowCursor();

}  // namespace mailapp
