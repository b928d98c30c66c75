/*
 * Runs the form in the address book's window: it passes sizes, focus, keys and typing on to the
 * list, and carries out the commands on the selected entries. The view keeps no entries itself, so
 * a command asks list_ for the selection and then reads or changes the book. A change made here is
 * announced with NotifyEntriesChanged. Messages about changed entries or items, a restored frame
 * or regained focus end in OnBookMayHaveChanged, which reloads the list only if the book's stamp
 * has moved.
 */
#include "mailapp/admin/addresses/addr_book_view.h"

#include "core/app/window_messages.h"
#include "core/base/format.h"
#include "core/records/file_transaction.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/person_dialog.h"
#include "mailapp/admin/addresses/person_list_dialog.h"
#include "mailapp/admin/addresses/strings.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/writers/open_writer.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

const DialogTable kTable{AddrBookView::kForm, "", DialogOptions{.page = true}, AddressListBox::Controls(3)};

// Commits only when each entry could be removed. If the second of three fails, the third isn't
// tried, Commit is skipped and the result is false.
bool RemoveEntries(const std::vector<std::uint32_t>& entries) {
  store::AddressBookFile& book = GetAddressBook();
  core::FileTransaction change({&book});
  return change && std::ranges::all_of(entries, [&](std::uint32_t entry) { return book.RemoveEntry(entry); }) &&
         change.Commit();
}

}  // namespace

// A double-click in the list, IDOK and kAlterEntry all lead to OnAlter. Only kAlterEntry has an
// update handler, so OnAlter has to check the selection again.
const MessageMap& AddrBookView::Messages() {
  static const MessageMap map{XMDIFormView::Messages(),
                              {
                                  On(WM_SIZE, &AddrBookView::OnSize),
                                  On(WM_SETFOCUS, &AddrBookView::OnSetFocus),
                                  On(wm::kQueryClose, &AddrBookView::OnQueryClose),
                                  On(wm::kEntriesChanged, &AddrBookView::OnBookMayHaveChanged),
                                  On(wm::kItemsChanged, &AddrBookView::OnBookMayHaveChanged),
                                  On(wm::kFrameRestored, &AddrBookView::OnBookMayHaveChanged),
                                  OnControl(AddressListBox::kFind, EN_CHANGE, &AddrBookView::OnFind),
                                  OnControl(AddressListBox::kList, LBN_DBLCLK, &AddrBookView::OnAlter),
                                  OnCommand(IDOK, &AddrBookView::OnAlter),
                                  OnCommand(command::kNewPerson, &AddrBookView::OnNewPerson),
                                  OnCommand(command::kNewList, &AddrBookView::OnNewList),
                                  OnCommand(command::kAlterEntry, &AddrBookView::OnAlter),
                                  OnCommand(command::kRemoveEntry, &AddrBookView::OnRemove),
                                  OnCommand(command::kStartNewEmailTo, &AddrBookView::OnStartNewEmail),
                                  OnCommand(command::kMessagesOfPerson, &AddrBookView::OnMessages),
                                  OnUpdate(command::kNewPerson, &AddrBookView::OnUpdateShown),
                                  OnUpdate(command::kNewList, &AddrBookView::OnUpdateShown),
                                  OnUpdate(command::kAlterEntry, &AddrBookView::OnUpdateAlter),
                                  OnUpdate(command::kRemoveEntry, &AddrBookView::OnUpdateSelection),
                                  OnUpdate(command::kStartNewEmailTo, &AddrBookView::OnUpdateSelection),
                                  OnUpdate(command::kMessagesOfPerson, &AddrBookView::OnUpdateMessages),
                              }};
  return map;
}

// ---- The window

void AddrBookView::OnInitialUpdate() {
  XMDIFormView::OnInitialUpdate();
  static_cast<DocOff*>(GetDocument())
      ->frame()
      ->SetPositionKey(kAddressBookSection, kStandardName, "Position", FrameKid::Keep::kDesk);
  // Must come before Start, which computes the address column from the width that the list has by
  // then.
  ArrangeDialog(m_hWnd);
  list_.Start(m_hWnd);
}

// The commands on entries are off while the frame is minimized and the user can't see what is
// selected.
bool AddrBookView::IsShown() const { return !static_cast<const DocOff*>(GetDocument())->IsFrameMinimized(); }

