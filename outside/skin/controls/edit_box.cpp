#include "outside/skin/controls/edit_box.h"

#include "outside/skin/drawing.h"
#include "platform/base/letters.h"
#include "platform/window/clipboard.h"
#include "platform/window/focus_back.h"
#include "platform/window/mouse_wheel.h"

using namespace skin;

namespace {

constexpr int kBorder = 2, kLeastWidth = 28, kLeastLines = 2;
constexpr char kBullet = '\x95', kDeleteWord = 127;

HBRUSH FieldBrush(bool enabled) {
  static const HBRUSH plain = CreateSolidBrush(color::kField), faded = CreateSolidBrush(color::Faded(color::kField));
  return enabled ? plain : faded;
}

bool IsCommand(char character) { return static_cast<unsigned char>(character) < ' ' || character == kDeleteWord; }

}  // namespace

void CTSEditBox::Created() {
  const DWORD lines = multiline_ ? ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN : DWORD{ES_AUTOHSCROLL};
  field_.Create({.class_name = "Edit", .name = text_, .style = WS_CHILD | WS_VISIBLE | lines, .parent = m_hWnd});
  field_.SetFont(Font(Face::kText));
  field_.EnableWindow(GetEnabled());
  if (multiline_) bar_.Create(m_hWnd, 0, false);
  ApplyProperties();
}

void CTSEditBox::ApplyProperties() {
  if (!field_.m_hWnd) return;
  field_.SendMessage(EM_LIMITTEXT, WPARAM(max_length_));
  field_.SendMessage(EM_SETPASSWORDCHAR, password_ ? BYTE(kBullet) : 0);
  field_.SendMessage(EM_SETREADONLY, read_only_);
}

void CTSEditBox::SetMaxLength(int characters) { max_length_ = characters, ApplyProperties(); }
void CTSEditBox::SetPassword(bool on) { password_ = on, ApplyProperties(); }
void CTSEditBox::SetReadOnly(bool on) { read_only_ = on, ApplyProperties(); }

void CTSEditBox::SetToolTipText(std::string_view text) {
  Control::SetToolTipText(text);
  if (field_.m_hWnd) SetToolTip(field_, std::string(text));
}

void CTSEditBox::SetText(std::string_view text) {
  const std::string converted = Converted(text);
  if (converted == GetText()) return;
  if (!field_.m_hWnd) {
    text_ = converted;
    return;
  }
  field_.SetWindowText(converted);
  if (GetFocus() == field_ && !multiline_) SetSelection(int(converted.size()), -1);
  OnFieldEvent(EN_CHANGE);  // A field of several lines doesn't say so itself.
}

void CTSEditBox::SetSelection(int start, int end) { field_.SendMessage(EM_SETSEL, WPARAM(start), end); }

std::string CTSEditBox::Converted(std::string_view text) const {
  std::string converted(text);
  if (case_ == kCapitals) std::ranges::transform(converted, converted.begin(), ToUpper);
  return converted;
}

std::string CTSEditBox::Admitted(std::string_view typed) const {
  std::string admitted = Converted(typed);
  if (!filter_.empty()) std::erase_if(admitted, [this](char c) { return filter_.find(c) == std::string::npos; });
  return admitted;
}

Control::Fitting CTSEditBox::Fit() const {
  const int height = multiline_ ? kLeastLines * kRowHeight + 2 * kBorder : kFieldHeight;
  return {.least = {kLeastWidth, height}, .grows_across = true, .grows_down = multiline_, .is_line = true};
}

void CTSEditBox::Paint(HDC dc) {
  const bool focused = field_.m_hWnd && GetFocus() == field_;
  FillFramed(dc, GetClientRect(), Shade(color::kField), focused ? color::kAccent : Shade(color::kEdge));
}

void CTSEditBox::PlaceParts() {
  RECT inside = InflateRect(GetClientRect(), -kBorder, -kBorder);
  if (multiline_) {
    bar_.PlaceIn(InflateRect(inside, 0, -kBorder));
    inside.right -= kScrollBarWidth;
  }
  field_.MoveWindow(inside);
}

void CTSEditBox::ScrollTo(int line) {
  field_.SendMessage(EM_LINESCROLL, 0, line - field_.SendMessage(EM_GETFIRSTVISIBLELINE));
  FollowWithBar();
}

void CTSEditBox::FollowWithBar() {
  const CClientDC screen(0);
  SelectObject(screen, Font(Face::kText));
  const int page = (field_.GetClientRect().bottom - 1) / std::max(GetTextExtent(screen, " ").cy, 1);
  bar_.SetBar(int(field_.SendMessage(EM_GETLINECOUNT)), page, int(field_.SendMessage(EM_GETFIRSTVISIBLELINE)));
}

void CTSEditBox::OnFieldEvent(UINT code) {
  if (code == EN_SETFOCUS) NoteFocus();
  if (code == EN_SETFOCUS || code == EN_KILLFOCUS) {
    Redraw();
    if (code == EN_KILLFOCUS || !IsFocusBack()) Report(code == EN_SETFOCUS ? kGotFocus : kLostFocus);
  } else if (code == EN_CHANGE && text_ != GetText()) {
    text_ = GetText();
    Report(kChanged);
  }
}

LRESULT CTSEditBox::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  switch (message) {
    case WM_GETDLGCODE:
      return DLGC_WANTCHARS | (multiline_ ? 0 : LRESULT{DLGC_HASSETSEL});
    case EM_SETSEL:
      return field_.SendMessage(message, wparam, lparam);
    case WM_SETFOCUS:
    case WM_LBUTTONDOWN:
      field_.SetFocus();
      return 0;
    case WM_SIZE:
      PlaceParts();
      return 0;
    case WM_ENABLE:
      field_.EnableWindow(wparam);
      break;
    case WM_MOUSEWHEEL:
      if (multiline_) ScrollTo(int(field_.SendMessage(EM_GETFIRSTVISIBLELINE) + lparam));
      return multiline_;
    case WM_COMMAND:
      OnFieldEvent(HIWORD(wparam));
      return true;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
      SetTextColor(reinterpret_cast<HDC>(wparam), color::kText);
      return LRESULT(FieldBrush(GetEnabled()));
  }
  return Control::WindowProc(message, wparam, lparam);
}

LRESULT CTSEditBox::Field::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_CHAR && !IsCommand(char(wparam))) {
    const std::string admitted = box_.Admitted(std::string(1, char(wparam)));
    if (admitted.empty()) return 0;
    wparam = BYTE(admitted[0]);
  }
  if (message == WM_LBUTTONDOWN && TakeFocus()) return 0;
  if (message == WM_PASTE) return Paste(), 0;
  if (message == WM_PAINT && box_.multiline_) box_.FollowWithBar();
  return CWnd::WindowProc(message, wparam, lparam);
}

// Many windows select a box's text when it gets the focus, so that typing replaces it. The click that brings the focus
// would undo that. Returns whether the text is selected now.
bool CTSEditBox::Field::TakeFocus() {
  if (GetFocus() == m_hWnd) return false;
  SendMessage(EM_SETSEL);
  SetFocus();
  int start = 0, end = 0;
  SendMessage(EM_GETSEL, WPARAM(&start), LPARAM(&end));
  return start != end;
}

void CTSEditBox::Field::Paste() {
  if (box_.read_only_ || !OpenClipboard(m_hWnd)) return;
  const std::optional<std::string> text = GetClipboardData(CF_TEXT);
  CloseClipboard();
  const std::string admitted = box_.Admitted(text.value_or(""));
  if (!admitted.empty()) SendMessage(EM_REPLACESEL, true, LPARAM(admitted.c_str()));
}
