// Texts, pictures and dividing lines.
#pragma once

#include "platform/controls/control.h"

class StaticControl : public Control {
 public:
  using Control::Control;
  ~StaticControl() override;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  DWORD Kind() const { return Style() & SS_TYPEMASK; }
  void LoadNumbered(std::string_view text);
  LRESULT SetPicture(HICON icon, HBITMAP bitmap);  // returns the previous one
  void FitPicture();

  HICON icon_ = nullptr;
  HBITMAP bitmap_ = nullptr;
  bool own_picture_ = false;
};
