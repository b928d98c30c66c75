/*
 * Lets the user subscribe, unsubscribe, set access and change the fetching details of the selected
 * newsgroups. The commands work on groups_, which ShowSelection reads from the news base, and each
 * one that changes subscriptions or details ends by calling it again so that the controls and the
 * comparison values match the base. Mailing lists that were unsubscribed are gathered while the
 * dialog is open and dealt with when it has closed.
 */
#include "mailapp/windows/news/subscriptions/subscriptions_dialog.h"

#include "core/base/busy_cursor.h"
#include "items/offline_mail_base.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/news/subscriptions/newsgroup_pick_dialog.h"
#include "mailapp/windows/news/subscriptions/strings.h"
#include "mailapp/windows/writers/open_writer.h"
#include "store/records/seat_numbers.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using enum SubscriptionsDialog::Control;

constexpr unsigned kSubscriptionsDialog = 2720;

layout::Group Details() {
  using namespace layout;
  // NewGroup parts minus and plus from now and last, which come directly before them; without it
  // the four buttons would exclude one another.
  const Column by_date{Label{"Ask the server for articles since:"},
                       Row{Column{Radio{kFromNow, "&now"}, Radio{kFromLast, "&last"}},
                           Column{Radio{kMinus, "&minus"}.NewGroup(), Radio{kPlus, "&plus"}}, Edit{kAmount}.Width(6),
                           Column{Radio{kDays, "&days"}, Radio{kHours, "hou&rs"}}},
                       Label{kSince, ""}.Width(32)};
  const Column by_number{Label{"If the server cannot be asked by date:"}, Radio{kFetchAll, "F&etch all new articles."},
                         Radio{kRefetch, "&Fetch new articles and refetch:-"},
                         Radio{kFetchRecent, "Fe&tch only the most recent:-"},
                         Row{Edit{kFetchCount}.Width(6), Label{"articles"}}};
  return Group{"Details", Row{Label{"for:"}, Label{kSelection, ""}.Plain().Grow()},
               Row{Check{kBrowse, "&Browse headers only"}, Check{kModerated, "M&oderated"},
                   Check{kAutoKeep, "Auto &Keep"}, Check{kSuspended, "&Suspended"}},
               Row{Label{"Ser&ver:"}, Combo{kServer}, Label{"E&xpire after"}, Edit{kExpiry}.Width(6), Label{"days"}},
               Row{by_date, by_number}};
}

const DialogTable kSubscriptionsTable{
    kSubscriptionsDialog,
    "Newsgroup subscriptions",
    layout::Row{
        GroupListBox::Layout(10, 60),
        layout::Buttons{layout::Button{kSubscribe, "Subscr&ibe..."}, layout::Button{kUnsubscribe, "&Unsubscribe"},
                        layout::Button{kAccess, "&Access..."}, layout::Button{group_control::kRatings, "Ratin&gs..."}}
            .Stacked()},
    Details(),
    layout::Buttons{layout::Button{IDOK, "&Close"}, layout::Button{kApply, "Appl&y"}, ID_HELP},
};

}  // namespace

// The ranges rest on the values of Control. 2722 to 2738 takes in the check boxes and the radio
// buttons for the date, 2745 to 2747 those for the number of articles. The edit fields lie at
// 2730, 2736 and 2748, so one range from the first to the last catches their EN_CHANGE.
const MessageMap& SubscriptionsDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {
                                  OnControl(group_control::kGroups, LBN_SELCHANGE, &SubscriptionsDialog::ShowSelection),
                                  OnCommand(kSubscribe, &SubscriptionsDialog::OnSubscribe),
                                  OnCommand(kUnsubscribe, &SubscriptionsDialog::OnUnsubscribe),
                                  OnUpdate(kUnsubscribe, &SubscriptionsDialog::OnUpdateUnsubscribe),
                                  OnCommand(kApply, &SubscriptionsDialog::OnApply),
                                  OnCommand(kAccess, &SubscriptionsDialog::OnAccess),
                                  OnUpdate(kAccess, &SubscriptionsDialog::OnUpdateAccess),
                                  OnCommandRange(kBrowse, kHours, &SubscriptionsDialog::OnEdited),
                                  OnCommandRange(kFetchAll, kRefetch, &SubscriptionsDialog::OnEdited),
                                  OnControlRange(kExpiry, kFetchCount, EN_CHANGE, &SubscriptionsDialog::OnEdited),
                                  OnControl(kServer, CBN_SELCHANGE, &SubscriptionsDialog::OnEdited),
                              }};
  return map;
}

SubscriptionsDialog::SubscriptionsDialog(HWND owner) : XModalDialog(kSubscriptionsDialog, owner) {}

bool SubscriptionsDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  // The list has to be filled first, since ShowSelection reads the selected names from it.
  list_.Show(kSubscribedGroups);
  ShowSelection();
  return true;
}

