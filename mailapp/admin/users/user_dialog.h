// "Edit sign on details": one user's name, password and rights. OK stores them.
#pragma once

#include <optional>

#include "store/admin/admin_entry.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class UserDialog : public uikit::XModalDialog {
 public:
  enum class Form {
    kNewUser,
    kAnyUser,
    kOwnDetails,  // without the right to alter users: only the full name and the password
  };
  enum Control : unsigned {
    kName = 2802,
    kIsEmailName = 2803,
    kPassword = 2804,
    kLastUse = 2805,
    kNumber = 2806,
    kNotes = 2807,
    kWithPassword = 2808,
    kWithoutDialog = 2809,
    kFullName = 2810,
    kPasswordAgain = 2845,
  };

  UserDialog(HWND owner, Form form, const store::AdminEntry& user);
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  void OnOK() override;
  void OnChoice(UINT button);
  void ShowChoice(UINT button);
  void ReadPassword(uikit::InvalidField& invalid);
  bool TakeStoredDetails();

  const Form form_;
  store::AdminEntry user_;
  std::string placeholder_;  // stands for the stored password, if there is one
  std::optional<std::string> new_password_;

  uikit::XEdit full_name_, password_, password_again_;
  std::optional<uikit::XEdit> name_, notes_;
};

}  // namespace mailapp
