// The wizard that opens an account with Zenor: online, through RegProtocol, or by telephone, as the price list says.
#pragma once

#include "duvariv/signup/windows/trial_ac_pages.h"

namespace duvariv {

class TrialAcSetupSheet : public WizardSheet {
 public:
  TrialAcSetupSheet(HWND owner, Configuration& configuration, const PriceList& prices);

  SignUpState& state() { return state_; }

  // Each is true when the user has finished the wizard, and false when he has cancelled it.
  bool ShowFromStart() { return ShowAt(0); }
  bool ShowLastPage() { return ShowAt(GetPageCount() - 1); }
  bool ShowProblems(const std::vector<SignUpProblem>& problems);  // the page of the first
  bool RedoHostnames() { return Correct(DataPage::kHostnames); }

 private:
  bool ShowAt(int page);
  bool Correct(DataPage page);

  SignUpState state_;
  TrialAcWelcome welcome_{*this, state_};
  TrialAcInfo info_{*this, state_};
  TrialAcProduct product_{*this, state_};
  TrialAcTerms terms_{*this, state_};
  TrialAcUser user_{*this, state_};
  TrialAcPayment payment_{*this, state_};
  TrialAcCardAddress card_address_{*this, state_};
  TrialAcSecurity security_{*this, state_};
  TrialAcHostnames hostnames_{*this, state_};
  TrialAcFinish finish_{*this, state_};
  TrialAcFinal final_{*this, state_};
};

}  // namespace duvariv
