/*
 * Fills a two-column list with a node's keys and values. The rows last shown are remembered for
 * the whole file, which suits one page at a time, and a refresh that brings nothing new returns
 * before it touches the list.
 */
#include "Tools/QuorView/report.h"

#include <algorithm>
#include <vector>

#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/dll_interface.h"
#include "Tools/QuorView/quorview.h"
#include "Tools/QuorView/strings.h"
#include "platform/base/resources.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_table.h"

namespace quorview {
namespace {

using namespace layout;
const DialogTable kReportPage{IDD_REPORT, "", {.page = true}, ListView{IDC_REPORT}.Style(LVS_SINGLESEL)};

constexpr int kParameterWidth = 115, kValueWidth = 215;

std::vector<NodeAttribute> shown;  // the list's own copy

void WidenValues(HWND list) {
  // A list 400 wide gives the values 400 - 115 = 285. One 300 wide would leave 185, so they keep
  // 215 and the list scrolls sideways.
  const int room = Width(GetClientRect(list)) - kParameterWidth;
  SendMessage(list, LVM_SETCOLUMNWIDTH, 1, std::max(room, kValueWidth));
}

LRESULT ReportPageProc(HWND page, UINT message, WPARAM, LPARAM) {
  HWND list = GetDlgItem(page, IDC_REPORT);
  if (message == WM_INITDIALOG) {
    ListView_InsertColumn(list, 0, LoadString(text::kParameterColumn), kParameterWidth);
    ListView_InsertColumn(list, 1, LoadString(text::kValueColumn), kValueWidth);
  }
  if (message == WM_INITDIALOG || message == WM_SIZE) {
    MoveWindow(list, GetClientRect(page));
    WidenValues(list);
  }
  return 0;
}

}  // namespace

HWND CreateReportPage(HWND parent) {
  // The new list is empty; rows remembered from an earlier page could equal the first node's, and
  // it would stay empty.
  shown.clear();
  return CreateDialog(IDD_REPORT, parent, ReportPageProc);
}

void RefreshView(HWND page, std::string_view path) {
  ViewTrace({"RefreshView"});
  auto node = DetailsOfNode(path);
  // A node that has gone leaves the old rows standing.
  if (!node || node->attributes == shown) return;
  shown = std::move(node->attributes);
  HWND list = GetDlgItem(page, IDC_REPORT);
  // Saves a repaint for each row. Turning drawing on again paints nothing by itself, hence the
  // InvalidateRect at the end.
  SendMessage(list, WM_SETREDRAW, false);
  SendMessage(list, LVM_DELETEALLITEMS);
  for (int row = 0; const NodeAttribute& attribute : shown) {
    ListView_InsertItem(list, row, attribute.key);
    ListView_SetItemText(list, row++, 1, attribute.value);
  }
  WidenValues(list);  // a scroll bar may have come or gone
  SendMessage(list, WM_SETREDRAW, true);
  InvalidateRect(list, nullptr);
}

}  // namespace quorview
