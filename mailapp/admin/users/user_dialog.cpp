/*
 * Edits one user in a full form, or in a short one with the full name and password alone. user_ is
 * the working copy: it starts as the given entry, takes over the fields during validation, and is
 * then merged with what the admin file holds at that moment. OnOK keeps to the order validate,
 * merge, store, and closes the dialog when all three succeed. The password travels apart from
 * user_ in new_password_, where no value means that the stored one stays and an empty text means
 * none.
 */
#include "mailapp/admin/users/user_dialog.h"

#include "core/app/user_rights.h"
#include "core/base/format.h"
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
using enum UserDialog::Control;

constexpr unsigned kUserDialog = 2800, kOwnDialog = 2801;
constexpr int kLongestFullName = 200, kLongestNotes = 1000;
constexpr char kPasswordPlaceholder[] = "\n*******";  // Nobody can type the line feed.

Part PasswordFields() {
  return Group{"Signing on",
               Row{Radio{kWithPassword, "&Password:"}, Edit{kPassword}.Password().Width(18).Grow(), Label{"A&gain:"},
                   Edit{kPasswordAgain}.Password().Width(18).Grow()},
               Radio{kWithoutDialog, "&Disable the sign on dialog"}};
}

const DialogTable kUserTable{
    kUserDialog,
    "Edit sign on details",
    Row{Label{"&Sign on name:"}, Edit{kName}, Check{kIsEmailName, "Also an &email name"}},
    Row{Label{"&Full name:"}, Edit{kFullName}},
    Row{Label{"&Notes:"}, Edit{kNotes}},
    Row{Label{"User number:"}, Label{kNumber, ""}.Width(8), Label{"Last used:"}, Label{kLastUse, ""}.Width(30)},
    PasswordFields(),
    RightsFields(core::kUserRights),
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kOwnTable{
    kOwnDialog,       "Edit sign on details",           Row{Label{"&Full name:"}, Edit{kFullName}},
    PasswordFields(), Buttons{IDOK, IDCANCEL, ID_HELP},
};

}  // namespace

UserDialog::UserDialog(HWND owner, Form form, const store::AdminEntry& user)
    : XModalDialog(form == Form::kOwnDetails ? kOwnDialog : kUserDialog, owner),
      form_(form),
      user_(user),
      full_name_(*this, kFullName, {.limit = kLongestFullName}),
      password_(*this, kPassword),
      password_again_(*this, kPasswordAgain) {
  full_name_.SetText(user.full_name);
  // A new user, or one who signs on without the dialog, starts with empty fields. Left empty, they
  // are a real answer: no password.
  if (form != Form::kNewUser && !user.signs_on_alone) placeholder_ = kPasswordPlaceholder;
  password_.SetText(placeholder_);
  password_again_.SetText(placeholder_);
  // The short form has no controls for name and notes, so both optionals stay empty there and may
  // be used in the other forms only.
  if (form == Form::kOwnDetails) return;
  name_.emplace(*this, kName, uikit::EditOptions{.limit = kLongestSeatName}).SetText(user.name);
  notes_.emplace(*this, kNotes, uikit::EditOptions{.limit = kLongestNotes}).SetText(user.notes);
}

const MessageMap& UserDialog::Messages() {
  static const MessageMap map{XModalDialog::Messages(),
                              {OnCommandRange(kWithPassword, kWithoutDialog, &UserDialog::OnChoice)}};
  return map;
}

bool UserDialog::OnInitDialog() {
  XModalDialog::OnInitDialog();
  ShowChoice(user_.signs_on_alone ? kWithoutDialog : kWithPassword);
  if (form_ == Form::kOwnDetails) return true;
  CheckDlgButton(m_hWnd, kIsEmailName, user_.is_email_name);
  SetDlgItemText(m_hWnd, kNumber, std::to_string(user_.number));
  SetDlgItemText(m_hWnd, kLastUse, user_.last_use.IsSet() ? user_.last_use.FormatLong() : LoadString(text::kNeverUsed));
  ShowRights(m_hWnd, user_.rights);
  ::EnableWindow(GetDlgItem(kFirstRight), MayChangeAdministrator(user_));
  return true;
}

// On the button, the letters of a password would act as mnemonics and end up readable in another field.
void UserDialog::OnChoice(UINT button) {
  ShowChoice(button);
  // ShowChoice must have enabled the field by now, as a disabled one can't take the focus. The
  // message, unlike SetFocus, also keeps the dialog's default button right.
  if (button == kWithPassword) SendMessage(WM_NEXTDLGCTL, WPARAM(GetDlgItem(kPassword)), true);
}

