// A list of the address book, new or to be altered: its name, and all persons with its members ticked. OK writes it to
// the book.
#pragma once

#include "store/addresses/address_book_file.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/track_list_box.h"

namespace mailapp {

class PersonListDialog : public uikit::XModalDialog {
 public:
  enum : unsigned { kDialog = 1580, kName, kPersons };

  PersonListDialog(HWND owner, store::PersonList list);
  std::uint32_t number() const { return list_.number; }

 protected:
  bool OnInitDialog() override;
  void GetInvalidControl(uikit::InvalidField& invalid) override;
  void OnOK() override;

 private:
  std::vector<std::uint32_t> TickedPersons() const;

  store::PersonList list_;
  std::vector<std::uint32_t> row_numbers_;  // of the person in each row
  uikit::XEdit name_{*this, kName, {.limit = int{store::kLongestText}}};
  uikit::TrackListBox persons_{*this, kPersons};
};

}  // namespace mailapp
