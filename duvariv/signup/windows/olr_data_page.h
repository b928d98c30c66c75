// The bases of the sign-up wizard's pages. The wizard is shown many times, and its pages keep their answers.
#pragma once

#include "duvariv/signup/price_list.h"
#include "duvariv/signup/sign_up_details.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/mdi/wizard_sheet.h"

namespace duvariv {

class Configuration;

// What the pages share.
struct SignUpState {
  Configuration& configuration;
  PriceList prices;
  SignUpDetails details;
  std::string host_name;  // once the provider has agreed to it
  // The wizard is shown for one page only, to change what the server has refused.
  bool is_correcting = false;
  std::vector<SignUpProblem> problems;
};

class TrialAcPage : public WizardPage {
 public:
  TrialAcPage(WizardSheet& sheet, SignUpState& state, unsigned number)
      : WizardPage(sheet, number), state_(state), prices_(state.prices), details_(state.details) {}

  // Cancel checks nothing, but keeps what was typed.
  void OnReset() override { UpdateData(true); }

 protected:
  void ShowText(unsigned control, std::string_view text) { ::SetWindowText(GetDlgItem(control), text); }
  void FocusButton(unsigned id);  // of the wizard

  SignUpState& state_;
  const PriceList& prices_;
  SignUpDetails& details_;
};

// A page whose answers go to the server. What that has refused is shown in the place of the picture.
class OLRDataPage : public TrialAcPage {
 public:
  OLRDataPage(WizardSheet& sheet, SignUpState& state, unsigned number, DataPage page)
      : TrialAcPage(sheet, state, number), page_(page) {}

 protected:
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange* exchange) override;
  WizardButtons GetWizardButtons() override;
  virtual void TakeAnswers() = 0;  // from the fields into the details

 private:
  // It is read-only, but in a window's colours, so that it stands out.
  struct ProblemText : XEdit {
    using XEdit::XEdit;
    bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) override;
  };

  void ShowProblemBox(const std::string& text);

  const DataPage page_;
  ProblemText problem_text_{*this, trial_ac::kProblemText};
};

}  // namespace duvariv