// The list is asked first, so that the arrow and page keys pressed in the find field move the
// selection before the form handles them.
bool AddrBookView::PreTranslateMessage(const MSG& message) {
  return list_.TakeKey(message) || XMDIFormView::PreTranslateMessage(message);
}

void AddrBookView::OnSize(UINT, int cx, int cy) {
  Default();
  // A minimized window reports a size of 0 by 0, and the column must not be computed from that.
  if (cx <= 0 || cy <= 0) return;
  ArrangeDialog(m_hWnd);
  list_.Fit();
}

// Another user's program may have changed the book meanwhile.
void AddrBookView::OnSetFocus(HWND) {
  OnBookMayHaveChanged(0, 0);
  list_.FocusFindField();
}

LRESULT AddrBookView::OnBookMayHaveChanged(WPARAM, LPARAM) {
  // These messages can also arrive while the application isn't running, and then the book is left
  // alone.
  if (GetApp().IsRunning()) list_.ReloadIfChanged();
  return 0;
}

LRESULT AddrBookView::DoContextMenu(HWND window, POINT screen) {
  ShowContextMenu(MenuContext::kAddressBook, window, screen);
  return 0;
}

// ---- Commands

template <class Dialog, class Entry>
void AddrBookView::Edit(const Entry& entry) {
  // The number is taken from the dialog after it has closed, because the entry passed in for a new
  // person or list is an empty one. The change is announced before ShowEntry, which searches the
  // rows of the list. Cancelling leaves the list as it was.
  Dialog dialog(GetApp().main_window(), entry);
  if (dialog.DoModal() != IDOK) return;
  NotifyEntriesChanged({dialog.number()});
  list_.ShowEntry(dialog.number());
}

void AddrBookView::OnNewPerson() { Edit<PersonDialog>(store::Person()); }

void AddrBookView::OnNewList() { Edit<PersonListDialog>(store::PersonList()); }

void AddrBookView::OnAlter() {
  const std::vector<std::uint32_t> entries = list_.SelectedEntries();
  // Double-clicks and IDOK arrive without an update handler, so nothing else stops them when no
  // entry or several are selected.
  if (entries.size() != 1 || !IsShown()) return;
  store::Person person;
  store::PersonList list;
  // The number alone doesn't tell a person from a list, so both are tried. If neither is found,
  // another user may have removed the entry, and the list is brought up to date.
  if (GetAddressBook().ReadPerson(entries.front(), person) == store::Found::kFound)
    Edit<PersonDialog>(person);
  else if (GetAddressBook().ReadList(entries.front(), list) == store::Found::kFound)
    Edit<PersonListDialog>(list);
  else
    list_.ReloadIfChanged();
}

void AddrBookView::OnRemove() {
  // Taken before the question is asked, so what is removed is what was selected then, even if the
  // list reloads while the alert is open.
  const std::vector<std::uint32_t> entries = list_.SelectedEntries();
  if (entries.empty()) return;
  // One entry is asked about by its name, several by their number.
  const std::string question = entries.size() == 1
                                   ? core::FormatRes(text::kRemoveOneEntry, list_.GetSelectedRows().front().name)
                                   : core::FormatRes(text::kRemoveSeveralEntries, entries.size());
  // The removal runs only after a yes, and nothing is announced when it fails.
  if (uikit::AlertAskId(GetApp().main_window(), text::kRemoveEntryTitle, question) == IDYES && RemoveEntries(entries))
    NotifyEntriesChanged(entries);
}

void AddrBookView::OnStartNewEmail() {
  // SelectedAddresses itself tells the user when there is nobody to write to, so nothing is left
  // to do here without a result.
  if (const auto addresses = list_.SelectedAddresses()) OpenNewMail(*GetApp().default_box(), {.to = *addresses});
}

void AddrBookView::OnMessages() {
  if (list_.CountSelected() == 1) OpenMessagesOfPerson(list_.SelectedEntries().front());
}

// Stricter than the condition for altering: a single selected entry isn't enough, it must be one
// for which the model finds an address.
void AddrBookView::OnUpdateMessages(CCmdUI& ui) { ui.Enable(IsShown() && list_.IsPersonWithAddressSelected()); }

}  // namespace mailapp
