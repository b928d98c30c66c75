// The list of the address book with its find field and its letter bar, as the window and the picker show them. The
// list follows what is typed in the field.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mailapp/admin/addresses/address_list_model.h"
#include "platform/dialogs/dialog_table.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/lists/letter_bar.h"

namespace mailapp {

class AddressListBox : public uikit::ModelListBox {
 public:
  enum : unsigned { kFind = 1541, kLetters = 1542, kList = 1543 };
  static layout::Part Controls(int lines);  // for the owner's dialog table

  explicit AddressListBox(uikit::FieldOwner& owner, std::vector<std::string> mailing_lists = {});

  void Start(HWND dialog);  // once the controls are there
  void Fit();               // after the list's size has changed
  void FollowTyping();      // For the find field's EN_CHANGE. Only an entry that begins so is selected.
  void FocusFindField();    // What is typed next replaces its text, unless the user comes back from another window.
  void ReloadIfChanged();
  void ShowEntry(std::uint32_t number);
  // The up and down keys move through the list while the focus is in the find field. Returns whether it took the key.
  bool TakeKey(const MSG& message);

  std::vector<std::uint32_t> SelectedEntries();  // without mailing lists
  bool IsPersonWithAddressSelected();  // Whether only such a person is selected. The file isn't read for this.
  // Returns the selection's addresses for a message header. If there are none, it tells the user why and returns
  // nothing.
  std::optional<std::vector<std::string>> SelectedAddresses();

  const MessageMap& Messages() override;

 protected:
  // In single-click mode, resting the mouse selects and one click opens.
  LRESULT AnswerHover(uikit::KitQuery& query) override;
  LRESULT AnswerClick(uikit::KitQuery& query) override;
  bool IsSameRow(const RowMark& a, const RowMark& b) const override;

 private:
  void PreferKnownEntry(std::string_view typed);
  void OnLButtonUp(UINT keys, POINT point);
  void OnLButtonDblClk(UINT keys, POINT point);

  AddressListModel rows_;
  uikit::XEdit find_;
  uikit::LetterBar letters_{*this};
  std::uint32_t stamp_ = 0;  // of the book, when the rows were read
  std::optional<POINT> resting_point_;
  bool click_opens_ = false;
};

}  // namespace mailapp
