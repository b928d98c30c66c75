// What all of the skin's controls share. Each is an object that keeps its properties, with or without a window.
#pragma once

#include <string>

#include "outside/skin/look.h"
#include "platform/frame/wnd.h"

namespace skin {

class Dialog;

// What a control reports to its dialog: OnCommand(id, ...) for a click, OnControl(id, kChanged, ...) for the others.
// Only the user causes events, but for an edit box's kChanged, which also comes when SetText gives it another text.
enum Event : UINT { kClicked = 0, kChanged = 1, kGotFocus = 2, kLostFocus = 3, kDoubleClicked = 4, kRightClicked = 5 };

class Control : public CWnd {
 public:
  // What the layout needs to know.
  struct Fitting {
    SIZE least;
    bool grows_across = false, grows_down = false;
    bool is_line = false;  // It stands close to others of its sort.
  };
  // The window is left to go with its dialog's. Destroying it here would move the focus, and so report to a dialog
  // whose members are already going.
  ~Control() override { Detach(); }

  virtual Fitting Fit() const = 0;
  virtual int HeightFor(int) const { return Fit().least.cy; }

  bool Create(HWND parent, unsigned id, bool visible = true);

  const std::string& GetCaption() const { return caption_; }
  virtual void SetCaption(std::string_view caption);
  bool GetEnabled() const { return enabled_; }
  void SetEnabled(bool on);
  bool GetVisible() const { return GetStyle() & WS_VISIBLE; }
  void SetVisible(bool on) { ShowWindow(on ? SW_SHOWNA : SW_HIDE); }
  virtual void SetToolTipText(std::string_view text);
  void NoteFocus();  // The dialogs around it give it the focus when they next get it.

  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  virtual void Paint(HDC dc) = 0;  // over the dialog's background
  virtual bool IsTabStop() const { return true; }
  virtual void Created() {}

  void Report(UINT event);  // The dialog, and this control with it, may be gone afterwards.
  void Redraw() { Invalidate(false); }
  bool HasFocus() const { return m_hWnd && GetFocus() == m_hWnd; }
  bool IsHovered() const;
  COLORREF Shade(COLORREF color) const { return enabled_ ? color : color::Faded(color); }
  Dialog* GetDialog() const;
  std::string LoadText(unsigned id) const;

 private:
  friend class Dialog;
  using CWnd::Create;
  static void SetHovered(HWND window);
  void PaintAll();

  std::string caption_, tip_;
  bool enabled_ = true;
};

// A control that only shows something. The mouse and Tab pass it by.
class StillControl : public Control {
 public:
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  bool IsTabStop() const override { return false; }
};

}  // namespace skin
