/*
 * Shows the names in a modal list box and returns the index of the chosen one. The dialog starts
 * from the current index and replaces it only on OK.
 */
#include "mailapp/display/parts/alternatives_dialog.h"

#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {
namespace {

enum : unsigned { kDialog = 2150, kList };

using namespace layout;
const DialogTable kTable{
    kDialog, "Alternatives", Label{"&Alternatives"}, List{kList}.Width(48).Lines(8), Buttons{IDOK, IDCANCEL, ID_HELP},
};

class AlternativesDialog : public uikit::XModalDialog {
 public:
  AlternativesDialog(HWND owner, const std::vector<std::string>& names, std::size_t current)
      : XModalDialog(kDialog, owner), names_(names), chosen_(current) {}

  std::size_t chosen() const { return chosen_; }
  const MessageMap& Messages() override {
    // A double click on an entry runs OnOK, just like the button.
    static const MessageMap map{XModalDialog::Messages(), {OnControl(kList, LBN_DBLCLK, &AlternativesDialog::OnOK)}};
    return map;
  }

 private:
  bool OnInitDialog() override {
    XModalDialog::OnInitDialog();
    // The entry's index in the list is used as the index into the names, so the entries must keep
    // the order in which they are added.
    for (const std::string& name : names_) ::SendMessage(GetDlgItem(kList), LB_ADDSTRING, 0, LPARAM(name.c_str()));
    ::SendMessage(GetDlgItem(kList), LB_SETCURSEL, chosen_);
    return true;
  }

  void OnOK() override {
    // LB_GETCURSEL gives a negative value when nothing is selected; the index passed in then
    // stays.
    if (const LRESULT entry = ::SendMessage(GetDlgItem(kList), LB_GETCURSEL); entry >= 0) chosen_ = std::size_t(entry);
    EndDialog(IDOK);
  }

  // Only a reference: the caller's vector must live until DoModal returns.
  const std::vector<std::string>& names_;
  std::size_t chosen_;
};

}  // namespace

std::optional<std::size_t> ChooseAlternative(HWND owner, const std::vector<std::string>& names, std::size_t current) {
  AlternativesDialog dialog(owner, names, current);
  if (dialog.DoModal() != IDOK) return std::nullopt;
  return dialog.chosen();
}

}  // namespace mailapp
