// Asks for the user's full name when it isn't known yet.
#pragma once

#include <string>

#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace uikit {

class NameDialog : public XModalDialog {
 public:
  explicit NameDialog(HWND owner);
  std::string GetFullName() { return name_.GetCollapsedText(); }  // after IDOK

 protected:
  bool OnInitDialog() override;
  void OnOK() override;
  void GetInvalidControl(InvalidField& invalid) override;

 private:
  XEdit name_;
};

}  // namespace uikit
