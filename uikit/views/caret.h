// The caret of a view. There is one at a time: that of the view with the focus.
#pragma once

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

class LScrollView;

class Caret {
 public:
  enum Kind { kSolid, kGrey };

  explicit Caret(const LScrollView& view) : view_(view) {}
  ~Caret();
  Caret(const Caret&) = delete;

  void Activate();    // Called when the view gains the focus.
  void Deactivate();  // Called when it loses the focus.
  void SetShape(Kind kind, int width, int height);
  void SetSize(int width, int height) { SetShape(kind_, width, height); }
  void Show();
  void Hide();
  void SetPos(POINT point);  // in the document

 private:
  bool IsOwner() const { return owner_ == this; }
  void Create() const;

  const LScrollView& view_;
  Kind kind_ = kSolid;
  int width_ = 1, height_ = 16;
  static inline const Caret* owner_ = nullptr;
  static inline bool shown_ = false;
};

}  // namespace uikit
