// File, Configure, Workgroups.
#include "core/base/text.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/controls/tick_list.h"
#include "mailapp/admin/merge_changes.h"
#include "mailapp/admin/ratings/rating_services_dialog.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/admin/users/seat_fields.h"
#include "mailapp/admin/users/strings.h"
#include "mailapp/shell/app/app_off.h"
#include "store/admin/admin_file.h"
#include "store/records/installation.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;
using store::AdminEntry;

enum : unsigned { kWorkgroupsDialog = 2850, kWorkgroups = 2870 };
enum : unsigned { kDetailsDialog = 2860, kName, kIsEmailName, kMembers, kRatings };

const DialogTable kWorkgroupsTable{
    kWorkgroupsDialog,
    "Administer workgroups",
    ButtonListFields(kWorkgroups, {{"Workgroup", 18}, {"Members", 36}}, ListButtons::kEntries, 10),
    Buttons{Button{IDOK, "&Close"}, ID_HELP},
};

const DialogTable kDetailsTable{
    kDetailsDialog,
    "Edit workgroup details",
    Row{Label{"&Name:"}, Edit{kName}, Check{kIsEmailName, "Also an &email name"}},
    Label{"&Members:"},
    Row{TickListField(kMembers), Buttons{Button{kRatings, "&Ratings..."}}.Stacked()},
    RightsFields(core::kWorkgroupRights),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

store::AdminFile& Admin() { return *GetApp().installation().admin; }

// A workgroup without a number is a new one.
class WorkgroupDialog : public uikit::XModalDialog {
 public:
  // Keeps two copies of the entry: before_ stays as it was when the dialog opened, and group_
  // takes the edits. TakeStoredChanges compares the two to find what this administrator changed.
  WorkgroupDialog(HWND owner, const AdminEntry& group)
      : XModalDialog(kDetailsDialog, owner), before_(group), group_(group) {
    name_.SetText(group.name);
  }

  const MessageMap& Messages() override {
    static const MessageMap map{XModalDialog::Messages(), {OnCommand(kRatings, &WorkgroupDialog::OnRatings)}};
    return map;
  }

 private:
  bool IsEveryone() const { return group_.number == store::kEveryone; }

  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    CheckDlgButton(m_hWnd, kIsEmailName, group_.is_email_name);
    ShowRights(m_hWnd, group_.rights);
    if (!IsEveryone()) return true;
    // For the group store::kEveryone only rights and ratings can be edited. The member list is
    // emptied and the fields for name, email name and members are disabled, so GetInvalidControl
    // must not read them back.
    members_.SetChoices({}, {});
    for (const unsigned id : {kName, kIsEmailName, kMembers}) ::EnableWindow(GetDlgItem(id), false);
    ::SetFocus(GetDlgItem(kRatings));
    // The focus was set by hand, and false keeps Windows from moving it to the default control.
    return false;
  }

  void OnRatings() {
    RatingServicesDialog dialog(m_hWnd, group_.ratings);
    // The new limits go into group_ only. They reach the admin file when OnOK writes the group, so
    // cancelling this dialog drops them.
    if (dialog.DoModal() == IDOK) group_.ratings = dialog.limits();
  }

  void GetInvalidControl(uikit::InvalidField& invalid) override {
    // Fills group_ from the controls, and OnOK counts on that once Validate has succeeded. The
    // rights are read before the early return because they can be changed for every group. The
    // mask drops bits that workgroups don't have.
    group_.rights = ReadRights(m_hWnd) & core::kWorkgroupRights;
    if (IsEveryone()) return;
    group_.name = name_.GetCollapsedText();
    group_.is_email_name = IsDlgButtonChecked(m_hWnd, kIsEmailName);
    group_.ids = members_.GetSeats();
    const bool is_new = group_.number == 0;
    // An existing group passes its own number, so that the check can tell the group's entry from
    // another one of the same name. A new group has no number to pass.
    CheckEntryName(invalid, name_, text::kWorkgroupsTitle, group_,
                   is_new ? std::nullopt : std::optional(group_.number));
  }

  // Each step that fails returns before EndDialog, so the dialog stays open with what was typed.
  // The name is followed only once the entry is written, and only for a group that existed before.
  void OnOK() override {
    if (!Validate()) return;
    const std::optional<AdminEntry> group = group_.number ? TakeStoredChanges() : NumberNewGroup();
    if (!group || !Admin().WriteWorkgroup(*group)) return;
    if (before_.number) FollowNewName(before_.name, *group);
    RefreshSeatTables();
    EndDialog(IDOK);
  }

  std::optional<AdminEntry> NumberNewGroup() {
    const std::optional<std::uint16_t> number = Admin().FindFreeWorkgroup();
    // An empty optional doesn't equal 0, so this warning appears only when the search worked and
    // found no free number. The next line stops in both cases.
    if (number == 0)
      uikit::AlertWarnId(m_hWnd, text::kWorkgroupsTitle, uikit::AlertRequest(text::kNoWorkgroupNumberLeft));
    if (!number || *number == 0) return std::nullopt;
    // The number goes into a copy. group_.number stays 0, so if the write fails, the next OK still
    // treats the group as new and looks for a number again.
    AdminEntry group = group_;
    group.number = *number;
    return group;
  }

  // Another administrator may have altered the group while the dialog was open. What this one left alone stays as it is
  // stored now.
  std::optional<AdminEntry> TakeStoredChanges() {
    AdminEntry stored;
    const store::Found found = Admin().ReadEntry(group_.number, stored);
    if (found == store::Found::kNone)
      uikit::AlertWarnId(m_hWnd, text::kWorkgroupsTitle, uikit::AlertRequest(text::kEntryIsGone));
    if (found != store::Found::kFound) return std::nullopt;
    // A set bit marks a right that this dialog changed. With 0110 before, 0011 now and 1110
    // stored, the changed bits are 0101 and the result is 1011: the stored top bit survives.
    // before_ is masked because group_.rights was, otherwise bits outside the mask would count as
    // changes.
    const std::uint32_t changed_rights = group_.rights ^ (before_.rights & core::kWorkgroupRights);
    stored.rights = (stored.rights & ~changed_rights) | (group_.rights & changed_rights);
    stored.ids = MergeChanges(group_.ids, before_.ids, stored.ids);
    if (group_.name != before_.name) stored.name = group_.name;
    if (group_.is_email_name != before_.is_email_name) stored.is_email_name = group_.is_email_name;
    // Ratings are compared and replaced as a whole, so a change made here overrides one stored
    // meanwhile. Rights and members are merged instead.
    if (group_.ratings.ratings() != before_.ratings.ratings()) stored.ratings = group_.ratings;
    return stored;
  }

  const AdminEntry before_;
  // Must be declared before members_, which is constructed from group_.ids.
  AdminEntry group_;
  uikit::XEdit name_{*this, kName, {.limit = kLongestSeatName}};
  SeatList members_{*this, kMembers, SeatList::Shows::kUsers, group_.ids};
};

class Workgroups : public ListContents {
 public:
  // Keeps the entries in the same order as the rows it returns, because the other methods use a
  // row number as an index into groups_. The tab separates the two columns.
  std::vector<std::string> ReadRows() override {
    groups_ = ReadAdminEntries(AdminEntry::kWorkgroup);
    std::vector<std::string> rows;
    for (const AdminEntry& group : groups_)
      rows.push_back(std::string(core::Trim(group.name)) + "\t" + DescribeSeats(group.ids));
    return rows;
  }

  void Add(HWND owner) override { WorkgroupDialog(owner, AdminEntry()).DoModal(); }
  void Alter(HWND owner, std::size_t row) override { WorkgroupDialog(owner, groups_[row]).DoModal(); }
  void Remove(HWND owner, std::size_t row) override { AskAndRemoveSeat(owner, text::kWorkgroupsTitle, groups_[row]); }
  bool MayRemove(std::size_t row) const override { return groups_[row].number != store::kEveryone; }

 private:
  std::vector<AdminEntry> groups_;
};

}  // namespace

void ConfigureWorkgroups(HWND owner) {
  Workgroups groups;
  ButtonListDialog(kWorkgroupsDialog, owner, kWorkgroups, groups).DoModal();
}

}  // namespace mailapp
