// What is clicked with the mouse or the space bar.
#pragma once

#include "outside/skin/controls/control.h"

namespace skin {

class Pressable : public Control {
 public:
  void DoClick();  // as the user would: nothing happens while it is disabled
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  virtual void Clicked() { Report(kClicked); }
  virtual bool TakesEnter() const { return true; }
  virtual RECT FaceArea() const { return GetClientRect(); }
  // The rounded face of a button, which is `color` at rest.
  void PaintFace(HDC dc, COLORREF color) const;

 private:
  void SetPushed(bool on);

  bool pushed_ = false;
};

}  // namespace skin
