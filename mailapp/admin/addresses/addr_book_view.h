// The form in the address book's window: the find field, the letter bar and the list, with the commands on entries.
#pragma once

#include "mailapp/admin/addresses/address_list_box.h"
#include "uikit/views/xform_view.h"

namespace mailapp {

// Most of the work is done by list_; the view adds the commands, the dialogs and the conditions
// under which commands are enabled.
class AddrBookView : public uikit::XMDIFormView {
 public:
  static constexpr unsigned kForm = 1540;

  AddrBookView() : XMDIFormView(kForm) {}
  AddressListBox& list() { return list_; }

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  void OnInitialUpdate() override;
  LRESULT DoContextMenu(HWND window, POINT screen) override;

 private:
  void OnSize(UINT kind, int cx, int cy);
  void OnSetFocus(HWND from);
  // Needs no question to the user, since entries are edited in modal dialogs and the form itself
  // holds nothing unsaved.
  LRESULT OnQueryClose(WPARAM, LPARAM) { return 1; }
  LRESULT OnBookMayHaveChanged(WPARAM, LPARAM);
  void OnFind() { list_.FollowTyping(); }

  void OnNewPerson();
  void OnNewList();
  void OnAlter();
  void OnRemove();
  void OnStartNewEmail();
  void OnMessages();
  void OnUpdateShown(CCmdUI& ui) { ui.Enable(IsShown()); }
  // Removing and writing work on several entries at once, altering on exactly one.
  void OnUpdateSelection(CCmdUI& ui) { ui.Enable(IsShown() && list_.CountSelected() > 0); }
  void OnUpdateAlter(CCmdUI& ui) { ui.Enable(IsShown() && list_.CountSelected() == 1); }
  void OnUpdateMessages(CCmdUI& ui);

  bool IsShown() const;
  // Defined in the .cpp file, so it can be used only there.
  template <class Dialog, class Entry>
  void Edit(const Entry& entry);

  AddressListBox list_{*this};
};

}  // namespace mailapp
