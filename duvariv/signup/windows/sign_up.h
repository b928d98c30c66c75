// The course of a sign-up, which is all that the program does while one is pending.
//
//   wizard -> dialling -> RegProtocol -> hanging up -> the account is stored, and the program ends
//     ^----------' failed      | cancelled or interrupted
//     '------------------------'
//
//   [SIGNUP]   Server: "host" or "host:port"; Login and Password: of the account that is dialled for a sign-up
#pragma once

#include <memory>
#include <optional>

#include "duvariv/signup/price_list.h"
#include "duvariv/signup/sign_up_dialogue.h"

namespace duvariv {

class Configuration;
class TrialAcSetupSheet;

// The price list, if a sign-up can begin. Otherwise `fault` gets the number of the text that says why it can't.
std::optional<PriceList> ReadSignUpPrices(const Configuration& configuration, unsigned* fault = nullptr);

class SignUp {
 public:
  explicit SignUp(Configuration& configuration);
  ~SignUp();

  // Shows the wizard until the program is online, or the sign-up is over. Finish takes the outcome of the protocol.
  enum class Next { kStayOnline, kClose };
  [[nodiscard]] Next Run();
  [[nodiscard]] Next Finish(SignUpOutcome outcome);

  // Called when the program goes online, and before it goes offline.
  void StartRegProtocol();
  void CancelAllRegProtocols();

 private:
  bool LoadPriceList();
  bool DoesAccountExist();  // asks the user
  void Complete();
  bool StoreAccount();

  Configuration& configuration_;
  std::unique_ptr<TrialAcSetupSheet> wizard_;
};

}  // namespace duvariv
