// What a text view asks of the frame around it. A frame with a ruler or a header bar also derives from this class.
#pragma once

#include "platform/base/types.h"

namespace mailapp {

class RulerBar;

class ViewFrame {
 public:
  virtual ~ViewFrame() = default;

  virtual RulerBar* GetRuler() { return nullptr; }
  // The view has taken the ruler, and its text is laid out: the frame shows or hides the ruler now.
  virtual void InitialLayout() {}
  // Another view takes this one's place (false), or gives it back (true), as the print preview does.
  virtual void ShowRuler(bool /*show*/) {}

  // The header bar remembers which of its controls has the focus, so as to get it back when the frame is activated.
  virtual void NoteBarFocus() {}
  virtual void ForgetBarFocus() {}                    // The user wants the text.
  virtual bool GiveFocusToBar() { return false; }     // True when a remembered control took the focus.
  virtual bool IsInBar(HWND) const { return false; }  // The selection ends when the focus goes to such a control.
  virtual void TextViewFocused() {}
};

}  // namespace mailapp
