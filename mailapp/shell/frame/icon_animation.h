// The steps of an icon that flashes for new mail: five images, then a dark one.
#pragma once

namespace mailapp {

class IconAnimation {
 public:
  static constexpr int kImages = 5;

  void Advance() { step_ = (step_ + 1) % (kImages + 1); }
  void Reset() { step_ = 0; }
  bool IsDark() const { return step_ == kImages; }
  int image() const { return step_; }  // from 0, unless it is dark

 private:
  int step_ = 0;
};

}  // namespace mailapp
