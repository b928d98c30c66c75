// "Select an address": OK takes the selected entries, or the three lists once To, Cc or Bcc has put something in them.
#pragma once

#include "mailapp/admin/addresses/address_list_box.h"
#include "mailapp/admin/admin_commands.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {

class AddressPicker : public uikit::XModalDialog {
 public:
  enum : unsigned { kDialog = 1560, kAddTo, kAddCc, kAddBcc, kTo, kCc, kBcc, kRemove };

  explicit AddressPicker(HWND owner);
  const PickedAddresses& picked() const { return picked_; }

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  static constexpr unsigned kFields = 3;

  void OnFind() { book_.FollowTyping(); }
  void OnChoose();
  template <unsigned field>
  void OnAdd() {
    AddSelection(field);
  }
  template <unsigned field>
  void OnSelect() {
    SelectOnlyIn(field);
  }
  void OnRemove();
  void AddSelection(unsigned field);
  void SelectOnlyIn(unsigned field);
  bool HasRecipients() const;

  AddressListBox book_;
  uikit::XListBox fields_[kFields] = {{*this, kTo}, {*this, kCc}, {*this, kBcc}};
  PickedAddresses picked_;
};

}  // namespace mailapp
