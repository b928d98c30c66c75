/*
 * Runs a sheet of option pages and, as each page is set up, attaches its bound fields to the
 * page's window.
 */
#include "uikit/mdi/xproperty_sheet.h"

#include "platform/base/resources.h"
#include "uikit/dialogs/modal_notice.h"

namespace uikit {

XPropertySheet::XPropertySheet(unsigned caption, HWND owner, int select)
    : CPropertySheet(LoadString(caption), owner, select) {}
XPropertySheet::XPropertySheet(std::string_view caption, HWND owner, int select)
    : CPropertySheet(caption, owner, select) {}

std::intptr_t XPropertySheet::DoModal() {
  // Lives until the sheet closes, so the notice spans the whole modal run.
  const ModalNotice notice;
  return CPropertySheet::DoModal();
}

XPropertyPage::XPropertyPage(CPropertySheet& sheet, unsigned number, unsigned caption)
    : CPropertyPage(number, caption ? LoadString(caption) : std::string()), sheet_(sheet) {}

bool XPropertyPage::OnInitDialog() {
  const bool result = CPropertyPage::OnInitDialog();
  AttachFields(m_hWnd);
  return result;
}

// Posted, not sent, so the handler that calls this finishes before the dialog acts on the cancel.
void PostCancel(const CWnd& dialog) { dialog.PostMessage(WM_COMMAND, IDCANCEL); }

}  // namespace uikit
