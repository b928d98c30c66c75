/*
 * Registers the window classes of the controls and gives callers typed functions in place of raw
 * messages. Such a function fills a structure on its own stack and passes its address in lParam.
 * That works because SendMessage returns after the control has handled the message, so posting
 * instead would leave a dangling pointer. Two drawing functions for status bars stand apart from
 * this: they paint straight into the caller's device context and need no window.
 */
#include "platform/controls/controls.h"

#include <algorithm>
#include <mutex>

#include "platform/controls/button_control.h"
#include "platform/controls/combo_box.h"
#include "platform/controls/edit_control.h"
#include "platform/controls/list_box.h"
#include "platform/controls/list_view.h"
#include "platform/controls/progress_bar.h"
#include "platform/controls/scroll_bar_control.h"
#include "platform/controls/static_control.h"
#include "platform/controls/tab_control.h"
#include "platform/controls/tree_view.h"
#include "platform/window/bevel.h"

void RegisterStandardControls() {
  // Later calls do nothing, and a call from another thread waits until the first has finished, so
  // the classes exist whenever this returns.
  static std::once_flag once;
  std::call_once(once, [] {
    // Buttons take two quick clicks as two clicks.
    RegisterControl<ButtonControl>("Button", CS_HREDRAW | CS_VREDRAW);
    RegisterControl<StaticControl>("Static", CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW);
    RegisterControl<EditControl>("Edit", CS_DBLCLKS, IDC_IBEAM);
    RegisterControl<ListBoxControl>("ListBox", CS_DBLCLKS);
    RegisterControl<ComboBoxControl>("ComboBox", CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW);
    RegisterDropList();
    RegisterControl<ScrollBarControl>("ScrollBar", CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW);
    RegisterControl<TreeViewControl>("SysTreeView32", CS_DBLCLKS);
    RegisterControl<TabControl>("SysTabControl32", CS_DBLCLKS);
    RegisterControl<ListViewControl>("SysListView32", CS_DBLCLKS);
    RegisterControl<ProgressBarControl>("msctls_progress32", CS_HREDRAW | CS_VREDRAW);
  });
}

HTREEITEM TreeView_InsertItem(HWND tree, const TVINSERTSTRUCT& item) {
  return HTREEITEM(SendMessage(tree, TVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item)));
}
HTREEITEM TreeView_GetSelection(HWND tree) { return HTREEITEM(SendMessage(tree, TVM_GETNEXTITEM, TVGN_CARET)); }

// For an item the tree doesn't know, the text stays empty as initialised here.
static TVITEM GetTreeItem(HWND tree, HTREEITEM item) {
  TVITEM out{.mask = TVIF_TEXT | TVIF_PARAM, .item = item};
  SendMessage(tree, TVM_GETITEM, 0, reinterpret_cast<LPARAM>(&out));
  return out;
}
std::string TreeView_GetItemText(HWND tree, HTREEITEM item) { return GetTreeItem(tree, item).text; }

int TabCtrl_InsertItem(HWND tabs, int index, std::string_view text) {
  TCITEM item{.mask = TCIF_TEXT, .text = std::string(text)};
  return int(SendMessage(tabs, TCM_INSERTITEM, WPARAM(index), reinterpret_cast<LPARAM>(&item)));
}

int ListView_InsertColumn(HWND list, int index, std::string_view text, int width, int format) {
  // The fields go by position, so format comes before width, the reverse of the parameters.
  LVCOLUMN column{LVCF_TEXT | LVCF_WIDTH | LVCF_FMT, format, width, std::string(text)};
  return int(SendMessage(list, LVM_INSERTCOLUMN, WPARAM(index), reinterpret_cast<LPARAM>(&column)));
}
int ListView_InsertItem(HWND list, int index, std::string_view text, LPARAM param) {
  LVITEM item{.mask = LVIF_TEXT | LVIF_PARAM, .item = index, .text = std::string(text), .param = param};
  return int(SendMessage(list, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item)));
}
void ListView_SetItemText(HWND list, int index, int column, std::string_view text) {
  // The mask leaves out LVIF_PARAM, so the zero param here isn't offered as a new value.
  LVITEM item{.mask = LVIF_TEXT, .item = index, .column = column, .text = std::string(text)};
  SendMessage(list, LVM_SETITEM, 0, reinterpret_cast<LPARAM>(&item));
}
std::string ListView_GetItemText(HWND list, int index, int column) {
  LVITEM item{.mask = LVIF_TEXT, .item = index, .column = column};
  SendMessage(list, LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item));
  return item.text;
}

void DrawStatusText(HDC dc, const RECT& area, std::string_view text, UINT flags) {
  FillSolidRect(dc, area, GetSysColor(COLOR_BTNFACE));
  if (!(flags & SBT_NOBORDERS)) DrawBevel(dc, area, flags & SBT_POPOUT ? Bevel::kThinRaised : Bevel::kThinSunken);
  // One tab gives 1, two or more give 2. A text that is empty or all tabs gives npos, which also
  // becomes 2.
  size_t tabs = std::min<size_t>(text.find_first_not_of('\t'), 2);
  // remove_prefix must not go past the end: for "\t" tabs is 2 but the size is 1. Of three tabs,
  // the third stays in the text.
  text.remove_prefix(std::min(tabs, text.size()));
  RECT place = InflateRect(area, -3, -1);
  unsigned align = tabs == 0 ? DT_LEFT : tabs == 1 ? DT_CENTER : DT_RIGHT;
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  SetBkMode(dc, TRANSPARENT);
  DrawText(dc, text, &place, align | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

void DrawSizeGrip(HDC dc, const RECT& bar) {
  COLORREF light = GetSysColor(COLOR_BTNHIGHLIGHT), dark = GetSysColor(COLOR_BTNSHADOW);
  int size = 12;
  for (int distance = 1; distance < size; ++distance) {
    // Distances 1, 5 and 9 are gaps, 4 and 8 are light, and the rest up to 11 are dark.
    int part = (distance - 1) % 4;
    if (part == 0) continue;  // a gap between the ridges
    // Each ridge climbs from the bottom row (i = 0) to the rightmost column (i = distance), so the
    // grip stays within a square of 12 pixels.
    for (int i = 0; i <= distance; ++i)
      SetPixel(dc, bar.right - 1 - distance + i, bar.bottom - 1 - i, part == 3 ? light : dark);
  }
}
