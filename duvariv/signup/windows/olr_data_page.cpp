/*
 * Shows on a wizard page what the server has refused there, and passes the page's answers on. As
 * the page opens, OnInitDialog joins the texts of its own problems and puts them where the side
 * picture was. When the controls are read, DoDataExchange has the derived page take its answers.
 */
#include "duvariv/signup/windows/olr_data_page.h"

#include "duvariv/signup/windows/strings.h"

namespace duvariv {

void TrialAcPage::FocusButton(unsigned id) {
  // With true as the last argument the message takes a window handle, and it moves the default
  // button along with the focus, which SetFocus wouldn't do.
  if (sheet_.GetActivePage() == this) sheet_.SendMessage(WM_NEXTDLGCTL, sheet_.GetDlgItem(id), true);
}

bool OLRDataPage::OnInitDialog() {
  const bool result = TrialAcPage::OnInitDialog();
  std::string text;
  for (const SignUpProblem& problem : state_.problems) {
    if (problem.page != page_) continue;
    // The text is still empty only at the first match, so the focus goes to the first refused
    // field.
    if (text.empty()) pending_focus_ = problem.control;
    text += "\r\n" + problem.text + "\r\n";
  }
  if (!text.empty()) ShowProblemBox(text);
  return result;
}

void OLRDataPage::ShowProblemBox(const std::string& text) {
  ::ShowWindow(GetDlgItem(trial_ac::kSidePicture), SW_HIDE);
  problem_text_.SetText(text);
  for (const unsigned control : {trial_ac::kProblemHeading, trial_ac::kProblemText})
    ::ShowWindow(GetDlgItem(control), SW_SHOWNA);
}

bool OLRDataPage::ProblemText::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  // A read-only edit control asks for its colours with the message for static controls, not with
  // the one for edit controls.
  if (message != WM_CTLCOLORSTATIC) return XEdit::OnChildNotify(message, wparam, lparam, result);
  SetTextColor(reinterpret_cast<HDC>(wparam), GetSysColor(COLOR_WINDOWTEXT));
  SetBkColor(reinterpret_cast<HDC>(wparam), GetSysColor(COLOR_WINDOW));
  *result = reinterpret_cast<LRESULT>(GetSysColorBrush(COLOR_WINDOW));
  return true;
}

void OLRDataPage::DoDataExchange(CDataExchange* exchange) {
  TrialAcPage::DoDataExchange(exchange);
  // The base goes first, so that the controls have been read. Cancelling comes through here too,
  // by the UpdateData(true) in OnReset.
  if (exchange->m_bSaveAndValidate) TakeAnswers();
}

WizardButtons OLRDataPage::GetWizardButtons() {
  return state_.is_correcting ? WizardButtons{PSWIZB_FINISH, text::kTryAgain} : TrialAcPage::GetWizardButtons();
}

}  // namespace duvariv
