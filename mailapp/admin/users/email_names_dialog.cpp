// File, Configure, Email names.
#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/controls/tick_list.h"
#include "mailapp/admin/merge_changes.h"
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

// The tests repeat these ids as plain numbers, here 2901 for the list and 2921 and 2922 for the
// details dialog, so a shift in either enum must be carried over there.
enum : unsigned { kNamesDialog = 2900, kNames };
enum : unsigned { kDetailsDialog = 2920, kName, kSeats };

const DialogTable kNamesTable{
    kNamesDialog,
    "Email names",
    ButtonListFields(kNames, {{"Email name", 20}, {"Users and workgroups", 34}}, ListButtons::kEntries, 10),
    Label{"Users and workgroups whose own name is also an email name are not listed here."},
    Buttons{Button{IDOK, "&Close"}, ID_HELP},
};

const DialogTable kDetailsTable{
    kDetailsDialog,
    "Edit email name",
    Row{Label{"&Email name:"}, Edit{kName}.Width(34).Grow()},
    Label{"&Users and workgroups who receive its mail and may write under it:"},
    TickListField(kSeats).Lines(8),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

store::AdminFile& Admin() { return *GetApp().installation().admin; }
bool MayAlterNames() { return core::GetUserRights().Has(core::kAlterEmailNames); }

// An empty old_name_ means a new email name. Otherwise before_ keeps the ticks as they were on
// opening, which lets OnOK tell this user's changes from those stored by somebody else meanwhile.
class EmailNameDialog : public uikit::XModalDialog {
 public:
  EmailNameDialog(HWND owner, const std::string& name, const store::Seats& seats)
      : XModalDialog(kDetailsDialog, owner),
        old_name_(name),
        before_(seats),
        seats_(*this, kSeats, SeatList::Shows::kUsersAndWorkgroups, seats) {
    name_.SetText(name);
  }

 private:
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    // Without the right, the ticks stay as the constructor got them, which for Add is the user's
    // own seat.
    seats_.EnableWindow(MayAlterNames());
    return true;
  }

  // Case doesn't count: from "Sales" to "sales" is no renaming, so OnOK writes the name and
  // deletes nothing. Any name typed for a new entry counts as renamed, since old_name_ is empty.
  bool IsRenamed() { return !core::EqualsNoCase(name_.GetCollapsedText(), old_name_); }

  void GetInvalidControl(uikit::InvalidField& invalid) override {
    AdminEntry entry;
    entry.name = name_.GetCollapsedText();
    entry.is_email_name = true;
    // An entry that keeps its name passes a number, so that it doesn't conflict with itself. For a
    // new or changed name there is no such exception.
    CheckEntryName(invalid, name_, text::kEmailNamesTitle, entry,
                   IsRenamed() ? std::nullopt : std::optional(entry.number));
    // Mail to a login that names nobody goes to whoever has that email name, so somebody who may
    // merely add names for themselves must not get it.
    if (!MayAlterNames() && IsLoginOfMailbox(entry.name))
      name_.SetError(invalid, text::kEmailNamesTitle, 0, core::FormatRes(text::kEntryIsLogin, entry.name));
    if (seats_.GetSeats().empty()) seats_.SetError(invalid, text::kEmailNamesTitle, text::kTickEmailNameSeats);
  }

  void OnOK() override {
    if (!Validate()) return;
    store::Seats seats = seats_.GetSeats();
    AdminEntry stored;
    // A new name has nothing stored to merge with, so the file isn't searched for an empty name.
    const store::Found found =
        old_name_.empty() ? store::Found::kNone : Admin().FindEntry(old_name_, AdminEntry::kEmailName, stored);
    // Without knowing what is stored, writing could undo another's change. The dialog stays open
    // and nothing is written.
    if (found == store::Found::kFailed) return;
    // If the entry has been deleted meanwhile, the ticks are written as they stand.
    if (found == store::Found::kFound) seats = MergeChanges(std::move(seats), before_, stored.ids);
    if (!Admin().WriteEmailName(name_.GetCollapsedText(), seats)) return;
    // The former name goes after the new one is stored. If writing fails, the old entry is still
    // there; if deleting fails, both remain.
    if (!old_name_.empty() && IsRenamed()) static_cast<void>(Admin().DeleteEmailName(old_name_));  // It reports.
    RefreshSeatTables();
    EndDialog(IDOK);
  }

  const std::string old_name_;
  const store::Seats before_;
  uikit::XEdit name_{*this, kName, {.limit = kLongestSeatName}};
  SeatList seats_;
};

// Without the right to alter names, the user can only add some for themselves.
class EmailNames : public ListContents {
 public:
  std::vector<std::string> ReadRows() override {
    // Alter, Remove and MayAlter get row numbers that index names_, so the rows must keep its
    // order.
    names_ = ReadAdminEntries(AdminEntry::kEmailName);
    std::vector<std::string> rows;
    for (const AdminEntry& name : names_) rows.push_back(name.name + "\t" + DescribeSeats(name.ids));
    return rows;
  }

  void Add(HWND owner) override {
    EmailNameDialog(owner, "", MayAlterNames() ? store::Seats() : store::Seats{GetApp().seat()}).DoModal();
  }
  void Alter(HWND owner, std::size_t row) override {
    EmailNameDialog(owner, names_[row].name, names_[row].ids).DoModal();
  }
  void Remove(HWND owner, std::size_t row) override {
    const std::string& name = names_[row].name;
    if (uikit::AlertAskId(owner, text::kEmailNamesTitle, core::FormatRes(text::kAskRemoveEntry, name)) == IDYES &&
        Admin().DeleteEmailName(name))
      RefreshSeatTables();
  }
  // The answer is the same for each row, as the right covers the email names as a whole.
  bool MayAlter(std::size_t) const override { return MayAlterNames(); }

 private:
  std::vector<AdminEntry> names_;
};

}  // namespace

void ConfigureEmailNames(HWND owner) {
  EmailNames names;
  ButtonListDialog(kNamesDialog, owner, kNames, names).DoModal();
}

}  // namespace mailapp
