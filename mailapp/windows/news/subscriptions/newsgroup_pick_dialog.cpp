/*
 * Shows one modal dialog for picking newsgroups in two forms, each with a table that describes its
 * window. The purpose is both the dialog's number and the key to the kind of list, so the tables,
 * the constructor and OnInitDialog have to agree on it. OK copies the picks into members that the
 * caller reads afterwards.
 */
#include "mailapp/windows/news/subscriptions/newsgroup_pick_dialog.h"

namespace mailapp {
namespace {

using Choice = GroupListBox::Choice;

constexpr int kLines = 14, kWidth = 62;

const DialogTable kAdditionTable{NewsgroupPickDialog::kAddition, "Newsgroup addition",
                                 GroupPickList::Layout(Choice::kSubscribedOrAll, kLines, kWidth),
                                 layout::Buttons{IDOK, IDCANCEL, ID_HELP}};
const DialogTable kSubscriptionTable{NewsgroupPickDialog::kSubscription, "Newsgroup subscription",
                                     GroupPickList::Layout(Choice::kServer, kLines, kWidth),
                                     layout::Buttons{IDOK, IDCANCEL, ID_HELP}};

}  // namespace

NewsgroupPickDialog::NewsgroupPickDialog(Purpose purpose, HWND owner, std::string selected_text)
    : XModalDialog(purpose, owner),
      list_(*this, *this, purpose == kAddition ? Choice::kSubscribedOrAll : Choice::kServer),
      selected_text_(std::move(selected_text)) {}

bool NewsgroupPickDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  list_.Show(number_ == kAddition ? kSubscribedGroups : kGroupsOfAllServers, selected_text_);
  return true;
}

void NewsgroupPickDialog::OnOK() {
  // Both are read before the dialog ends, while the list still has its windows. After a cancel
  // chosen_ is still empty.
  chosen_ = list_.CollectChosen();
  selected_text_ = list_.GetSelectedText();
  EndDialog(IDOK);
}

}  // namespace mailapp
