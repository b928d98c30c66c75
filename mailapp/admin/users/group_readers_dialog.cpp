// "Access..." of the newsgroup subscriptions: who may read a group.
#include "core/base/format.h"
#include "mailapp/admin/admin_commands.h"
#include "mailapp/admin/controls/tick_list.h"
#include "mailapp/admin/users/strings.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {
namespace {

using namespace layout;

enum : unsigned { kReadersDialog = 2930, kGroup, kReaders };

const DialogTable kReadersTable{
    kReadersDialog,
    "Newsgroup users",
    Label{kGroup, ""}.Plain().Lines(2).Width(52),
    TickListField(kReaders).Lines(8),
    Label{"When nobody is ticked, everybody may read it."},
    Buttons{IDOK, IDCANCEL, ID_HELP},
};

// The caller reads the ticks from `readers` after DoModal has returned, so the dialog object must
// outlive its window.
struct GroupReadersDialog : uikit::XModalDialog {
  GroupReadersDialog(HWND owner, const std::string& name, const store::Seats& seats)
      : XModalDialog(kReadersDialog, owner),
        group(name),
        readers(*this, kReaders, SeatList::Shows::kUsersAndWorkgroups, seats) {}

  bool OnInitDialog() override {
    SetDlgItemText(m_hWnd, kGroup, core::FormatRes(text::kReadersOfGroup, group));
    return XModalDialog::OnInitDialog();
  }

  const std::string group;
  SeatList readers;
};

}  // namespace

// On Cancel `readers` is left as it was. On OK it is replaced as a whole, and an empty result is
// valid: it opens the group to everybody rather than to nobody.
bool ChooseNewsgroupReaders(HWND owner, const std::string& group, std::vector<std::uint16_t>& readers) {
  // The list works on its own copy of the seats, handed over here and fetched back below.
  GroupReadersDialog dialog(owner, group, readers);
  if (dialog.DoModal() != IDOK) return false;
  readers = dialog.readers.GetSeats();
  return true;
}

}  // namespace mailapp
