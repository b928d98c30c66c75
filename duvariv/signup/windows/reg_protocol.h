// The connection to the sign-up server: it gives a SignUpDialogue its line and its windows. When it has ended, the main
// window gets msg::kSignUpEnded and the document deletes itself.
#pragma once

#include <functional>

#include "duvariv/shell/documents/connection_doc.h"
#include "duvariv/signup/sign_up_dialogue.h"
#include "duvariv/signup/windows/trial_ac_setup_sheet.h"
#include "uikit/dialogs/busy_box.h"

namespace duvariv {

class RegProtocol : public ConnectionDoc, private SignUpHost {
 public:
  explicit RegProtocol(TrialAcSetupSheet& wizard);

  void Open(const std::string& server);  // "host" or "host:port"
  void Stop(SignUpOutcome outcome);

 private:
  struct StatusBox : BusyBox {
    explicit StatusBox(RegProtocol& owner);
    void OnCancelRequested() override { protocol.Stop(SignUpOutcome::kCancel); }
    RegProtocol& protocol;
  };
  // While a question is on the screen.
  class UserTurn {
   public:
    explicit UserTurn(RegProtocol& protocol);
    ~UserTurn();

   private:
    RegProtocol& protocol_;
    const bool was_user_asked_;
  };

  void Send(std::string_view bytes) override;
  void OnEnded() override;
  void ShowStatus(std::string_view title, std::string_view text) override;
  SignUpOutcome ShowMessage(const std::string& text, const MessageChoices& choices) override;
  SignUpOutcome ChooseHostname(const std::vector<HostnameEntry>& entries, std::string& chosen) override;
  bool ShowProblems(const std::vector<SignUpProblem>& problems) override;
  bool RedoHostnames() override;
  bool ConfirmAbandon() override;

  void AwaitServer();
  void Handle(const std::function<void()>& event);
  void OnSessionEvent(SessionEvent event);
  SignUpOutcome RunDialog(CDialog& dialog);
  void Finished();

  TrialAcSetupSheet& wizard_;
  SignUpDialogue dialogue_;
  StatusBox status_box_{*this};
  CDialog* dialog_ = nullptr;  // the message or choice that is up
  int events_under_way_ = 0;
  bool is_user_asked_ = false, is_closed_ = false;
};

}  // namespace duvariv
