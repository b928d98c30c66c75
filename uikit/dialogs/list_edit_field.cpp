/*
 * Joins an edit line, an optional second one, buttons and one or two list boxes into a field that
 * edits a list of entries. The lists hold the entries, current_ is the index of the one in the
 * edit lines, or -1, and CommitEdit writes typed text back to it. Keys, buttons, mouse and loss of
 * focus arrive through the part classes, which forward them to the field. Actions that change the
 * selection commit first and give up if the text is invalid. Create must run before the parts can
 * be used, and created_ guards against messages outside that time.
 */
#include "uikit/dialogs/list_edit_field.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "core/base/format.h"
#include "core/base/text.h"
#include "platform/base/letters.h"
#include "platform/dialogs/dialog.h"
#include "platform/frame/control_objects.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {
namespace {

constexpr unsigned kScrollTimer = 1;
constexpr unsigned kNoId = 0xFFFF;  // the parts are known by their objects

int ShorterSide(const RECT& r) { return std::min(Width(r), Height(r)); }

}  // namespace

// ---- The parts

// The line for an entry's second text.
struct ListEditField::Column : CEdit {
  explicit Column(ListEditField& owner) : field(owner) {}
  const MessageMap& Messages() override {
    static const MessageMap map{CEdit::Messages(), {On(WM_KILLFOCUS, &Column::OnKillFocus)}};
    return map;
  }
  void OnKillFocus(HWND to) {
    // The edit control finishes its own handling first, since LeaveEdit may change texts and
    // remove an entry.
    CEdit::OnKillFocus(to);
    field.LeaveEdit(to);
  }
  bool PreTranslateMessage(const MSG& message) override {
    return message.message == WM_KEYDOWN && field.OnKey(UINT(message.wParam));
  }
  // The parent hands the control its own notification back. True marks it as handled, so it goes
  // no further.
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM, LRESULT*) override {
    if (message != WM_COMMAND || HIWORD(wparam) != EN_CHANGE) return false;
    field.OnEditChange();
    return true;
  }
  ListEditField& field;
};

// A list whose mouse handling is replaced: a press starts tracking in the field, which then moves
// the highlight itself. The list box's own handler is not called for presses and moves, as it
// would select and capture on its own.
struct ListEditField::List : CListBox {
  explicit List(ListEditField& owner) : field(owner) {}
  const MessageMap& Messages() override {
    static const MessageMap map{CListBox::Messages(),
                                {
                                    On(WM_LBUTTONDOWN, &List::OnLButtonDown),
                                    On(WM_LBUTTONDBLCLK, &List::OnLButtonDown),
                                    On(WM_LBUTTONUP, &List::OnLButtonUp),
                                    On(WM_MOUSEMOVE, &List::OnMouseMove),
                                    On(WM_TIMER, &List::OnTimer),
                                    On(WM_PAINT, &List::OnPaint),
                                }};
    return map;
  }
  void OnLButtonDown(UINT, POINT) { field.StartTracking(*this); }
  void OnLButtonUp(UINT keys, POINT point) {
    if (!field.tracking_) return CListBox::OnLButtonUp(keys, point);
    // The point is passed in screen coordinates because either list may have the capture, while
    // TrackPoint measures against the first.
    field.TrackPoint(ClientToScreen(point));
    field.StopTracking(true);
  }
  void OnMouseMove(UINT, POINT point) {
    if (field.tracking_) field.TrackPoint(ClientToScreen(point));
  }
  void OnTimer(UINT) { field.AutoScroll(); }
  // The list of the second texts follows the first one.
  void OnPaint() {
    if (follower && follower->m_hWnd) follower->SendMessage(LB_SETTOPINDEX, WPARAM(SendMessage(LB_GETTOPINDEX)));
    CListBox::OnPaint();
  }
  ListEditField& field;
  List* follower = nullptr;
};

