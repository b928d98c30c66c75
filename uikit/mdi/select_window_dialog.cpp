/*
 * Lists the titles of the document windows and keeps the id of the one chosen. Each entry carries
 * its window's id as item data, so OnOK needs neither the title nor the order of the list. A
 * double click takes the same path as the OK button.
 */
#include "uikit/mdi/select_window_dialog.h"

#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"

namespace uikit {

namespace {

constexpr unsigned kDialog = 360, kList = 361;

using namespace layout;
const DialogTable kSelectWindow{
    kDialog,
    "Select window",
    List{kList}.Width(40).Lines(12),
    Buttons{IDOK, IDCANCEL},
};

}  // namespace

SelectWindowDialog::SelectWindowDialog(const XMDIFrameWnd& frame)
    : XModalDialog(kDialog, frame), client_(frame.GetClient()) {}

const MessageMap& SelectWindowDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(), {OnControl(kList, LBN_DBLCLK, &SelectWindowDialog::OnOK)}};
  return map;
}

bool SelectWindowDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  const HWND list = GetDlgItem(kList);
  for (const XMDIChildWnd* child = client_.FirstKitChild(); child; child = child->NextKitChild()) {
    const std::string title = child->GetWindowText();
    // The returned index is used for the data, which stays right even if a list sorts its entries.
    const LRESULT entry = ::SendMessage(list, LB_ADDSTRING, 0, LPARAM(title.c_str()));
    ::SendMessage(list, LB_SETITEMDATA, WPARAM(entry), child->GetDlgCtrlID());
  }
  ::SendMessage(list, LB_SETCURSEL, 0);
  return true;
}

void SelectWindowDialog::OnOK() {
  const HWND list = GetDlgItem(kList);
  const LRESULT entry = ::SendMessage(list, LB_GETCURSEL);
  // LB_ERR is negative: with nothing selected the dialog stays open.
  if (entry < 0) return;
  chosen_ = unsigned(::SendMessage(list, LB_GETITEMDATA, WPARAM(entry)));
  XModalDialog::OnOK();
}

}  // namespace uikit
