// A push button that is an area of a window, not a window itself. The window draws it and passes mouse messages on; a
// click posts the command. Button bars and clickable status panes use it.
#pragma once

#include <string>
#include <string_view>

#include "uikit/draw/draw_image.h"
#include "uikit/draw/mouse_capture.h"

namespace uikit {

class HotSpot {
 public:
  explicit HotSpot(unsigned command = 0) : command_(command) {}
  virtual ~HotSpot() = default;

  // Without a font, the window's font is used.
  void SetOwner(HWND commands, HWND window, HFONT font = nullptr);
  unsigned command() const { return command_; }
  const RECT& area() const { return area_; }
  void SetArea(const RECT& area) { area_ = area; }  // in the window that draws it
  const std::string& text() const { return text_; }
  void SetText(std::string_view text, bool redraw = true);
  void Enable(bool on, bool redraw = true);  // it begins disabled
  bool IsEnabled() const { return enabled_; }
  void Show(bool on) { shown_ = on; }  // without redrawing
  bool IsPressed() const { return pressed_; }

  // Uses the glyph of that number, or else the icon. If there is neither, it clears the image and returns false.
  bool SetImage(unsigned id);
  void SetImage(DrawImage image) { image_ = std::move(image); }
  // Sets the image if the text is just a number. Returns whether there is an image.
  bool SetImageFromText(std::string_view text);
  SIZE GetContentSize() const;  // Returns the size that the image needs, or 0 x 0.

  unsigned HitTest(POINT point) const { return Contains(point) ? command_ : 0; }
  bool OnLButtonDown(UINT flags, POINT point, MouseCapture& capture);  // whether it takes the mouse
  void OnMouseMove(POINT point, bool button_down, MouseCapture& capture);
  void OnLButtonUp(POINT point, MouseCapture& capture);

  void Draw(HDC dc) const;
  void Redraw() const;

 protected:
  virtual void Paint(HDC dc) const;

 private:
  bool Contains(POINT point) const { return shown_ && PtInRect(area_, point); }
  void SetPressed(bool pressed);

  unsigned command_;
  RECT area_;
  std::string text_;
  DrawImage image_;
  HWND commands_ = 0, window_ = 0;
  HFONT font_ = nullptr;
  bool enabled_ = false, pressed_ = false, shown_ = true;
};

}  // namespace uikit
