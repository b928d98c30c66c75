// The dialog "Message Details".
#include "items/message_item.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/readers/message_details.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {
namespace {

using namespace layout;

constexpr unsigned kDetailsDialog = 1590;
// OnInitDialog counts upward from kSubject, so these numbers must stay consecutive and in the
// order in which it lists the values.
enum Field : unsigned { kSubject = 1591, kFrom, kTo, kAccess, kOwner, kLocation, kTags };
constexpr int kValueWidth = 64;

Row Detail(std::string_view label, Field field) {
  return Row{Label{label}, Label{field, ""}.Plain().Width(kValueWidth).Lines(1)};
}

const DialogTable kDetails{kDetailsDialog,
                           "Message Details",
                           Detail("Subject:", kSubject),
                           Detail("From:", kFrom),
                           Detail("To:", kTo),
                           Detail("Access:", kAccess),
                           Detail("Owner:", kOwner),
                           Detail("Location:", kLocation),
                           Detail("File tags:", kTags),
                           Buttons{IDOK}};

class MessageDetailsDialog : public uikit::XModalDialog {
 public:
  MessageDetailsDialog(HWND owner, MessageDetails details, const RECT& row)
      : XModalDialog(kDetailsDialog, owner), details_(std::move(details)), row_(row) {}

 private:
  bool OnInitDialog() override {
    const bool takes_focus = XModalDialog::OnInitDialog();
    unsigned field = kSubject;
    // The order must match both Field and the members of MessageDetails; a value out of place
    // would appear beside the wrong label.
    for (const std::string& value : {details_.subject, details_.from, details_.to, details_.access, details_.owner,
                                     details_.location, details_.tags})
      SetDlgItemText(m_hWnd, field++, value);
    // The desktop draws the title bar above the window.
    const int title_bar = GetSystemMetrics(SM_CYCAPTION);
    const RECT window = GetWindowRect();
    // The height asked for includes the title bar, so the place found is the top of the bar and
    // the window itself goes one bar lower. With a bar of 20 and a row ending at 120, the bar
    // fills 120 to 140 and the window starts at 140.
    const POINT place = PlaceBelowRow({Width(window), title_bar + Height(window)}, row_, MonitorFromRect(row_).work);
    SetWindowPos(0, place.x, place.y + title_bar, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOREDRAW);
    return takes_focus;
  }

  const MessageDetails details_;
  // In screen coordinates, like the work area that it is compared with.
  const RECT row_;
};

}  // namespace

void ShowMessageDetails(HWND owner, const items::MessageItem& item, const RECT& row, ListedIn listed_in) {
  // Without a document for the box, the title handed on is empty.
  const DocMailBox* box = FindBoxDoc(item.box);
  MessageDetailsDialog(owner, DescribeMessage(item, listed_in, box ? box->name() : ""), row).DoModal();
}

}  // namespace mailapp
