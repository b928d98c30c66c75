// The main window's seven small buttons. A click reports the button's number: OnControl(id, CTSToolbar::kPager, ...).
// It is one stop of Tab; the arrow keys go from button to button.
#pragma once

#include <array>

#include "outside/skin/controls/bitmap_button.h"

class CTSToolbar : public skin::Control {
 public:
  enum Tool : UINT { kSetup = 1, kClubs, kFriends, kAbout, kMail, kWhatsOn, kPager };

  CTSToolbar();
  // A button can be used while both it and the whole toolbar are enabled.
  void SetToolEnabled(Tool tool, bool on);
  CTSBitmapButton& GetTool(Tool tool) { return buttons_[tool - kSetup]; }

  Fitting Fit() const override { return {.least = skin::kToolbar}; }
  bool PreTranslateMessage(const MSG& message) override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  static constexpr size_t kTools = kPager;
  struct ToolButton : CTSBitmapButton {
    COLORREF RestingColor() const override { return skin::color::kPanel; }
    bool wanted = true;
  };

  void Paint(HDC) override {}
  void Created() override;
  void EnableButtons();
  void FocusNext(HWND from, bool back);

  std::array<ToolButton, kTools> buttons_;
};
