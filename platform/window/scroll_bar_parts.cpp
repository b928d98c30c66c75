/*
 * Works out where the parts of a scroll bar lie from its area, range and position, afresh at each
 * call, so that painting and hit testing agree. A press is remembered from Press to Release, with
 * Drag and Repeat in between. The mouse changes only the tracked position and sends codes; the
 * thumb stays where it was let go only if the owner answers with SetPosition or SetInfo.
 */
#include "platform/window/scroll_bar_parts.h"

#include <algorithm>

#include "platform/window/bevel.h"

void ScrollBarParts::SetInfo(const SCROLLINFO& info) {
  info_ = info;
  // SetPosition clamps between nMin and LastPosition(), so the range must not be reversed.
  info_.nMax = std::max(info.nMax, info.nMin);
  SetPosition(info.nPos);
}

void ScrollBarParts::SetPosition(int position) { info_.nPos = std::clamp(position, info_.nMin, LastPosition()); }

int ScrollBarParts::LastPosition() const {
  // The last page ends at nMax: 0 to 99 with a page of 10 scrolls to 90. A page of 0 counts as 1,
  // and one larger than the range leaves nMin. 64 bits keep the unsigned page from wrapping.
  auto last = std::int64_t{info_.nMax} - std::max(std::int64_t{info_.nPage} - 1, std::int64_t{0});
  return int(std::max(last, std::int64_t{info_.nMin}));
}

int ScrollBarParts::ButtonLength() const {
  int whole = vertical_ ? Height(area_) : Width(area_), across = vertical_ ? Width(area_) : Height(area_);
  // Square, unless the bar is too short for two: 16 across and 20 long gives 10 each.
  return std::min(across, whole / 2);
}

int ScrollBarParts::ThumbLength() const {
  int room = (vertical_ ? Height(area_) : Width(area_)) - 2 * ButtonLength();
  int across = vertical_ ? Width(area_) : Height(area_);
  if (!CanScroll() || room < 8) return 0;
  if (info_.nPage == 0) return std::min(across, room);
  auto range = std::int64_t{info_.nMax} - info_.nMin + 1;
  // The page's share of the range: with 168 of room, a page of 10 in 0 to 99 gives 16. At least
  // 10, so that it can be gripped, if there is room.
  return int(std::clamp<std::int64_t>(std::int64_t{room} * info_.nPage / range, std::min(10, room), room));
}

int ScrollBarParts::ThumbStart() const {
  // A held thumb follows the mouse, whatever position the owner sets meanwhile.
  if (pressed_ == ScrollPart::kThumb) return drag_start_;
  int room = (vertical_ ? Height(area_) : Width(area_)) - 2 * ButtonLength() - ThumbLength();
  auto range = std::int64_t{LastPosition()} - info_.nMin;
  // In a bar 200 long and 16 across with that thumb, 152 remain to move in, so position 45 of 90
  // starts at 16 + 76 = 92.
  return ButtonLength() + (range > 0 ? int((std::int64_t{info_.nPos} - info_.nMin) * room / range) : 0);
}

RECT ScrollBarParts::PartRect(ScrollPart part) const {
  int whole = vertical_ ? Height(area_) : Width(area_);
  int button = ButtonLength(), thumb = ThumbLength(), start = ThumbStart();
  auto from_to = [&](int from, int to) {
    return vertical_ ? RECT{area_.left, area_.top + from, area_.right, area_.top + to}
                     : RECT{area_.left + from, area_.top, area_.left + to, area_.bottom};
  };
  switch (part) {
    case ScrollPart::kLineUp:
      return from_to(0, button);
    case ScrollPart::kPageUp:
      return from_to(button, start);
    case ScrollPart::kThumb:
      return from_to(start, start + thumb);
    case ScrollPart::kPageDown:
      return from_to(start + thumb, whole - button);
    case ScrollPart::kLineDown:
      return from_to(whole - button, whole);
    case ScrollPart::kNone:
      break;
  }
  return {};
}

ScrollPart ScrollBarParts::HitTest(POINT point) const {
  using enum ScrollPart;
  for (ScrollPart part : {kLineUp, kLineDown, kThumb, kPageUp, kPageDown})
    if (PtInRect(PartRect(part), point)) return part;
  return kNone;
}

