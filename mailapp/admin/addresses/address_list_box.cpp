/*
 * Shows the address book as rows of name and address, with a find field that moves the selection
 * while the user types. The rows come from the model rows_, and stamp_ remembers the state of the
 * book they were read from, so that ReloadIfChanged can tell whether anything is new. The owner
 * must call Start once the controls exist; until then there is no model, and fitting, typing and
 * reloading do nothing. Rows of mailing lists aren't in the book: their entry number is 0, and the
 * methods that work on entries leave them out.
 */
#include "mailapp/admin/addresses/address_list_box.h"

#include "core/base/text.h"
#include "mailapp/admin/addresses/book_access.h"
#include "mailapp/admin/addresses/strings.h"
#include "mailapp/admin/admin_commands.h"
#include "platform/window/focus_back.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

layout::Part AddressListBox::Controls(int lines) {
  constexpr int kWidth = 72;
  layout::Label letters = layout::Label{kLetters, "A"}.Grow();
  layout::List list = layout::List{kList}.Multiple().Lines(lines).Width(kWidth).Grow().Style(LBS_OWNERDRAWFIXED);
  return layout::Column{layout::Row{layout::Label{"F&ind:"}, layout::Edit{kFind}}, letters, list};
}

AddressListBox::AddressListBox(uikit::FieldOwner& owner, std::vector<std::string> mailing_lists)
    : ModelListBox(owner, kList),
      rows_(GetAddressBook(), std::move(mailing_lists)),
      find_(owner, kFind, {.limit = int{store::kLongestText}}) {}

const MessageMap& AddressListBox::Messages() {
  static const MessageMap map{ModelListBox::Messages(),
                              {
                                  On(WM_LBUTTONUP, &AddressListBox::OnLButtonUp),
                                  On(WM_LBUTTONDBLCLK, &AddressListBox::OnLButtonDblClk),
                              }};
  return map;
}

void AddressListBox::Start(HWND dialog) {
  letters_.Attach(kLetters, dialog);
  // Read before the rows are loaded, so a change that comes in between is noticed at the next
  // check and not lost.
  stamp_ = GetAddressBookStamp();
  SetModel(&rows_);
  Fit();
}

void AddressListBox::Fit() {
  // A size message can arrive before Start has set the model.
  if (!model()) return;
  constexpr int kNamePercent = 42;
  // The names get 42 percent of the width: in a list 300 pixels wide, addresses begin at 126.
  const int address_column[] = {Width(GetClientRect()) * kNamePercent / 100};
  tab_stops().Set(address_column, false);
  tab_stops().SetClip(true);
  AttachList(Fill::kLater);
  Reload();
}

void AddressListBox::FollowTyping() {
  if (!model()) return;
  const std::string text = find_.GetCollapsedText();
  // This selects the nearest row, which need not begin with the text. After "cleo marx" it may be
  // another Cleo, and the comparison below then clears the selection, so that no command hits the
  // wrong person. An empty text is the beginning of any name and keeps the row.
  SelectByText(text, false);
  if (core::StartsWithNoCase(GetSelectedText(), text)) return PreferKnownEntry(text);
  // The nearest entry is somebody else.
  SelectNothing();
  OnSelectionChanged();
}

// The program adds whoever is answered, and a stranger's name may begin like that of somebody whom the user means.
void AddressListBox::PreferKnownEntry(std::string_view typed) {
  // Steps in only if something was typed and the one selected entry was added automatically. For
  // "dora", an automatic "Dora" gives way to "Dora Finch". If the search finds no other entry, the
  // selection stays.
  const std::vector<std::uint32_t> selected = SelectedEntries();
  store::AddressEntry entry, known;
  if (typed.empty() || selected.size() != 1 ||
      GetAddressBook().FindEntry(selected.front(), entry) != store::Found::kFound ||
      !(entry.flags & store::AddressEntry::kAutomatic))
    return;
  if (GetAddressBook().FindByBeginning(typed, known) == store::Found::kFound && known.number != entry.number)
    ShowEntry(known.number);
}

void AddressListBox::FocusFindField() {
  if (!find_.m_hWnd) return;
  // Must be read before SetFocus, which would make it true in any case.
  const bool was_there = GetFocus() == find_.m_hWnd;
  find_.SetFocus();
  // Selects the whole text so that typing replaces it. Only when the focus comes back from
  // elsewhere does the field keep its own selection.
  if (was_there || !IsFocusBack()) find_.SendMessage(EM_SETSEL, 0, -1);
}

void AddressListBox::ReloadIfChanged() {
  const std::uint32_t stamp = GetAddressBookStamp();
  // The new stamp is stored before the rows are read, so a call that arrives during the reload
  // returns at once.
  if (std::exchange(stamp_, stamp) == stamp || !model()) return;
  // With no rows loaded there is no place to return to, so the list is filled from the start.
  if (!rows_.head()) return RefillAt({}, true);
  Reload();
  if (!rows_.head()) RefillAt({});  // Nothing is left that could be selected.
}

