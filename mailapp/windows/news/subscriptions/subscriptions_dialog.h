// The subscribed newsgroups and mailing lists: subscribing, unsubscribing, and how the selected ones are fetched.
#pragma once

#include <set>

#include "mailapp/windows/news/subscriptions/group_details.h"
#include "mailapp/windows/news/subscriptions/group_list_box.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

// groups_, summary_ and shown_ describe the same selection and are set together by ShowSelection.
// Commands that alter the base must call it afterwards, or HasChanges would compare the controls
// with an outdated state.
class SubscriptionsDialog : public uikit::XModalDialog {
 public:
  // The message map uses ranges of these values, so a new control placed inside a range is handled
  // by OnEdited as well.
  enum Control : unsigned {
    kSelection = 2721,
    kBrowse = 2722,
    kModerated = 2723,
    kAutoKeep = 2724,
    kSuspended = 2725,
    kExpiry = 2730,
    kFromNow = 2732,
    kFromLast = 2733,
    kMinus = 2734,
    kPlus = 2735,
    kAmount = 2736,
    kDays = 2737,
    kHours = 2738,
    kSince = 2739,
    kSubscribe = 2740,
    kUnsubscribe = 2741,
    kApply = 2742,
    kAccess = 2743,
    kServer = 2744,
    kFetchAll = 2745,
    kFetchRecent = 2746,
    kRefetch = 2747,
    kFetchCount = 2748,
  };

  explicit SubscriptionsDialog(HWND owner);

  std::intptr_t DoModal() override;
  // The list gets each command first, and the dialog sees only what it doesn't handle.
  bool OnCmdMsg(const Command& command) override { return list_.OnCmdMsg(command) || XModalDialog::OnCmdMsg(command); }
  const MessageMap& Messages() override;

 private:
  // subscriptions_dialog.cpp
  bool OnInitDialog() override;
  void OnOK() override;
  void OnApply();
  void OnSubscribe();
  void OnUnsubscribe();
  void OnAccess();
  void OnUpdateAccess(CCmdUI& ui) { ui.Enable(groups_.size() == 1); }
  void OnUpdateUnsubscribe(CCmdUI& ui) { ui.Enable(!groups_.empty()); }

  // subscriptions_dialog_details.cpp
  void ShowSelection();
  std::string DescribeSelection() const;
  void ShowFlag(uikit::XCheckBox& box, GroupFlag value);
  FetchMethod GetFetchMethod() const;
  std::optional<core::TimeValue> ReadSince();
  GroupDetails ReadDetails();
  bool HasChanges();
  void OnEdited();
  void EnableDetails();
  void GetInvalidControl(uikit::InvalidField& invalid) override;

  GroupListBox list_{*this, *this, GroupListBox::Choice::kNone};
  uikit::XCheckBox browse_{*this, kBrowse}, moderated_{*this, kModerated};
  uikit::XCheckBox auto_keep_{*this, kAutoKeep}, suspended_{*this, kSuspended};
  ServerCombo server_{*this, kServer, ServerCombo::AllServers::kNotOffered};
  uikit::XEdit expiry_{*this, kExpiry}, amount_{*this, kAmount}, fetch_count_{*this, kFetchCount};
  // Each member stands for a whole group of buttons and is bound to the first of them.
  uikit::XRadioButton from_{*this, kFromNow}, sign_{*this, kMinus}, unit_{*this, kDays}, fetch_{*this, kFetchAll};

  // Read once when the dialog is made. GetFetchMethod uses a server's number as an index into it,
  // so the order must stay that of the numbers.
  const std::vector<store::NewsServer> servers_ = LoadNewsServers();
  std::vector<store::NewsGroup> groups_;  // the selected ones
  GroupSummary summary_;
  GroupDetails shown_;  // what the controls said before the user touched them
  // True from the start, so that notifications sent while the controls are being set up are
  // ignored until the first ShowSelection is done.
  bool refreshing_ = true;
  // Holds each name once, however often it was unsubscribed.
  std::set<std::string> unsubscribed_lists_;
  std::string last_subscribed_;
};

}  // namespace mailapp