void ScrollBarParts::Paint(HDC dc) const {
  using enum ScrollPart;
  // With nothing pressed and the mouse elsewhere this is true as well, so each use also asks for
  // its own part.
  bool can_scroll = CanScroll(), over = HitTest(mouse_) == pressed_;
  COLORREF shaft = Blend(GetSysColor(COLOR_BTNFACE), GetSysColor(COLOR_BTNHIGHLIGHT), 128);
  if (ThumbLength() == 0) {
    RECT first = PartRect(kLineUp), last = PartRect(kLineDown);
    FillSolidRect(dc,
                  vertical_ ? RECT{area_.left, first.bottom, area_.right, last.top}
                            : RECT{first.right, area_.top, last.left, area_.bottom},
                  shaft);
  } else {
    for (ScrollPart part : {kPageUp, kPageDown})
      FillSolidRect(dc, PartRect(part), pressed_ == part && over ? Blend(shaft, 0, 96) : shaft);
    FillSolidRect(dc, PartRect(kThumb), GetSysColor(COLOR_BTNFACE));
    DrawBevel(dc, PartRect(kThumb), Bevel::kRaised);
  }
  DrawArrowButton(dc, PartRect(kLineUp), vertical_ ? Arrow::kUp : Arrow::kLeft, pressed_ == kLineUp && over,
                  can_scroll);
  DrawArrowButton(dc, PartRect(kLineDown), vertical_ ? Arrow::kDown : Arrow::kRight, pressed_ == kLineDown && over,
                  can_scroll);
}

void ScrollBarParts::SendPressed(const Send& send) const {
  switch (pressed_) {
    case ScrollPart::kLineUp:
      return send(SB_LINEUP, 0);
    case ScrollPart::kPageUp:
      return send(SB_PAGEUP, 0);
    case ScrollPart::kPageDown:
      return send(SB_PAGEDOWN, 0);
    case ScrollPart::kLineDown:
      return send(SB_LINEDOWN, 0);
    default:
      return;
  }
}

void ScrollBarParts::Press(POINT point, const Send& send) {
  mouse_ = point;
  if (!CanScroll()) return;
  ScrollPart part = HitTest(point);
  // Must come before pressed_ is set, since ThumbStart() returns drag_start_ itself while the
  // thumb is held.
  drag_start_ = ThumbStart();
  grip_ = Along(point) - drag_start_;
  // A thumb let go without a move then reports the position it had.
  info_.nTrackPos = info_.nPos;
  pressed_ = part;
  SendPressed(send);
}

void ScrollBarParts::Drag(POINT point, const Send& send) {
  // Kept for the other parts, too: Repeat() and Paint() ask whether the mouse is still on the
  // pressed one.
  mouse_ = point;
  if (pressed_ != ScrollPart::kThumb) return;
  int button = ButtonLength(), room = (vertical_ ? Height(area_) : Width(area_)) - 2 * button - ThumbLength();
  drag_start_ = std::clamp(Along(point) - grip_, button, button + std::max(room, 0));
  auto range = std::int64_t{LastPosition()} - info_.nMin;
  // The reverse of ThumbStart(), rounded to the nearest: 1 of 152 pixels over a range of 90 is
  // position 1, not 0.
  int position = info_.nMin + (room > 0 ? int((range * (drag_start_ - button) + room / 2) / room) : 0);
  if (position == info_.nTrackPos) return;
  info_.nTrackPos = position;
  send(SB_THUMBTRACK, position);
}

void ScrollBarParts::Repeat(const Send& send) {
  // Pauses while the mouse is off the part. Paging thus stops once the thumb has come under the
  // mouse.
  if (HitTest(mouse_) == pressed_) SendPressed(send);
}

void ScrollBarParts::Release(const Send& send) {
  if (pressed_ == ScrollPart::kNone) return;
  bool thumb = pressed_ == ScrollPart::kThumb;
  // Cleared before sending, so that the thumb is placed by nPos again when the owner repaints in
  // answer.
  pressed_ = ScrollPart::kNone;
  if (thumb) send(SB_THUMBPOSITION, info_.nTrackPos);
  send(SB_ENDSCROLL, 0);
}
