// Push buttons, check boxes, radio buttons and group boxes.
#pragma once

#include "platform/controls/control.h"

class ButtonControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  DWORD Kind() const { return Style() & BS_TYPEMASK; }
  bool IsCheck() const { return Kind() >= BS_CHECKBOX && Kind() <= BS_AUTO3STATE; }
  bool IsRadio() const { return Kind() == BS_RADIOBUTTON || Kind() == BS_AUTORADIOBUTTON; }
  bool IsPush() const { return Kind() <= BS_DEFPUSHBUTTON; }

  void SetPushed(bool on);
  void Release(bool click);
  void Click();
  void SetCheck(int check);
  void CheckOnlyThis();
  void DrawOwner(HDC dc, UINT action);

  void PaintPush(HDC dc);
  void PaintMarked(HDC dc);
  void PaintGroup(HDC dc);

  // Messages that Handle doesn't take go here.
  LRESULT HandleState(UINT message, WPARAM wparam, LPARAM lparam);  // check mark, style and text

  // Each of these returns its message's result.
  LRESULT OnGetDlgCode();
  LRESULT OnLButtonDown();
  LRESULT OnFocus(bool gained);

  int check_ = BST_UNCHECKED;
  bool pushed_ = false;
  enum class Held { kNone, kMouse, kKey } held_ = Held::kNone;
};
