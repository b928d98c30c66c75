/*
 * Runs a wizard whose Back button returns to the page the user came from, not simply the one
 * before in order. A page that is left with Next registers itself with the sheet, and the page
 * activated after it takes that as its Back target.
 */
#include "uikit/mdi/wizard_sheet.h"

#include "core/app/window_messages.h"
#include "platform/base/resources.h"
#include "uikit/dialogs/modal_notice.h"

namespace uikit {

WizardSheet::WizardSheet(unsigned caption, HWND owner, unsigned message_title)
    : CPropertySheet(LoadString(caption), owner), message_title_(message_title ? message_title : caption) {
  SetWizardMode();
}

std::intptr_t WizardSheet::DoModal() {
  const ModalNotice notice;
  const std::intptr_t result = CPropertySheet::DoModal();
  // Callers can test for IDOK, as with other dialogs.
  return result == ID_WIZFINISH ? std::intptr_t{IDOK} : result;
}

// ---- Pages

WizardPage::WizardPage(WizardSheet& sheet, unsigned number, unsigned message_title)
    : CPropertyPage(number), sheet_(sheet), message_title_(message_title ? message_title : sheet.GetMessageTitle()) {}

const MessageMap& WizardPage::Messages() {
  static const MessageMap map{CPropertyPage::Messages(), {On(wm::kFocusPending, &WizardPage::OnShown)}};
  return map;
}

bool WizardPage::OnInitDialog() {
  const bool result = CPropertyPage::OnInitDialog();
  AttachFields(m_hWnd);
  return result;
}

bool WizardPage::OnSetActive() {
  if (!CPropertyPage::OnSetActive()) return false;
  PostMessage(wm::kFocusPending);  // after the sheet has set the focus itself
  // Without a page handed over, as after Back, the earlier target stays in force.
  if (const WizardPage* before = sheet_.TakeLastPage()) back_target_ = before->GetNumber();
  const WizardButtons buttons = GetWizardButtons();
  if (buttons.shown & PSWIZB_FINISH && buttons.finish_text)
    ::SetWindowText(sheet_.GetDlgItem(ID_WIZFINISH), LoadString(buttons.finish_text));
  sheet_.SetWizardButtons(buttons.shown);
  return true;
}

WizardButtons WizardPage::GetWizardButtons() {
  const int index = sheet_.GetPageIndex(this);
  const bool last = index == sheet_.GetPageCount() - 1;
  // A sheet with a single page gets Finish and no Back.
  return {(index > 0 ? PSWIZB_BACK : 0u) | (last ? PSWIZB_FINISH : PSWIZB_NEXT)};
}

LRESULT WizardPage::OnFocusPending() {
  // Clears the request first, so that one request moves the focus once.
  if (const unsigned id = std::exchange(pending_focus_, 0)) sheet_.SendMessage(WM_NEXTDLGCTL, GetDlgItem(id), true);
  return 0;
}

std::intptr_t WizardPage::OnWizardNext() {
  sheet_.TakeLastPage();
  // -1 keeps the sheet on this page.
  if (!Validate(*this)) return -1;
  sheet_.SetLastPage(this);
  return 0;
}

std::intptr_t WizardPage::OnWizardBack() {
  // Discards what was handed over, or the page returned to would take it as its own Back target.
  sheet_.TakeLastPage();
  return back_target_ ? std::intptr_t{back_target_} : -1;
}

bool WizardPage::OnWizardFinish() {
  // Finish goes through the same checks as Next, then takes the page back from the sheet because
  // none follows.
  const bool valid = OnWizardNext() != -1;
  sheet_.TakeLastPage();
  return valid;
}

}  // namespace uikit
