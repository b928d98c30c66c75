#include "uikit/views/caret.h"

#include <utility>

#include "uikit/views/lscroll_view.h"

namespace uikit {

Caret::~Caret() {
  if (!IsOwner()) return;
  owner_ = nullptr;
  shown_ = false;
}

void Caret::Create() const { CreateCaret(view_.m_hWnd, kind_ == kGrey ? GrayCaret() : nullptr, width_, height_); }

void Caret::Activate() {
  owner_ = this;
  shown_ = false;
  Create();
}

void Caret::Deactivate() {
  if (!IsOwner()) return;
  Hide();
  DestroyCaret();
  owner_ = nullptr;
}

void Caret::SetShape(Kind kind, int width, int height) {
  kind_ = kind;
  width_ = width;
  height_ = height;
  if (!IsOwner()) return;
  const bool shown = shown_;
  Hide();
  Create();
  if (shown) Show();
}

void Caret::Show() {
  if (IsOwner() && !std::exchange(shown_, true)) ShowCaret(view_.m_hWnd);
}

void Caret::Hide() {
  if (IsOwner() && std::exchange(shown_, false)) HideCaret(view_.m_hWnd);
}

void Caret::SetPos(POINT point) {
  if (!IsOwner()) return;
  const POINT at = view_.DocToClient(point);
  SetCaretPos(at.x, at.y);
}

}  // namespace uikit