// However it is closed, the lists that were unsubscribed lose their rules and get their mail.
std::intptr_t SubscriptionsDialog::DoModal() {
  const std::intptr_t result = XModalDialog::DoModal();
  if (!unsubscribed_lists_.empty()) SendListUnsubscriptions({unsubscribed_lists_.begin(), unsubscribed_lists_.end()});
  return result;
}

// Invalid input keeps the dialog open. With changes not yet applied, Yes applies and closes, No
// closes without storing them, and Cancel goes back to the dialog.
void SubscriptionsDialog::OnOK() {
  if (!Validate()) return;
  if (HasChanges()) {
    uikit::AlertRequest question(text::kChangesNotApplied);
    question.AppendId(text::kApplyBeforeClosing);
    const int answer = uikit::AlertBoxId(m_hWnd, MB_YESNOCANCEL | MB_ICONQUESTION, text::kSubscriptionsTitle, question);
    if (answer == IDCANCEL) return;
    if (answer == IDYES) OnApply();
  }
  EndDialog(IDOK);
}

void SubscriptionsDialog::OnApply() {
  if (!Validate()) return;
  const core::BusyCursor busy;
  // The period shows the rounding: 129600 seconds, a day and a half, appear as 1 day and read back
  // as 86400. That equals the value in shown_, so the field is dropped and the group keeps its
  // 129600.
  GroupDetails details = ReadDetails();
  // What is shown of these two is rounded or worked out, so it is only stored when the user has changed it.
  if (details.keep_period == shown_.keep_period) details.keep_period.reset();
  // Clearing an untouched server lets each of several groups keep its own.
  if (details.server == shown_.server) details.server.reset();
  for (const store::NewsGroup& selected : groups_) {
    // The record is read afresh, so the changes go on top of its present state and not on the copy
    // made when the group was selected. A group that has gone is passed over, while a failure to
    // store ends the loop.
    const std::optional<store::NewsGroup> group = FindGroup(selected.name);
    if (group && !GetApp().installation().news->SetGroupInfo(group->number, details.ApplyTo(*group))) break;
  }
  // ShowSelection makes the typed values the new basis, which disables Apply. The focus must leave
  // the button before that, or the keyboard would be stuck on a disabled control.
  if (GetFocus() == GetDlgItem(kApply)) list_.SetFocus();
  ShowSelection();
}

void SubscriptionsDialog::OnSubscribe() {
  NewsgroupPickDialog dialog(NewsgroupPickDialog::kSubscription, m_hWnd, last_subscribed_);
  if (dialog.DoModal() != IDOK || dialog.chosen().empty()) return;
  const core::BusyCursor busy;
  for (const std::string& name : dialog.chosen()) {
    if (!Subscribe(name)) break;
    // A list that is subscribed again must not be treated as unsubscribed when the dialog closes.
    unsubscribed_lists_.erase(name);
  }
  // The first pick serves twice: the list is refilled at it, and the next pick dialog gets it as
  // its selected text.
  last_subscribed_ = dialog.chosen().front();
  list_.RefillAt(last_subscribed_, true);
  ShowSelection();
}

// The question is asked once, at the first mailing list, and its answer holds for all lists in the
// selection. With list A, group B and list C selected, a No leaves A and C alone and still
// unsubscribes B. Ordinary newsgroups go without a question.
void SubscriptionsDialog::OnUnsubscribe() {
  bool has_asked = false, takes_lists = false;
  for (const store::NewsGroup& group : groups_) {
    const bool is_list = group.flags & store::NewsGroup::kMailingList;
    if (is_list && !std::exchange(has_asked, true))
      takes_lists = ConfirmUnsubscribe(store::MailingListName(group.name), groups_.size() > 1);
    if (is_list && !takes_lists) continue;
    if (!Unsubscribe(group.name)) break;
    // This is reached only after the base has unsubscribed the list, so a failure doesn't set off
    // the work that follows closing.
    if (is_list) unsubscribed_lists_.insert(group.name);
  }
  list_.SetFocus();
  list_.RefillAt(list_.GetSelectedText(), true);
  ShowSelection();
}

void SubscriptionsDialog::OnAccess() {
  if (groups_.size() != 1) return;
  items::OfflineMailBase& mail = GetApp().mail();
  store::Tag tag{.owner = store::kNewsOwner, .name = groups_.front().name};
  const std::optional<std::uint32_t> id = mail.base().FindTagByName(tag.name, tag.owner);
  // An id of zero is not an error: the name has no tag yet, and the readers are chosen from an
  // empty record. Only a missing id, or a tag that can't be read by its id, ends the command.
  if (!id || (*id && mail.base().FindTagById(*id, tag) != store::Found::kFound)) return;
  // The chosen readers come back in tag.access, and leaving the choice without a result stores
  // nothing. Below, a tag that exists is updated, and a name without one gets a new entry.
  if (!ChooseNewsgroupReaders(m_hWnd, tag.name, tag.access)) return;
  // The base tells the user of a failure.
  if (*id)
    (void)mail.UpdateTag(tag);
  else
    (void)mail.base().WriteNamedEntry(tag.name, tag.owner, tag.access);
}

}  // namespace mailapp