// With the password between them, the radio buttons are no group that unchecks the other by itself.
void UserDialog::ShowChoice(UINT button) {
  CheckRadioButton(m_hWnd, kWithPassword, kWithoutDialog, button);
  password_.EnableWindow(button == kWithPassword);
  password_again_.EnableWindow(button == kWithPassword);
}

// The fields overwrite user_ even when they turn out to be invalid. That does no harm to a later
// attempt, which reads them all anew.
void UserDialog::GetInvalidControl(uikit::InvalidField& invalid) {
  user_.full_name = full_name_.GetCollapsedText();
  if (form_ != Form::kOwnDetails) {
    user_.name = name_->GetCollapsedText();
    user_.notes = notes_->GetText();
    user_.is_email_name = IsDlgButtonChecked(m_hWnd, kIsEmailName);
    user_.rights = ReadRights(m_hWnd);
    // Passing the user's own number lets an unchanged name through.
    CheckEntryName(invalid, *name_, text::kUsersTitle, user_, user_.number);
  }
  ReadPassword(invalid);
}

void UserDialog::ReadPassword(uikit::InvalidField& invalid) {
  // Works in both forms. The password is taken as typed, without the collapsing of spaces that
  // names get.
  user_.signs_on_alone = IsDlgButtonChecked(m_hWnd, kWithoutDialog);
  new_password_ = user_.signs_on_alone ? "" : password_.GetText();
  if (user_.signs_on_alone) return;
  if (password_.GetText() != password_again_.GetText()) {
    // An earlier error, such as a blank name, may already hold `invalid`; then the password fields
    // keep their text.
    password_.SetError(invalid, text::kUsersTitle, text::kPasswordsDiffer);
    // Nobody could see which of them is wrong. Empty fields would be stored as no password by a second Enter.
    if (invalid.id == kPassword)
      for (uikit::XEdit* field : {&password_, &password_again_}) field->SetText(kPasswordPlaceholder);
    return;
  }
  // After differing passwords both fields hold the placeholder. For a user with a stored password
  // a second Enter then keeps that one; for a new user placeholder_ is empty, so the line feed is
  // found below and refused. The same goes for "\n*******x", typed behind the placeholder.
  if (!placeholder_.empty() && new_password_ == placeholder_)
    new_password_.reset();
  else if (new_password_->find('\n') != std::string::npos)
    password_.SetError(invalid, text::kUsersTitle, text::kPasswordPartlyTyped);
}

void UserDialog::OnOK() {
  if (Validate() && TakeStoredDetails() && StoreUser(user_, new_password_)) EndDialog(IDOK);
}

// Another user may have changed the entries while the dialog was open. What it doesn't edit stays as it is stored now.
bool UserDialog::TakeStoredDetails() {
  if (form_ == Form::kNewUser) {
    // The number shown since the dialog opened may be taken by now, so it is sought again. No
    // value means a failure, 0 that none is left; only the latter is announced here, and both keep
    // the dialog open.
    const std::optional<std::uint16_t> number = FindNewUserNumber();
    if (number == 0) uikit::AlertWarnId(m_hWnd, text::kUsersTitle, uikit::AlertRequest(text::kNoUserNumberLeft));
    user_.number = number.value_or(0);
    return user_.number != 0;
  }
  store::AdminEntry stored;
  const store::Found found = GetApp().installation().admin->ReadEntry(user_.number, stored);
  if (found == store::Found::kNone)
    uikit::AlertWarnId(m_hWnd, text::kUsersTitle, uikit::AlertRequest(text::kEntryIsGone));
  if (found != store::Found::kFound) return false;
  // Judged by the stored entry, because the user may have become an administrator since the dialog
  // opened.
  if (!MayAlterUser(stored)) {
    uikit::AlertWarnId(m_hWnd, text::kUsersTitle, core::FormatRes(text::kCannotAlterAdministrator, stored.name));
    return false;
  }
  if (form_ != Form::kOwnDetails) {
    // The program's tables and rights are renewed before the administrator's right is decided on.
    RefreshSeatTables();
    const std::uint32_t kept = MayChangeAdministrator(stored) ? 0u : core::kAdministrator;
    // If the signed-on user may not change that right, its bit comes from the stored entry and the
    // others from the form; an administrator whose box reads unticked stays one. Otherwise `kept`
    // is 0 and the form decides them all.
    stored.rights = (user_.rights & ~kept) | (stored.rights & kept);
    stored.name = user_.name;
    stored.notes = user_.notes;
    stored.is_email_name = user_.is_email_name;
  }
  stored.full_name = user_.full_name;
  stored.signs_on_alone = user_.signs_on_alone;
  // Starting from the stored entry keeps what the form doesn't edit, such as the time of last use.
  user_ = std::move(stored);
  return true;
}

}  // namespace mailapp
