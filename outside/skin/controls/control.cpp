#include "outside/skin/controls/control.h"

#include <utility>

#include "outside/skin/dialog.h"

namespace skin {

namespace {
thread_local HWND hovered = 0;
}

bool Control::Create(HWND parent, unsigned id, bool visible) {
  const DWORD style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (visible ? WS_VISIBLE : 0u) |
                      (enabled_ ? 0u : WS_DISABLED) | (IsTabStop() ? WS_TABSTOP : 0u);
  if (!CWnd::Create({.class_name = AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW),
                     .name = caption_,
                     .style = style,
                     .ex_style = WS_EX_NOPARENTNOTIFY,
                     .parent = parent,
                     .id = id}))
    return false;
  Created();
  if (!tip_.empty()) SetToolTipText(std::string(tip_));
  return true;
}

void Control::SetCaption(std::string_view caption) {
  if (caption == caption_) return;
  caption_ = caption;
  if (!m_hWnd) return;
  SetWindowText(caption_);
  Redraw();
}

void Control::SetEnabled(bool on) {
  enabled_ = on;
  if (m_hWnd) EnableWindow(on);
}

void Control::SetToolTipText(std::string_view text) {
  tip_ = text;
  if (m_hWnd) SetToolTip(m_hWnd, tip_);
}

LRESULT Control::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_ERASEBKGND:
      return true;
    case WM_PAINT:
      PaintAll();
      return 0;
    case WM_ENABLE:
      enabled_ = wparam;
      RedrawWindow(m_hWnd, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
      break;
    case WM_SETFOCUS:
      NoteFocus();
      [[fallthrough]];
    case WM_KILLFOCUS:
      Redraw();
      break;
  }
  return CWnd::WindowProc(message, wparam, lparam);
}

void Control::PaintAll() {
  const CPaintDC dc(m_hWnd);
  if (Dialog* dialog = GetDialog()) dialog->PaintBehind(m_hWnd, dc);
  Paint(dc);
}

void Control::Report(UINT event) {
  if (m_hWnd) ::SendMessage(GetParent(), WM_COMMAND, WPARAM(MAKELPARAM(int(GetDlgCtrlID()), int(event))), m_hWnd);
}

void Control::NoteFocus() {
  for (HWND window = m_hWnd; GetWindowStyle(window) & WS_CHILD;) {
    window = ::GetParent(window);
    if (Dialog* dialog = FromHandle<Dialog>(window)) dialog->last_focus_ = m_hWnd;
  }
}

bool Control::IsHovered() const { return enabled_ && m_hWnd && hovered == m_hWnd; }

void Control::SetHovered(HWND window) {
  if (window == hovered) return;
  for (const HWND changed : {std::exchange(hovered, window), window})
    if (Control* control = FromHandle<Control>(changed)) control->Redraw();
}

Dialog* Control::GetDialog() const {
  for (HWND window = m_hWnd ? GetParent() : 0; window; window = ::GetParent(window))
    if (Dialog* dialog = FromHandle<Dialog>(window)) return dialog;
  return nullptr;
}

std::string Control::LoadText(unsigned id) const {
  const Dialog* dialog = GetDialog();
  return dialog ? dialog->LoadText(id) : LoadString(id);
}

LRESULT StillControl::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_NCHITTEST) return HTTRANSPARENT;
  if (message == WM_GETDLGCODE) return DLGC_STATIC | DLGC_WANTCHARS;  // The second keeps "&" from being a shortcut.
  return Control::WindowProc(message, wparam, lparam);
}

}  // namespace skin
