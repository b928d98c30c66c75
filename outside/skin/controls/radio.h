// A choice. In group 0 it is a check box, which a click turns on and off. In another group it is a radio button:
// turning it on turns off the dialog's others of that group. Its click is reported after its value has changed.
#pragma once

#include "outside/skin/controls/pressable.h"

class CTSRadio : public skin::Pressable {
 public:
  static constexpr int kCheckBox = 0;
  CTSRadio() = default;
  explicit CTSRadio(int group) : group_(group) {}

  bool GetValue() const { return value_; }
  void SetValue(bool on);

  Fitting Fit() const override;

 private:
  void Paint(HDC dc) override;
  void Clicked() override;
  bool TakesEnter() const override { return false; }

  int group_ = kCheckBox;
  bool value_ = false;
};
