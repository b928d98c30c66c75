// Chooses newsgroups: to subscribe to them, or to add them to a stand.
#pragma once

#include "mailapp/windows/news/subscriptions/group_pick_list.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {

class NewsgroupPickDialog : public uikit::XModalDialog {
 public:
  enum Purpose : unsigned { kAddition = 1380, kSubscription = 2700 };  // the numbers of their dialogs
  NewsgroupPickDialog(Purpose purpose, HWND owner, std::string selected_text);

  // After OK.
  const std::vector<std::string>& chosen() const { return chosen_; }
  const std::string& selected_text() const { return selected_text_; }

  bool OnCmdMsg(const Command& command) override { return list_.OnCmdMsg(command) || XModalDialog::OnCmdMsg(command); }

 private:
  bool OnInitDialog() override;
  void OnOK() override;

  GroupPickList list_;
  std::vector<std::string> chosen_;
  std::string selected_text_;
};

}  // namespace mailapp
