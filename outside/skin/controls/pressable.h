// What is clicked with the mouse or the space bar.
#pragma once

#include "outside/skin/controls/control.h"

namespace skin {

class Pressable : public Control {
 public:
  void DoClick();                                    // as the user would: nothing happens while it is disabled
  void LeaveKeyboard() { takes_keyboard_ = false; }  // A press with the mouse leaves it where the user types.
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  virtual void Clicked() { Report(kClicked); }
  virtual bool TakesEnter() const { return true; }
  virtual RECT FaceArea() const { return GetClientRect(); }
  // The rounded face of a button, which is `color` at rest.
  void PaintFace(HDC dc, COLORREF color) const;

 private:
  void SetPushed(bool on);

  bool pushed_ = false, takes_keyboard_ = true;
};

}  // namespace skin
