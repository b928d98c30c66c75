/*
 * Lays out a list with headings and buttons, and carries out the buttons' commands on a
 * ListContents. Commands come in through OnCmdMsg; Press hands them to the contents, and Refill
 * then reads all rows anew, chooses the selection and enables the buttons. The controls find each
 * other by their distance from the list's id, so the layout and the Offset enum must agree.
 */
#include "mailapp/admin/controls/button_list.h"

#include <algorithm>

namespace mailapp {

layout::Part ButtonListFields(unsigned id, std::initializer_list<ListHeading> headings, ListButtons buttons,
                              int lines) {
  using namespace layout;
  Row heading_row{};
  // Headings are numbered from id + 6; with ten ids for the whole control, four of them fit, up to
  // id + 9.
  unsigned heading_id = id + ButtonList::kFirstHeading;
  int width = 0;
  for (const ListHeading& heading : headings) {
    heading_row.parts.push_back(Label{heading_id++, heading.text}.Width(heading.width));
    width += heading.width;
  }

  // The captions differ in their access keys too: "Add" takes the A, so "Alter" must use its L
  // there.
  const bool ordered = buttons == ListButtons::kOrdered;
  Buttons stack{Button{id + ButtonList::kAdd, ordered ? "&Add..." : "&New..."},
                Button{id + ButtonList::kAlter, ordered ? "A&lter..." : "&Alter..."},
                Button{id + ButtonList::kRemove, "&Remove"}};
  if (ordered) {
    stack.parts.push_back(Button{id + ButtonList::kMoveUp, "Move &Up"});
    stack.parts.push_back(Button{id + ButtonList::kMoveDown, "Move &Down"});
  }
  return Column{heading_row,
                Row{List{id}.Lines(lines).Width(width).Grow().Style(LBS_OWNERDRAWFIXED), std::move(stack).Stacked()}};
}

// The columns begin where their headings do, and the headings move to stand right above the text.
void ButtonList::Attach() {
  std::vector<int> stops;
  // The first column stands off the edge by another margin, which the tab stops don't count.
  const int inset = ::ClientToScreen(m_hWnd, {2 * text_left_, 0}).x - ::GetWindowRect(m_hWnd).left;
  const int left = ::GetWindowRect(::GetDlgItem(GetParent(), id() + kFirstHeading)).left;
  // The first id without a window ends the loop, so the headings' ids may have no gap.
  for (unsigned heading = id() + kFirstHeading; const HWND label = ::GetDlgItem(GetParent(), heading); heading++) {
    const RECT place = ::GetWindowRect(label);
    // With headings at 10 and 110 and a text_left_ of 4, the only stop is at 104; the first column
    // needs none.
    if (place.left > left) stops.push_back(place.left - left + text_left_);
    const POINT moved = ::ScreenToClient(GetParent(), {place.left + inset, place.top});
    ::SetWindowPos(label, 0, moved.x, moved.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
  }
  tab_stops().Set(stops, false);
  tab_stops().SetClip(true);
  Refill(0);
}

bool ButtonList::OnCmdMsg(const Command& command) {
  if (command.id < id() || command.id > id() + kMoveDown || command.update || command.notice)
    return XListBox::OnCmdMsg(command);
  // The caller only asks whether there is a handler, so nothing may be carried out.
  if (command.only_find) return true;
  if (command.id != id())
    Press(command.id - id());
  else if (command.code == LBN_DBLCLK)
    Press(kAlter);
  else if (command.code == LBN_SELCHANGE)
    EnableButtons();
  return true;
}

void ButtonList::Press(unsigned button) {
  // A double-click gets here even when the Alter button is disabled. The test also makes sure that
  // a row is selected before it is cast to an unsigned number; only Add does without one.
  if (!IsEnabled(button)) return;
  int row = GetCurSel();
  if (button == kAdd) contents_.Add(GetParent());
  if (button == kAlter) contents_.Alter(GetParent(), std::size_t(row));
  if (button == kRemove) contents_.Remove(GetParent(), std::size_t(row));
  if (button == kMoveUp || button == kMoveDown) {
    // Moving row 3 up gives from = 3 and row = 2, so the selection follows the moved row.
    const int from = std::exchange(row, button == kMoveUp ? row - 1 : row + 1);
    contents_.Swap(std::size_t(from), std::size_t(row));
  }
  if (m_hWnd) Refill(row);
}

// A row that wasn't there before takes the selection.
void ButtonList::Refill(int selected) {
  // Rows are compared by their text. If "a, b" becomes "a, c, b", row 1 is selected; an altered
  // text counts as new, but a second copy of an old row doesn't.
  const std::vector<std::string> before = std::exchange(rows_, contents_.ReadRows());
  const auto is_new = [&](const std::string& row) { return std::ranges::find(before, row) == before.end(); };
  if (const auto changed = std::ranges::find_if(rows_, is_new); changed != rows_.end())
    selected = int(changed - rows_.begin());
  ResetContent();
  for (const std::string& row : rows_) AddString(row);
  // After the last of three rows is removed, 2 becomes 1. An empty list gives -1, which is no
  // selection.
  SetCurSel(std::min(std::max(selected, 0), GetCount() - 1));
  EnableButtons();
}

void ButtonList::EnableButtons() {
  for (unsigned button = kAdd; button <= kMoveDown; button++) {
    const HWND window = ::GetDlgItem(GetParent(), id() + button);
    if (!window) continue;
    // The focus moves to the list first, as a disabled button that kept it would leave the
    // keyboard without effect.
    if (!IsEnabled(button) && ::GetFocus() == window) SetFocus();
    ::EnableWindow(window, IsEnabled(button));
  }
}

bool ButtonList::IsEnabled(unsigned button) const {
  const int row = GetCurSel();
  if (button == kAdd) return contents_.MayAdd();
  if (row < 0) return false;
  if (button == kAlter) return contents_.MayAlter(std::size_t(row));
  if (button == kRemove) return contents_.MayRemove(std::size_t(row));
  return button == kMoveUp ? row > 0 : row + 1 < GetCount();
}

}  // namespace mailapp
