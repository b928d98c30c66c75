#include "uikit/dialogs/xcombo_box.h"

#include <algorithm>

#include "core/base/text.h"
#include "platform/base/resources.h"
#include "platform/frame/status_bar.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/strings.h"
#include "uikit/dialogs/xedit.h"

namespace uikit {

const MessageMap& XComboBox::Messages() {
  static const MessageMap map{CComboBox::Messages(), {On(WM_CTLCOLOR, &XComboBox::OnCtlColor)}};
  return map;
}

void XComboBox::Attach() {
  SendMessage(CB_SETEXTENDEDUI, true);
  LimitText(options_.text_limit);
}

XComboBox::Choice XComboBox::GetText(unsigned required) {
  if (!m_hWnd) return last_;
  const int selected = GetCurSel();
  if (selected >= 0)
    last_ = {GetLBText(selected), GetItemData(selected)};
  else
    last_ = {(GetStyle() & CBS_TYPEMASK) == CBS_DROPDOWN ? GetWindowText() : std::string()};
  TrimTrailingBlanks(last_.text);
  if (selected < 0 && last_.text.empty() && required) AlertWarnId(m_hWnd, text::kErrorTitle, AlertRequest(required));
  return last_;
}

XComboBox::Choice XComboBox::GetTextAdded(unsigned required) {
  const Choice choice = GetText(required);
  if (!choice.text.empty()) AddRecent(choice.text, choice.data);
  return choice;
}

void XComboBox::InsertFirst(const std::string& text, LPARAM data) {
  InsertString(0, text);
  SetItemData(0, data);
  SetCurSel(0);
}

void XComboBox::AddRecent(std::string_view text, LPARAM data) {
  const std::string entry(text);
  const int known = FindStringExact(-1, entry);
  if (known == 0) return;
  if (known > 0) {
    data = GetItemData(known);
    DeleteString(known);
  } else if (options_.list_limit) {
    while (GetCount() >= options_.list_limit) DeleteString(GetCount() - 1);
  }
  InsertFirst(entry, data);
}

int XComboBox::SelectString(std::string_view text, LPARAM data) {
  const std::string entry(text);
  int index = FindStringExact(-1, entry);
  if (index < 0) {
    index = AddString(entry);
    if (index < 0) return index;
    SetItemData(index, data);
  }
  return SetCurSel(index);
}

void XComboBox::FillFromStrings(unsigned first, unsigned last, std::string_view selected) {
  for (unsigned id = first; id && id <= last; id++) SelectString(LoadString(id));
  if (selected.empty())
    SetCurSel(-1);
  else
    SelectString(selected);
}

std::vector<std::string> XComboBox::GetAllTexts() const {
  std::vector<std::string> texts;
  for (int i = 0; i < GetCount(); i++) {
    std::string text = GetLBText(i);
    TrimTrailingBlanks(text);
    if (!text.empty()) texts.push_back(std::move(text));
  }
  return texts;
}

// ---- The open list, and colours

void XComboBox::SizeList() {
  const int count = std::max(GetCount(), 1), row = int(SendMessage(CB_GETITEMHEIGHT));
  int rows = std::min(count, options_.list_limit);
  if (options_.fit_list) {
    rows = std::min(count, Height(MonitorFromWindow(m_hWnd).area) / 2 / std::max(row, 1));
    const CClientDC dc(m_hWnd);
    SelectObject(dc, GetFont());
    int width = 0;
    for (int i = 0; i < GetCount(); i++) width = std::max(width, int(GetTextExtent(dc, GetLBText(i) + "  ").cx));
    SendMessage(CB_SETDROPPEDWIDTH, WPARAM(width + 2 * GetSystemMetrics(SM_CXBORDER)));
  }
  if (rows <= 0) return;
  const RECT closed = GetWindowRect();
  SetWindowPos(0, 0, 0, Width(closed), Height(closed) + rows * row + 2, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

bool XComboBox::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  if (message == WM_COMMAND && HIWORD(wparam) == CBN_DROPDOWN) SizeList();
  return CComboBox::OnChildNotify(message, wparam, lparam, result);
}

HBRUSH XComboBox::OnCtlColor(HDC dc, HWND control, UINT kind) {
  const bool grey = options_.grey_disabled && !IsWindowEnabled();
  if (kind != WM_CTLCOLORLISTBOX && (grey || FromHandle<CStatusBar>(GetParent()))) return UseButtonColors(dc);
  return CComboBox::OnCtlColor(dc, control, kind);
}

}  // namespace uikit