struct ListEditField::GlyphButton : CButton {
  GlyphButton(ListEditField& owner, Glyph which) : field(owner), glyph(which) {}
  const MessageMap& Messages() override {
    static const MessageMap map{CButton::Messages(), {On(WM_LBUTTONDOWN, &GlyphButton::OnLButtonDown)}};
    return map;
  }
  void OnLButtonDown(UINT keys, POINT point) {
    // The base class does not see this press, so no BN_CLICKED follows that would call OnButton a
    // second time.
    if (glyph == Glyph::kArrow)
      field.OnButton(glyph);  // at once, as drop-down lists open
    else
      CButton::OnLButtonDown(keys, point);
  }
  bool OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT*) override {
    if (message == WM_DRAWITEM)
      Draw(*reinterpret_cast<DRAWITEMSTRUCT*>(lparam));
    else if (message == WM_COMMAND && HIWORD(wparam) == BN_CLICKED)
      field.OnButton(glyph);
    else
      return false;
    return true;
  }
  void Draw(const DRAWITEMSTRUCT& item) const {
    // Without the focus bit the frame is drawn alike whether or not the button has the focus.
    const UINT state = item.itemState & ~UINT{ODS_FOCUS};
    DrawButtonFrame(item.hDC, item.rcItem, state);
    const COLORREF color = GetSysColor(state & ODS_DISABLED ? COLOR_BTNSHADOW : COLOR_BTNTEXT);
    // The size is made odd so that the glyph has a middle pixel. A button of 17 by 20 gives 17 / 2
    // = 8, then 8 | 1 = 9. A pressed button shifts its glyph by one pixel.
    const int size = std::max(ShorterSide(item.rcItem) / 2, 7) | 1, shift = state & ODS_SELECTED ? 1 : 0;
    const int left = (Width(item.rcItem) - size) / 2 + shift, top = (Height(item.rcItem) - size) / 2 + shift;
    const int middle = size / 2;
    const auto fill = [&](int x, int y, int width, int height) {
      FillSolidRect(item.hDC, {left + x, top + y, left + x + width, top + y + height}, color);
    };
    if (glyph == Glyph::kArrow) {
      // Each row is two pixels shorter than the one above: for size 9 the widths are 9, 7, 5, 3,
      // 1, which makes a triangle pointing down.
      for (int row = 0; row <= middle; row++) fill(row, row + middle / 2, size - 2 * row, 1);
      return;
    }
    fill(0, middle - 1, size, 3);
    if (glyph == Glyph::kPlus) fill(middle - 1, 0, 3, size);
  }
  ListEditField& field;
  const Glyph glyph;
};

struct ListEditField::Parts {
  explicit Parts(ListEditField& field)
      : second(field),
        lists{List(field), List(field)},
        add(field, Glyph::kPlus),
        remove(field, Glyph::kMinus),
        drop(field, Glyph::kArrow) {}
  Column second;
  List lists[2];
  GlyphButton add, remove, drop;
};

ListEditField::ListEditField(const EditOptions& options) : XEdit(options), parts_(std::make_unique<Parts>(*this)) {}
ListEditField::~ListEditField() = default;

const MessageMap& ListEditField::Messages() {
  static const MessageMap map{XEdit::Messages(),
                              {
                                  On(WM_KILLFOCUS, &ListEditField::OnKillFocus),
                                  On(WM_DESTROY, &ListEditField::OnDestroy),
                                  On(wm::kCloseDropDowns, &ListEditField::OnCloseDropDown),
                              }};
  return map;
}

bool ListEditField::IsPart(HWND window) const {
  // Parts that were not created have a null handle too, so a null window would match one of them
  // without this test.
  if (!window) return false;
  for (const CWnd* part : std::initializer_list<const CWnd*>{
           this, &parts_->second, &parts_->lists[0], &parts_->lists[1], &parts_->add, &parts_->remove, &parts_->drop})
    if (part->m_hWnd == window) return true;
  return false;
}

// ---- Making

