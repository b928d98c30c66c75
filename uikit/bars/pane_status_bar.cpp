#include "uikit/bars/pane_status_bar.h"

#include <algorithm>

#include "platform/base/resources.h"

namespace uikit {

const MessageMap& PaneStatusBar::Messages() {
  static const MessageMap map{CStatusBar::Messages(), {On(WM_SIZE, &PaneStatusBar::OnSize)}};
  return map;
}

bool PaneStatusBar::Create(HWND parent, int panes, DWORD style, unsigned id) {
  if (!CStatusBar::Create(parent, WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | style, id)) return false;
  panes_.assign(size_t(panes), {});
  return true;
}

int PaneStatusBar::MeasureText(std::string_view text) const {
  const CClientDC dc(m_hWnd);
  SelectObject(dc, GetFont());
  return GetTextExtent(dc, text).cx;
}

void PaneStatusBar::SetPane(int index, UINT style, std::initializer_list<std::string_view> texts) {
  int width = 0;
  for (std::string_view text : texts) width = std::max(width, MeasureText(text));
  SetPaneInfo(index, 0, style, width);
  SetPaneText(index, texts.size() ? *texts.begin() : std::string_view());
}

void PaneStatusBar::SetPaneFromRes(int index, UINT style, std::initializer_list<unsigned> texts) {
  int width = 0;
  for (unsigned text : texts) width = std::max(width, MeasureText(LoadString(text)));
  SetPaneInfo(index, 0, style, width);
  SetPaneText(index, texts.size() ? LoadString(*texts.begin()) : std::string());
}

bool PaneStatusBar::AddComboBox(CComboBox& combo, DWORD style, unsigned id) {
  if (!combo.Create({.class_name = "ComboBox", .style = WS_CHILD | WS_TABSTOP | style, .parent = m_hWnd, .id = id}))
    return false;
  combo.SetFont(GetFont());
  combos_.push_back(&combo);
  return true;
}

void PaneStatusBar::SizePaneToText(int index, CComboBox& combo, std::string_view text) {
  const std::string chosen = text.empty() ? combo.GetWindowText() : std::string(text);
  const int border = GetSystemMetrics(SM_CXEDGE);
  SetPaneInfo(index, combo.GetDlgCtrlID(), SBPS_NOBORDERS | SBPS_DISABLED,
              MeasureText(chosen + " ") + GetSystemMetrics(SM_CXSIZE) + 2 * border);
  SetMinHeight(std::max(min_height_, Height(combo.GetWindowRect()) + 2 * GetSystemMetrics(SM_CYBORDER)));
  PlaceControls();
}

void PaneStatusBar::PlaceControls() {
  for (CComboBox* combo : combos_) {
    const int index = CommandToIndex(combo->GetDlgCtrlID());
    combo->ShowWindow(index < 0 ? SW_HIDE : SW_SHOWNOACTIVATE);
    if (index < 0) continue;
    const RECT pane = GetItemRect(index);
    const int height = Height(combo->GetWindowRect()), top = pane.top + (Height(pane) - height) / 2;
    combo->SetWindowPos(0, pane.left, top, Width(pane), height, SWP_NOZORDER | SWP_NOACTIVATE);
  }
}

SIZE PaneStatusBar::CalcFixedLayout(bool stretch, bool horizontal) {
  const SIZE size = CStatusBar::CalcFixedLayout(stretch, horizontal);
  return {size.cx, size.cy + (combos_.empty() ? 4 : 0)};
}

void PaneStatusBar::OnSize(UINT kind, int cx, int cy) {
  CStatusBar::OnSize(kind, cx, cy);
  PlaceControls();
}

}  // namespace uikit