void AddressListBox::ShowEntry(std::uint32_t number) {
  store::AddressEntry entry;
  if (GetAddressBook().FindEntry(number, entry) != store::Found::kFound) return;
  constexpr int kRowsAbove = 4;
  // The name leads to the block, and the number then picks the row, since two entries may have the
  // same name.
  uikit::RowArray* block = rows_.FindText(entry.name);
  for (int row = 0; block && row < block->count(); ++row)
    if (AddressListModel::EntryOf(block->key(row)) == number) return SelectAndShow({block, row}, kRowsAbove);
}

// Passes the arrow and page keys from the find field to the list, while the focus stays in the
// field. The result true tells the caller that the key is used up.
bool AddressListBox::TakeKey(const MSG& message) {
  if (message.message != WM_KEYDOWN || message.hwnd != find_.m_hWnd) return false;
  const WPARAM key = message.wParam;
  if (key != VK_UP && key != VK_DOWN && key != VK_PRIOR && key != VK_NEXT) return false;
  SendMessage(WM_KEYDOWN, key, message.lParam);
  return true;
}

// ---- Single-click mode

// The focus stays where it is, since the user may be typing in the find field.
LRESULT AddressListBox::AnswerHover(uikit::KitQuery& query) {
  // The old row is invalidated before HitTestRow finds the new one, and the new row afterwards, so
  // both are redrawn.
  if (hot_) InvalidateRect(&hot_rect_);
  HitTestRow(query.point);
  // Below the last row the index isn't less than the count, and then no row is hot and the area is
  // empty.
  hot_ = query.over && hot_index_ < GetCount();
  query.area = hot_ ? hot_rect_ : RECT{};
  if (hot_) InvalidateRect(&hot_rect_);
  // The list may have moved under a mouse that still rests at the same point.
  if (hot_ && query.select && resting_point_ != query.point) {
    resting_point_ = query.point;
    SelectPointed(query.point);
  }
  return uikit::kTakesPart;
}

LRESULT AddressListBox::AnswerClick(uikit::KitQuery&) {
  // Only remembered here; the entry opens when the button is released.
  click_opens_ = true;
  return uikit::kTakesPart;
}

void AddressListBox::OnLButtonUp(UINT, POINT point) {
  // The flag is cleared in any case, so a click opens at most once, and not at all if the mouse
  // has left the row before the release.
  if (std::exchange(click_opens_, false) && PtInRect(hot_rect_, point)) NotifyOpened(point);
}

// The first click has opened the entry already.
void AddressListBox::OnLButtonDblClk(UINT, POINT point) {
  if (!uikit::mouse_options.single_click) NotifyOpened(point);
}

// An entry that was altered has another record, and is still the same row.
bool AddressListBox::IsSameRow(const RowMark& a, const RowMark& b) const {
  // The name is compared too, because a renamed entry may stand elsewhere in the order.
  return AddressListModel::EntryOf(a.key) == AddressListModel::EntryOf(b.key) && a.name == b.name;
}

// Can return fewer entries than there are selected rows, even none, because mailing lists are
// skipped.
std::vector<std::uint32_t> AddressListBox::SelectedEntries() {
  std::vector<std::uint32_t> entries;
  for (const RowMark& row : GetSelectedRows())
    if (const std::uint32_t entry = AddressListModel::EntryOf(row.key)) entries.push_back(entry);
  return entries;
}

bool AddressListBox::IsPersonWithAddressSelected() {
  if (CountSelected() != 1) return false;
  const uikit::RowPlace place = PlaceOf(GetSelectedRows().front());
  // The row may no longer have a place in the model, and then the answer is no.
  return place && rows_.HasAddress(*place.node, place.offset);
}

// Gives the names of mailing lists first, then the formatted mailboxes of the entries. Without a
// result, either the book couldn't be read, which is passed on without an alert, or there was no
// address, which the user is told.
std::optional<std::vector<std::string>> AddressListBox::SelectedAddresses() {
  const std::optional<message::Mailboxes> mailboxes = GetAddressBook().ReadMailboxes(SelectedEntries());
  if (!mailboxes) return std::nullopt;
  std::vector<std::string> addresses;
  for (const RowMark& row : GetSelectedRows())
    if (AddressListModel::EntryOf(row.key) == 0) addresses.push_back(row.name);
  for (const message::NamedAddress& mailbox : *mailboxes) addresses.push_back(message::FormatMailbox(mailbox));
  if (!addresses.empty()) return addresses;
  // The text depends on whether nothing was selected or the selection has no address, as with a
  // list without persons.
  uikit::AlertInfoId(GetParent(), text::kAddressBookTitle,
                     uikit::AlertRequest(CountSelected() == 0 ? text::kNothingSelected : text::kNobodyToWriteTo));
  return std::nullopt;
}

}  // namespace mailapp
