// A person of the address book, new or to be altered. OK writes it to the book.
#pragma once

#include "store/addresses/address_book_file.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"

namespace mailapp {

class PersonDialog : public uikit::XModalDialog {
 public:
  enum : unsigned { kDialog = 1570, kName, kAddresses, kMimeYes, kMimeNo, kMimeUnknown, kNotes };

  PersonDialog(HWND owner, store::Person person);
  std::uint32_t number() const { return person_.number; }

 protected:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  void OnOK() override;

 private:
  store::ReadsMime ShownMime() const;
  store::ReadsMime MimeOf(const std::string& address);
  bool TakeStoredChanges(store::Person& person);

  store::Person person_;
  std::vector<store::Person::Address> typed_addresses_;
  uikit::XEdit name_{*this, kName, {.limit = int{store::kLongestText}}};
  uikit::XEdit addresses_{*this, kAddresses};
  uikit::XRadioButton mime_{*this, kMimeYes};  // Its buttons are in the order of ReadsMime.
  uikit::XEdit notes_{*this, kNotes, {.limit = int{store::Person::kLongestNotes}, .select_on_tab = false}};
};

}  // namespace mailapp
