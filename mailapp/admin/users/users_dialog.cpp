// File, Configure, Users.
#include "core/app/user_rights.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/button_list.h"
#include "mailapp/admin/users/accounts.h"
#include "mailapp/admin/users/seat_fields.h"
#include "mailapp/admin/users/strings.h"
#include "mailapp/admin/users/user_dialog.h"
#include "mailapp/shell/app/app_off.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace layout;
using store::AdminEntry;

enum : unsigned { kUsersDialog = 2780, kUsers };

const DialogTable kUsersTable{
    kUsersDialog,
    "Configure user sign on names",
    ButtonListFields(kUsers, {{"Number", 8}, {"Sign on name", 18}, {"Full name", 28}}, ListButtons::kEntries, 10),
    Buttons{Button{IDOK, "&Close"}, ID_HELP},
};

class Users : public ListContents {
 public:
  // The other methods get row numbers that index users_, so the rows must keep its order.
  std::vector<std::string> ReadRows() override {
    users_ = ReadAdminEntries(AdminEntry::kUser);
    std::vector<std::string> rows;
    for (const AdminEntry& user : users_)
      rows.push_back(std::to_string(user.number) + "\t" + user.name + "\t" + user.full_name);
    return rows;
  }

  void Add(HWND owner) override {
    const std::optional<std::uint16_t> number = FindNewUserNumber();
    // No value is a failed search and passes without a message here; 0 means that the numbers have
    // run out.
    if (number == 0) uikit::AlertWarnId(owner, text::kUsersTitle, uikit::AlertRequest(text::kNoUserNumberLeft));
    if (!number || *number == 0) return;
    AdminEntry user;
    // This number is for display and for the default rights. UserDialog looks for a free one again
    // on OK, since another station may take it meanwhile.
    user.number = *number;
    user.is_email_name = true;
    user.rights = core::DefaultRights(*number);
    UserDialog(owner, UserDialog::Form::kNewUser, user).DoModal();
  }

  void Alter(HWND owner, std::size_t row) override {
    UserDialog(owner, UserDialog::Form::kAnyUser, users_[row]).DoModal();
  }

  void Remove(HWND owner, std::size_t row) override { AskAndRemoveSeat(owner, text::kUsersTitle, users_[row]); }
  // Keeps those who aren't administrators from editing one. UserDialog asks again on OK, as the
  // rows may be out of date by then.
  bool MayAlter(std::size_t row) const override { return MayAlterUser(users_[row]); }
  // Further obstacles to a removal, such as mail, come up in AskAndRemoveSeat.
  bool MayRemove(std::size_t row) const override { return MayAlter(row); }

 private:
  std::vector<AdminEntry> users_;
};

}  // namespace

void ConfigureUsers(HWND owner) {
  // Without the right to alter users there is no list: the user's own entry is looked up by number
  // and opened in the short form.
  if (!core::GetUserRights().Has(core::kAlterUsers)) {
    for (const AdminEntry& user : ReadAdminEntries(AdminEntry::kUser))
      if (user.number == GetApp().seat()) UserDialog(owner, UserDialog::Form::kOwnDetails, user).DoModal();
    return;
  }
  Users users;
  ButtonListDialog(kUsersDialog, owner, kUsers, users).DoModal();
}

}  // namespace mailapp