bool ListEditField::Create(HWND dialog, unsigned id, const ListFieldOptions& options) {
  // The dialog's template holds a placeholder with this id. Its place, font, id and position in
  // the tab order pass to the new controls, and then it is destroyed.
  const HWND holder = ::GetDlgItem(dialog, id);
  if (!holder) return false;
  options_ = options;
  if (options_.label) label_text_ = GetDlgItemText(dialog, options_.label);
  const RECT place = MapWindowRect(0, dialog, ::GetWindowRect(holder));
  // Dialog units become pixels here: 12 units for the height of a line, 4 for the gap before the
  // buttons of a drop-down field.
  const RECT units = MapDialogRect(dialog, {0, 0, 4, 12});
  const int line = units.bottom, gap = options_.drop_down ? units.right : 0, button = GetSystemMetrics(SM_CXVSCROLL);
  // The edit lines end here to leave room for the buttons. With a right edge of 300, buttons of 17
  // and no drop-down, end is 300 - 34 = 266, and the two buttons fill 266 to 300. With a drop-down
  // and a gap of 6 it is 300 - 6 - 51 = 243.
  const int end = place.right - gap - (options_.drop_down ? 3 : 2) * button;
  const int second =
      HasSecond() ? place.left + int(MapDialogRect(dialog, {0, 0, options_.second_column, 0}).right) : end;

  const auto font = reinterpret_cast<HFONT>(::SendMessage(holder, WM_GETFONT, 0, 0));
  // Each new part goes right behind the previous one in the window order, which is also the order
  // of the Tab key.
  HWND after = holder;
  const auto make = [&](CWnd& part, const char* kind, const RECT& area, DWORD style, unsigned part_id) {
    part.Create({.class_name = kind,
                 .style = WS_CHILD | WS_VISIBLE | style,
                 .x = area.left,
                 .y = area.top,
                 .cx = Width(area),
                 .cy = Height(area),
                 .parent = dialog,
                 .id = part_id});
    ::SetWindowPos(part, after, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    after = part;
    part.SetFont(font, false);
  };
  // The placeholder gives up its id before the edit line takes it, so that a search for the id
  // finds the edit line.
  SetDlgCtrlID(holder, kNoId);
  const int bottom = place.top + line;
  const DWORD edit = WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL;
  make(*this, "Edit", {place.left, place.top, second, bottom}, edit, id);
  if (HasSecond()) make(parts_->second, "Edit", {second, place.top, end, bottom}, edit, kNoId);
  int x = end + gap;
  for (GlyphButton* part : {&parts_->drop, &parts_->add, &parts_->remove}) {
    if (part == &parts_->drop && !options_.drop_down) continue;
    make(*part, "Button", {x, place.top, x + button, bottom}, BS_OWNERDRAW, kNoId);
    x += button;
  }
  ::DestroyWindow(holder);

  MakeLists(dialog, {place.left, bottom, end + button, std::max(place.bottom, bottom + line)}, second, font);
  // Set last, so that change notices sent while the parts are being made are ignored.
  created_ = true;
  UpdateParts();
  return true;
}

void ListEditField::MakeLists(HWND dialog, const RECT& area, int split, HFONT font) {
  // A drop-down list is a pop-up window so that it can reach beyond the dialog. WS_EX_NOACTIVATE
  // below leaves the keyboard with the edit line.
  const DWORD where = options_.drop_down ? DWORD{WS_POPUP} : WS_CHILD | WS_VISIBLE;
  for (int i = 0; i <= int(HasSecond()); i++) {
    // The last list carries the scroll bar for both. Without a second column the loop runs once,
    // and the single list takes the whole width.
    const bool last = i == int(HasSecond());
    const RECT place{i ? split : area.left, area.top, last ? area.right : split, area.bottom};
    List& list = parts_->lists[i];
    const DWORD bar = last ? WS_VSCROLL | (options_.drop_down ? 0 : DWORD{LBS_DISABLENOSCROLL}) : 0;
    list.Create({.class_name = "ListBox",
                 .style = where | WS_BORDER | LBS_NOTIFY | LBS_HASSTRINGS | bar,
                 .ex_style = options_.drop_down ? DWORD{WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE} : 0,
                 .x = place.left,
                 .y = place.top,
                 .cx = Width(place),
                 .cy = Height(place),
                 .parent = dialog,
                 .id = kNoId});
    list.SetFont(font, false);
  }
  // Scrolling repaints the second list, which has the scroll bar, and its OnPaint moves the first
  // list to the same top entry.
  if (HasSecond()) parts_->lists[1].follower = &parts_->lists[0];
}

void ListEditField::OnDestroy() {
  // Cleared first, so that focus and change messages during the destruction no longer touch the
  // entries.
  created_ = false;
  if (options_.drop_down)
    for (List& list : parts_->lists) list.DestroyWindow();
  XEdit::OnDestroy();
}

void ListEditField::UpdateParts() {
  if (!created_) return;
  const int count = GetCount();
  parts_->add.EnableWindow(!new_entry_);
  parts_->remove.EnableWindow(current_ >= 0);
  if (options_.drop_down) parts_->drop.EnableWindow(!new_entry_ && count > 0);
  UpdateCounter();
}

void ListEditField::UpdateCounter() {
  const int count = GetCount();
  // The label is written only when the count changes, which spares it needless repainting while
  // the user types.
  if (!options_.label || count == shown_count_) return;
  shown_count_ = count;
  // One entry or none leaves the label plain; three entries add "(3)" to it.
  SetCounterText(count > 1 ? FormatStr("(%1!lu!)", count) : std::string());
}

void ListEditField::SetCounterText(const std::string& text) {
  SetDlgItemText(GetParent(), options_.label, text.empty() ? label_text_ : label_text_ + " " + text);
}

void ListEditField::ShowField(bool show) {
  Drop(false);
  const int command = show ? SW_SHOWNA : SW_HIDE;
  ShowWindow(command);
  for (CWnd* part : std::initializer_list<CWnd*>{&parts_->second, &parts_->add, &parts_->remove, &parts_->drop})
    if (part->m_hWnd) part->ShowWindow(command);
  // Pop-up lists stay hidden until Drop opens them, so just the lists inside the dialog follow the
  // field.
  if (options_.drop_down) return;
  for (List& list : parts_->lists)
    if (list.m_hWnd) list.ShowWindow(command);
}

void ListEditField::PlaceLine(const RECT& place) {
  if (!created_) return;
  const int button = GetSystemMetrics(SM_CXVSCROLL), gap = MapDialogRect(GetParent(), {0, 0, 2, 0}).right;
  int x = place.right;
  for (GlyphButton* part : {&parts_->remove, &parts_->add, &parts_->drop}) {
    // The buttons are placed from the right edge to the left, so they end up in the same order as
    // in Create. The edit line gets what remains, and never less than no width.
    x -= button;
    part->MoveWindow({x, place.top, x + button, place.bottom});
  }
  MoveWindow({place.left, place.top, std::max<int>(x - gap, place.left), place.bottom});
}

// ---- Entries

int ListEditField::GetCount() const { return parts_->lists[0].m_hWnd ? parts_->lists[0].GetCount() : 0; }
std::string ListEditField::TextOf(int index, int column) const {
  return column && !HasSecond() ? std::string() : parts_->lists[column].GetText(index);
}
// The data of an entry lives in the first list alone, so code that deletes and reinserts an entry
// must carry it over.
void ListEditField::SetItemData(int index, LPARAM data) { parts_->lists[0].SetItemData(index, data); }
LPARAM ListEditField::GetItemData(int index) const { return parts_->lists[0].GetItemData(index); }

int ListEditField::CompareEntry(const std::string& first, const std::string& second, int index) const {
  // The second text decides, and the first breaks ties: for "Ann", "b" against "Bob", "a" the
  // result comes from "b" and "a". Case does not count.
  const int order = HasSecond() ? ::CompareNoCase(second, TextOf(index, 1)) : 0;
  return order ? order : ::CompareNoCase(first, TextOf(index));
}

int ListEditField::InsertEntry(const std::string& first, const std::string& second, int index) {
  if (options_.sorted) {
    for (index = 0; index < GetCount(); index++) {
      const int order = CompareEntry(first, second, index);
      // A duplicate is not inserted; the index of the existing entry comes back instead. Callers
      // that need to know compare the count before and after.
      if (order == 0 && options_.unique) return index;
      if (order >= 0) break;
    }
  }
  // In an unsorted list the caller's index holds, and -1 appends. In a sorted one the loop has
  // replaced it.
  index = parts_->lists[0].InsertString(index, first);
  if (HasSecond()) parts_->lists[1].InsertString(index, second);
  return index;
}

int ListEditField::AddEntry(const std::string& first, const std::string& second) {
  const int count = GetCount(), index = InsertEntry(first, second, -1);
  // An entry inserted at or before the current one pushes it down: with current_ 2 and a new entry
  // at 1, the same entry is now 3. A rejected duplicate moves nothing.
  if (current_ >= index && GetCount() > count) current_++;
  UpdateParts();
  return index;
}

void ListEditField::SelectInLists(int index) {
  parts_->lists[0].SetCurSel(index);
  if (HasSecond()) parts_->lists[1].SetCurSel(index);
}

void ListEditField::DeleteFromLists(int index) {
  parts_->lists[0].DeleteString(index);
  if (HasSecond()) parts_->lists[1].DeleteString(index);
}

void ListEditField::SetEditTexts(const std::string& first, const std::string& second) {
  // Setting a window's text sends EN_CHANGE at once. The flag keeps OnEditChange from taking it
  // for typing.
  setting_text_ = true;
  SetText(first);
  if (HasSecond()) parts_->second.SetWindowText(second);
  setting_text_ = false;
}

void ListEditField::ClearEdit() {
  current_ = -1;
  editing_ = modified_ = new_entry_ = false;
  SetEditTexts({}, {});
}

bool ListEditField::SelectEntry(int index) {
  // Text that fails validation keeps the selection where it is, so callers must check the result.
  // An index outside the list deselects.
  if (!CommitEdit(true)) return false;
  current_ = index >= 0 && index < GetCount() ? index : -1;
  SelectInLists(current_);
  if (current_ >= 0)
    SetEditTexts(TextOf(current_), TextOf(current_, 1));
  else
    SetEditTexts({}, {});
  UpdateParts();
  return true;
}

void ListEditField::DeleteEntry(int index) {
  if (index < 0 || index >= GetCount()) return;
  // The order matters: ClearEdit sets current_ to -1, so the next line leaves it alone. If an
  // earlier entry goes, current_ follows its own: deleting 1 turns 3 into 2.
  if (index == current_) ClearEdit();
  if (index < current_) current_--;
  DeleteFromLists(index);
  UpdateParts();
}

void ListEditField::ResetContent() {
  ClearEdit();
  for (List& list : parts_->lists)
    if (list.m_hWnd) list.ResetContent();
  UpdateParts();
}

std::vector<std::string> ListEditField::GetEntries() {
  // Text still being typed is included, without validation. The result holds the first texts only
  // and leaves out empty ones, so its positions may differ from the list's.
  CommitEdit(false);
  std::vector<std::string> entries;
  for (int i = 0; i < GetCount(); i++)
    if (std::string text = TextOf(i); !text.empty()) entries.push_back(std::move(text));
  return entries;
}

// ---- Editing

bool ListEditField::CommitEdit(bool validate) {
  // Two flags tell what is left to do: editing_ means that the list lacks the latest text,
  // modified_ that the text has not been validated. A commit without validation clears only the
  // first, so a later CommitEdit(true) still checks the text.
  if (!editing_ && !modified_) return true;
  std::string first = GetText(), second = HasSecond() ? parts_->second.GetWindowText() : std::string();
  for (std::string* text : {&first, &second}) CollapseBlanks(*text, Blanks::kTrim);
  if (validate) {
    // Nothing has changed yet at this point, so a refused text stays in the edit lines and its
    // entry keeps the old one.
    if (!ValidateEntry(first, second)) return false;
    modified_ = false;
  }
  LPARAM data = 0;
  const bool existed = current_ >= 0;
  if (existed) {
    data = GetItemData(current_);
    // The entry is replaced by deleting and inserting it, since a new text may belong elsewhere in
    // a sorted list. In an unsorted list it returns to its old index. Its data would be lost with
    // it and is put back below.
    DeleteFromLists(current_);
  }
  current_ = InsertEntry(first, second, current_);
  if (existed) SetItemData(current_, data);
  if (!existed) current_ = MapIndex(current_);
  SelectInLists(current_);
  editing_ = false;
  return true;
}

void ListEditField::OnEditChange() {
  // Texts set by the field itself, and changes before or after the life of the parts, are not
  // edits.
  if (!created_ || setting_text_) return;
  if (!editing_) {
    OnEditStart();
    editing_ = true;
    OnEditStarted();
  }
  modified_ = true;
  if (current_ < 0) CommitEdit(false);  // what is typed is an entry from its first letter on
  Drop(false);
  if (tracking_) StopTracking(false);
  // The first letter makes the blank entry from NewEntry an ordinary one, so LeaveEdit will not
  // remove it.
  if (new_entry_) {
    OnNewEntryTyped();
    new_entry_ = false;
  }
  // After typing, Escape no longer returns to the entry from before the arrow keys.
  before_keys_.reset();
  UpdateParts();
}

void ListEditField::OnButton(Glyph glyph) {
  if (!created_) return;
  // If the second line had the focus, this makes it commit its text through LeaveEdit before the
  // button acts.
  SetFocus();
  if (glyph == Glyph::kPlus) {
    NewEntry();
  } else if (glyph == Glyph::kMinus) {
    RemoveEntry();
  } else if (CommitEdit(true)) {
    Drop(!IsDropped());
  }
  UpdateParts();
}

void ListEditField::NewEntry() {
  // With both flags cleared here, the commit inside SelectEntry below has nothing to write.
  if (!CommitEdit(true)) return;
  const int index = InsertEntry({}, {}, -1);
  Drop(false);
  SelectEntry(MapIndex(index));
  new_entry_ = true;
}

void ListEditField::RemoveEntry() {
  // Stores the text without validation, because an invalid entry must be removable too.
  CommitEdit(false);
  if (current_ >= 0) {
    const int index = current_;
    BeforeDelete(index);
    DeleteFromLists(index);
    // This also clears editing_ and modified_. Otherwise SelectEntry would validate the removed
    // text and insert it again.
    ClearEdit();
    const int count = GetCount();
    // The entry that followed now has the same index and is selected. After the last of three is
    // removed, index 2 is not below the count of 2, so the first is selected; an empty list gives
    // -1.
    SelectEntry(index < count ? index : count ? 0 : -1);
    AfterDelete();
    // Opening it again fits the height to the remaining entries, or closes the list if none is
    // left.
    if (IsDropped()) Drop(true);
  }
  editing_ = modified_ = new_entry_ = false;
}

// ---- Keys

bool ListEditField::PreTranslateMessage(const MSG& message) {
  return (message.message == WM_KEYDOWN && OnKey(UINT(message.wParam))) || XEdit::PreTranslateMessage(message);
}

// Whether the field used it; else it is the dialog's.
bool ListEditField::OnKey(UINT key) {
  bool used = false;
  if (key == VK_UP || key == VK_DOWN)
    used = OnArrowKey(key == VK_DOWN);
  else if (key == VK_RETURN)
    used = OnEnter();
  else if (key == VK_ESCAPE)
    used = OnEscape();
  if (used) UpdateParts();
  return used;
}

bool ListEditField::OnArrowKey(bool down) {
  const int count = GetCount();
  // The key counts as used even when nothing can move, so it does not go on to the dialog.
  if (new_entry_ || !CommitEdit(true) || !count) return true;
  if (options_.drop_down && !IsDropped()) {
    Drop(true);
    return true;
  }
  // Remembers where the first arrow key started, for Escape. It may be -1, when no entry was
  // selected.
  if (!before_keys_) before_keys_ = current_;
  // Stops at both ends: at index 2 of three entries, Down gives 3, which is clamped back to 2, and
  // nothing is selected anew. Without a current entry either key goes to the first.
  const int target = current_ < 0 ? 0 : std::clamp(current_ + (down ? 1 : -1), 0, count - 1);
  if (target != current_ && SelectEntry(target)) EntryChosen();
  return true;
}

bool ListEditField::OnEnter() {
  // Invalid text holds back the key, so Enter cannot close the dialog over it.
  if (!CommitEdit(true)) return true;
  // Asked before the list closes. With nothing open the result is false, and Enter is left for the
  // dialog's default button.
  const bool used = tracking_ || IsDropped();
  if (tracking_) StopTracking(true);
  Drop(false);
  before_keys_.reset();
  return used;
}

bool ListEditField::OnEscape() {
  if (!tracking_ && !before_keys_ && !IsDropped()) return false;
  Drop(false);
  if (tracking_) {
    StopTracking(false);
  } else if (before_keys_) {
    const int index = *before_keys_;
    // Reset before the selection, so that the return is over and a second Escape goes to the
    // dialog.
    before_keys_.reset();
    if (SelectEntry(index)) EntryChosen();
  }
  return true;
}

// ---- The open list, and the mouse in it

bool ListEditField::IsDropped() const { return options_.drop_down && parts_->lists[0].IsWindowVisible(); }

void ListEditField::Drop(bool open) {
  if (!options_.drop_down || !created_) return;
  const int count = GetCount();
  // A request to open an empty list closes it instead.
  if (!open || !count) {
    for (List& list : parts_->lists)
      if (list.m_hWnd) list.ShowWindow(SW_HIDE);
    return;
  }
  // Shows at most options_.rows entries; the 2 pixels are for the border. With 12 entries, 8 rows
  // and a row height of 13 the list is 8 * 13 + 2 = 106 high.
  const int height = std::min(count, options_.rows) * int(parts_->lists[0].SendMessage(LB_GETITEMHEIGHT)) + 2;
  const RECT line = GetWindowRect();
  // Opens above the line if it would run past the monitor's work area: a line ending at 1000 plus
  // 106 exceeds 1040.
  const bool above = line.bottom + height > MonitorFromRect(line).work.bottom;
  const RECT columns[] = {line, HasSecond() ? parts_->second.GetWindowRect() : line};
  for (int i = 0; i <= int(HasSecond()); i++) {
    const bool last = i == int(HasSecond());
    parts_->lists[i].SetWindowPos(HWND_TOP, columns[i].left, above ? line.top - height : line.bottom,
                                  Width(columns[i]) + (last ? GetSystemMetrics(SM_CXVSCROLL) : 0), height,
                                  SWP_NOACTIVATE);
    parts_->lists[i].ShowWindow(SW_SHOWNOACTIVATE);
  }
  // Tracking may have left the highlight on another row, so it returns to the current entry.
  SelectInLists(current_);
}

LRESULT ListEditField::OnCloseDropDown(WPARAM, LPARAM) {
  Drop(false);
  return 0;
}

void ListEditField::StartTracking(List& list) {
  SetFocus();
  // The press is ignored while a new entry is blank or the text is invalid, as the selection may
  // not move then.
  if (new_entry_ || !CommitEdit(true)) return;
  tracking_ = true;
  // With the capture, moves and the release still arrive when the mouse is outside the list.
  list.SetCapture();
  TrackPoint(GetCursorPos());
}

void ListEditField::TrackPoint(POINT screen) {
  List& list = parts_->lists[0];
  const POINT point = list.ScreenToClient(screen);
  // At least 1, because the height is a divisor below.
  const int height = std::max(int(list.SendMessage(LB_GETITEMHEIGHT)), 1), bottom = list.GetClientRect().bottom;
  // With top entry 4, row height 13 and y = 30, the row is 4 + 30 / 13 = 6. Below the last entry
  // or outside the list nothing is highlighted.
  const int row = int(list.SendMessage(LB_GETTOPINDEX)) + point.y / height;
  const bool outside = point.y < 0 || point.y >= bottom;
  SelectInLists(outside || row >= GetCount() ? -1 : row);
  if (outside)
    list.SetTimer(kScrollTimer, 50);
  else
    list.KillTimer(kScrollTimer);
}

void ListEditField::AutoScroll() {
  List& list = parts_->lists[0];
  // A tick that was already queued may arrive after tracking has ended.
  if (!tracking_) {
    list.KillTimer(kScrollTimer);
    return;
  }
  const int up = list.ScreenToClient(GetCursorPos()).y < 0 ? -1 : 1;
  const int top = std::max(int(list.SendMessage(LB_GETTOPINDEX)) + up, 0);
  // Both lists move together, so that the two texts of an entry stay side by side.
  for (List& each : parts_->lists)
    if (each.m_hWnd) each.SendMessage(LB_SETTOPINDEX, WPARAM(top));
}

void ListEditField::StopTracking(bool choose) {
  // Cleared first, so that the messages caused by the calls below find tracking already over.
  tracking_ = false;
  ReleaseCapture();
  parts_->lists[0].KillTimer(kScrollTimer);
  Drop(false);
  // TrackPoint kept the row under the mouse as the list's selection, which outlasts hiding the
  // list. It becomes the current entry only if choose is set; otherwise the old highlight returns.
  const int row = parts_->lists[0].GetCurSel();
  if (!choose || row < 0) return SelectInLists(current_);
  before_keys_.reset();
  if (SelectEntry(row)) EntryChosen();
}

// ---- Focus

void ListEditField::OnKillFocus(HWND to) {
  XEdit::OnKillFocus(to);
  LeaveEdit(to);
}

void ListEditField::LeaveEdit(HWND to) {
  if (!created_) return;
  // Not validated here, since the focus is already on its way elsewhere. modified_ stays set, and
  // the check follows with the next validating commit.
  CommitEdit(false);
  // Moving between the field's own lines, buttons and lists does not count as leaving it.
  if (!IsPart(to)) {
    if (tracking_) StopTracking(false);
    Drop(false);
    before_keys_.reset();
    // Nothing was typed into it. When another program has the keyboard, the user may be copying the address there.
    if (new_entry_ && to) RemoveEntry();
  }
  UpdateParts();
}

bool ListEditField::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  // The change is handled here, and the base class still gets the message for its own use.
  if (message == WM_COMMAND && HIWORD(wparam) == EN_CHANGE) OnEditChange();
  return XEdit::OnChildNotify(message, wparam, lparam, result);
}

}  // namespace uikit
