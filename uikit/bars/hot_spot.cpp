/*
 * Draws a button inside another window and turns a press into a posted WM_COMMAND. The owning
 * window first has to supply the handles and the area, then pass on the mouse: OnLButtonDown takes
 * the capture, OnMouseMove shows whether the pointer is still over the button, and OnLButtonUp
 * posts. A change of state normally redraws the button at once, without waiting for a paint
 * message.
 */
#include "uikit/bars/hot_spot.h"

#include <algorithm>

#include "core/base/text.h"
#include "platform/base/resources.h"
#include "platform/draw/picture.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {

void HotSpot::SetOwner(HWND commands, HWND window, HFONT font) {
  commands_ = commands;
  window_ = window;
  font_ = font;
}

void HotSpot::SetText(std::string_view text, bool redraw) {
  // Idle updates set the same text again and again; leaving early spares a redraw each time.
  if (text_ == text) return;
  text_ = text;
  if (redraw) Redraw();
}

void HotSpot::Enable(bool on, bool redraw) {
  if (enabled_ == on) return;
  enabled_ = on;
  if (redraw) Redraw();
}

bool HotSpot::SetImage(unsigned id) {
  image_ = DrawImage();
  if (image_.LoadById(id)) return true;
  Picture icon = RenderFinePicture(LoadPicture(id), {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)});
  if (!icon.argb.empty()) image_ = DrawImage(std::move(icon));
  return bool(image_);
}

bool HotSpot::SetImageFromText(std::string_view text) {
  // Numbers from 1 to 65535 are taken. Any other text leaves an earlier image in place, and the
  // result is then still true.
  if (const auto id = ParseWholeNumber(text); id && *id && *id <= 0xFFFF) SetImage(*id);
  return bool(image_);
}

SIZE HotSpot::GetContentSize() const {
  if (!image_) return {};
  const POINT inset = InsetPoint({0, 0}, true);
  return {image_.size().cx + 2 * inset.x, image_.size().cy + 2 * inset.y};
}

bool HotSpot::OnLButtonDown(UINT flags, POINT point, MouseCapture& capture) {
  if (!enabled_ || !(flags & MK_LBUTTON) || !Contains(point)) return false;
  capture.Capture();
  SetPressed(true);
  return true;
}

void HotSpot::OnMouseMove(POINT point, bool button_down, MouseCapture& capture) {
  if (!button_down) capture.Release();
  SetPressed(button_down && Contains(point));
}

void HotSpot::OnLButtonUp(POINT point, MouseCapture& capture) {
  capture.Release();
  SetPressed(false);
  // enabled_ is checked again because the command may have been disabled during the press.
  if (enabled_ && Contains(point)) PostMessage(commands_, WM_COMMAND, command_, 0);
}

void HotSpot::SetPressed(bool pressed) {
  if (pressed_ == pressed) return;
  pressed_ = pressed;
  Redraw();
}

void HotSpot::Redraw() const {
  if (!IsWindow(window_)) return;
  HDC dc = GetDC(window_);
  Draw(dc);
  ReleaseDC(window_, dc);
}

void HotSpot::Draw(HDC dc) const {
  if (!shown_ || !RectVisible(dc, area_)) return;
  const int saved = SaveDC(dc);
  if (HFONT font = font_ ? font_ : reinterpret_cast<HFONT>(SendMessage(window_, WM_GETFONT))) SelectObject(dc, font);
  Paint(dc);
  RestoreDC(dc, saved);
}

void HotSpot::Paint(HDC dc) const {
  const UINT state = (pressed_ ? ODS_SELECTED : 0u) | (enabled_ ? 0u : ODS_DISABLED);
  DrawButtonFrame(dc, area_, state);
  if (!image_) return DrawButtonCaption(dc, area_, state, text_);

  const SIZE size = image_.size();
  const RECT inside = InsetButtonRect(area_, true, false);
  // The text gets what the picture leaves: in an area 44 high, a picture of 32 leaves 44 - 32 - 2
  // = 10.
  const RECT below{area_.left, area_.top + size.cy + 2, area_.right, area_.bottom};
  // Alone it stands in the middle, over a text at the top.
  const int top = text_.empty() ? inside.top + (Height(inside) - size.cy) / 2 : inside.top + 2;
  // pressed_ counts as 1 here, which shifts the picture a pixel right and down.
  image_.Draw(dc, inside.left + std::max((Width(inside) - size.cx) / 2, 0) + pressed_, top + pressed_, !enabled_);
  if (!text_.empty() && !IsRectEmpty(below)) DrawButtonCaption(dc, below, state, text_);
}

}  // namespace uikit
