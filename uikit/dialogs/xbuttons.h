// Check boxes and groups of radio buttons that are bound to their dialog.
#pragma once

#include "platform/frame/control_objects.h"
#include "uikit/dialogs/control_binding.h"

namespace uikit {

class XCheckBox : public CButton, public ControlBinding {
 public:
  XCheckBox() = default;
  XCheckBox(FieldOwner& owner, unsigned id, int value = 0) : ControlBinding(owner, id), value_(value) {}

  void SetCheck(int value);  // 0, 1, or 2 for indeterminate
  int GetCheck();
  void Exchange(CDataExchange* exchange) override;

 private:
  int value_ = 0;
};

// Bound to the group's first button.
class XRadioButton : public CButton, public ControlBinding {
 public:
  XRadioButton() = default;
  XRadioButton(FieldOwner& owner, unsigned id, int chosen = -1) : ControlBinding(owner, id), chosen_(chosen) {}

  void SetValue(int chosen);  // counted from 0; -1: none
  int GetValue();
  void RequireChoice(InvalidField& invalid, unsigned title, unsigned message);
  void Exchange(CDataExchange* exchange) override;

 private:
  int chosen_ = -1;
};

}  // namespace uikit
