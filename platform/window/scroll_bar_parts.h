// One scroll bar, wherever it stands: what it looks like and how the mouse works it. The scroll bar control and the
// bars on a window's edges share it.
//
// The owner passes the mouse on and calls Repeat() from a timer while a press lasts; the bar answers with the codes of
// WM_HSCROLL and WM_VSCROLL.
#pragma once

#include "platform/window/window.h"

enum class ScrollPart { kNone, kLineUp, kPageUp, kThumb, kPageDown, kLineDown };

class ScrollBarParts {
 public:
  // Where the bar stands now, in the units of the points and contexts that are given to it.
  void Place(const RECT& area, bool vertical) { area_ = area, vertical_ = vertical; }
  const RECT& Area() const { return area_; }
  bool Vertical() const { return vertical_; }
  void Enable(bool on) { enabled_ = on; }

  const SCROLLINFO& Info() const { return info_; }
  void SetInfo(const SCROLLINFO& info);  // the position is brought into the range
  void SetPosition(int position);
  int LastPosition() const;  // the furthest that it scrolls to
  bool CanScroll() const { return enabled_ && LastPosition() > info_.nMin; }

  RECT PartRect(ScrollPart part) const;
  ScrollPart HitTest(POINT point) const;
  void Paint(HDC dc) const;

  // Sends one code; the position goes with SB_THUMBTRACK and SB_THUMBPOSITION.
  using Send = std::function<void(int code, int position)>;
  void Press(POINT point, const Send& send);
  void Drag(POINT point, const Send& send);
  void Repeat(const Send& send);
  void Release(const Send& send);  // ends with SB_ENDSCROLL
  ScrollPart Pressed() const { return pressed_; }
  static constexpr unsigned kFirstRepeat = 300, kNextRepeat = 50;  // milliseconds

 private:
  int Along(POINT point) const { return vertical_ ? point.y : point.x; }
  int ButtonLength() const;
  int ThumbLength() const;
  int ThumbStart() const;
  void SendPressed(const Send& send) const;

  RECT area_;
  bool vertical_ = true, enabled_ = true;
  SCROLLINFO info_;
  ScrollPart pressed_ = ScrollPart::kNone;
  POINT mouse_;
  int grip_ = 0;         // where on the thumb the mouse holds it
  int drag_start_ = -1;  // where the held thumb begins, from the area's edge
};
