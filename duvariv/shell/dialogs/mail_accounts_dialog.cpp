// The list of mail accounts, and the dialog for one of them.
#include "core/text/address.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/dialogs/settings_dialog.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "platform/dialogs/dialog_table.h"
#include "store/delivery/collected_letter.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {
namespace {

using namespace layout;
using LeaveMode = MailboxAccount::LeaveMode;

enum : unsigned {
  kAccountsDialog = 2830,
  kAccountDialog,
  kList = 101,
  kAdd,
  kEdit,
  kRemove,
  kServer,
  kUser,
  kPassword,
  kApop,
  kScheduled,
  kInterval,
  kDelete,
  kKeep,
};

const DialogTable kAccounts{
    kAccountsDialog,
    "Mail accounts",
    Label{"Mail is collected from these &mailboxes:"},
    Row{List{kList}.Lines(8).Width(52),
        Buttons{Button{kAdd, "&Add..."}, Button{kEdit, "&Edit..."}, Button{kRemove, "&Remove"}}.Stacked()},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

const DialogTable kAccount{
    kAccountDialog,
    "Mail account",
    Row{Label{"POP3 &server:"}, Edit{kServer}.Width(34), Label{"host or host:port"}},
    Row{Label{"&User:"}, Edit{kUser}.Width(34)},
    Row{Label{"&Password:"}, Edit{kPassword}.Width(34).Password()},
    Row{Label{""}, Check{kApop, "Send the password scrambled (APOP) &if possible"}},
    Group{"While online", Row{Check{kScheduled, "&Collect at once, and then every"}, Edit{kInterval}.Width(6),
                              Label{"minutes (0: only once)"}}},
    Group{"Fetched mail", Radio{kDelete, "&Delete after fetching"},
          Radio{kKeep, "&Keep on the server until deleted here"}},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Edits the caller's account in place. The account changes only after all fields have passed, and
// Save then returns true in every case, so when Run returns false the account is as it was. A Save
// that could refuse here would let a later Cancel leave changes behind.
class AccountDialog : public SettingsDialog {
 public:
  AccountDialog(HWND owner, MailboxAccount& account)
      : SettingsDialog(kAccountDialog, owner), account_(account), keeps_(account.leave_mode != LeaveMode::kDelete) {
    Bind(kServer, account.host, IsServerName, text::kBadServerName);
    Bind(
        kUser, account.user, [](const std::string& user) { return !user.empty(); }, text::kUserNameMissing);
    BindPassword(kPassword, account.password, kServer, account.host);
    Bind(kApop, account.use_apop);
    Bind(kScheduled, account.is_scheduled);
    BindMinutes(kInterval, account.interval);
    Bind(kDelete, deletes_);
    Bind(kKeep, keeps_);
  }

 private:
  // A way of keeping that only the settings file can choose stays as it is.
  bool Save() override {
    // The two radio buttons are bound to opposite flags, and keeps_ alone decides. Only a switch
    // from deleting to keeping stores kKeep.
    if (!keeps_)
      account_.leave_mode = LeaveMode::kDelete;
    else if (account_.leave_mode == LeaveMode::kDelete)
      account_.leave_mode = LeaveMode::kKeep;
    // A new account starts with an empty user, which the check refuses, so its user always counts
    // as changed here.
    if (account_.user != user_before_) TellWhoGetsMail();
    return true;
  }

  // The mailbox may hold somebody's private mail, and delivery goes by the login.
  void TellWhoGetsMail() {
    const store::SeatTables& seats = *GetConfiguration().files().installation().seats;
    const auto lists = seats.lists();
    // With a single user, or when the mailbox has an owner, there is nothing to tell.
    if (lists->users.size() < 2 || !store::OwnerOfMailbox(seats, account_.user).empty()) return;
    const std::string_view local_part = SplitAddress(account_.user).local_part;
    // If the login yields no local part, the whole login stands for the mailbox in the message.
    const std::string name(local_part.empty() ? account_.user : local_part);
    std::vector<std::string> readers;
    for (const std::uint16_t seat : seats.Expand(lists->dead_letter_recipients))
      readers.push_back(seats.DescribeSeat(seat));
    AlertRequest request(FormatRes(text::kNobodysMailbox, name));
    request.AppendLines(readers, kAlertBlock);
    request.AppendBlankLine();
    request.Append(FormatRes(text::kGiveMailbox, name));
    AlertInfo(m_hWnd, GetWindowText(), request);
  }

  MailboxAccount& account_;
  const std::string user_before_ = account_.user;
  bool keeps_, deletes_ = !keeps_;
};

std::string Describe(const MailboxAccount& account) {
  return FormatRes(text::kAccountLine, account.user, account.host);
}

// Works on accounts_, a copy of what was read. Add, edit and remove change just the copy, and Save
// hands it over together with before_, so Cancel drops everything, including what was confirmed in
// the inner dialog.
class AccountsDialog : public SettingsDialog {
 public:
  explicit AccountsDialog(HWND owner) : SettingsDialog(kAccountsDialog, owner) {}

  const MessageMap& Messages() override {
    static const MessageMap map{SettingsDialog::Messages(),
                                {
                                    OnCommand(kAdd, &AccountsDialog::OnAdd),
                                    OnCommand(kEdit, &AccountsDialog::OnEdit),
                                    OnControl(kList, LBN_DBLCLK, &AccountsDialog::OnEdit),
                                    OnCommand(kRemove, &AccountsDialog::OnRemove),
                                }};
    return map;
  }

 private:
  bool OnInitDialog() override {
    const bool result = SettingsDialog::OnInitDialog();
    Fill(0);
    return result;
  }

  // Row n shows the nth entry of accounts_, and Selected counts on that, so this must follow each
  // change to the list. After the last of three rows is removed, 2 is asked for and row 1 gets the
  // selection. With an empty list the index is -1, which selects nothing.
  void Fill(int selected) {
    list_.ResetContent();
    for (const auto& [number, account] : accounts_)
      list_.AddString(Describe(account) + (account.is_scheduled ? "" : LoadString(text::kAccountNotScheduled)));
    list_.SetCurSel(std::min(selected, list_.GetCount() - 1));
    for (const unsigned button : {kEdit, kRemove}) ::EnableWindow(GetDlgItem(button), !accounts_.empty());
  }

  MailboxAccountList::iterator Selected() {
    return list_.GetCurSel() < 0 ? accounts_.end() : std::next(accounts_.begin(), list_.GetCurSel());
  }

  // A first try never empties a mailbox unasked.
  void OnAdd() {
    MailboxAccount account{.leave_mode = LeaveMode::kKeep};
    if (!AccountDialog(m_hWnd, account).Run()) return;
    // Stored only after OK, under a number above the highest, so that it becomes the last row.
    // Fill is given the count from before, which is the index of that row.
    accounts_[++last_number_] = account;
    Fill(list_.GetCount());
  }

  void OnEdit() {
    if (Selected() != accounts_.end() && AccountDialog(m_hWnd, Selected()->second).Run()) Fill(list_.GetCurSel());
  }

  void OnRemove() {
    if (Selected() == accounts_.end() ||
        AlertAsk(m_hWnd, GetWindowText(), FormatRes(text::kRemoveAccountQuestion, Describe(Selected()->second))) !=
            IDYES)
      return;
    accounts_.erase(Selected());
    // The list box hasn't been refilled yet, so GetCurSel still gives the removed row, and the
    // selection lands on the account that moved up.
    Fill(list_.GetCurSel());
    // Fill disables the Remove button when the list is empty, and a disabled button is no place
    // for the keyboard focus.
    list_.SetFocus();
  }

  bool Save() override { return WriteAccountChanges(GetConfiguration(), before_, accounts_); }

  const MailboxAccountList before_ = ReadMailboxAccounts(GetConfiguration());
  MailboxAccountList accounts_ = before_;
  // Starts at the highest number read and never goes down: if account 3 is the last and is
  // removed, the next one added gets 4. So no new account takes the number of one in before_.
  std::uint32_t last_number_ = accounts_.empty() ? 0 : accounts_.rbegin()->first;
  XListBox list_{*this, kList};
};

}  // namespace

bool RunMailAccountsDialog(HWND owner) { return AccountsDialog(owner).Run(); }

}  // namespace duvariv
