// What the user is shown and asked while the sign-up server is on the line. The dialogs end with a SignUpOutcome.
#pragma once

#include "duvariv/signup/sign_up_dialogue.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/xlist_box.h"

namespace duvariv {

bool ConfirmAbandon(HWND owner);

class RegMessageDialog : public XModalDialog {
 public:
  enum : unsigned { kNumber = 2700, kText, kAbandonButton = static_cast<unsigned>(SignUpOutcome::kAbandon) };

  RegMessageDialog(HWND owner, const std::string& text, const MessageChoices& choices);
  const MessageMap& Messages() override;

 private:
  bool OnInitDialog() override;
  void OnCancel() override;
  void OnAbandon() { EndDialog(kAbandonButton); }

  const MessageChoices choices_;
  const DialogTable table_;  // it has only the buttons that are allowed
  XEdit text_{*this, kText, {.select_on_tab = false}};
};

class HostnameChoiceDialog : public XModalDialog {
 public:
  enum : unsigned { kNumber = 2710, kList = 2722, kRedoButton = static_cast<unsigned>(SignUpOutcome::kRedo) };

  HostnameChoiceDialog(HWND owner, const std::vector<HostnameEntry>& entries, std::string& chosen)
      : XModalDialog(kNumber, owner), list_(*this, entries), chosen_(chosen) {}
  const MessageMap& Messages() override;

 private:
  struct NameList : XListBox {
    NameList(FieldOwner& owner, const std::vector<HostnameEntry>& shown) : XListBox(owner, kList), entries(shown) {}
    void Attach() override;
    void DrawItem(const DRAWITEMSTRUCT& item) override;
    const HostnameEntry* Choice() const;  // null unless an available name is selected

    const std::vector<HostnameEntry>& entries;
  };

  bool OnInitDialog() override;
  void OnOK() override;
  void OnSelection() { ::EnableWindow(GetDlgItem(IDOK), list_.Choice()); }
  void OnRedo() { EndDialog(kRedoButton); }

  NameList list_;
  std::string& chosen_;
};

}  // namespace duvariv
