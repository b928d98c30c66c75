/*
 * Shows the groups of a stand as rows and turns clicks, commands and drags into calls on the
 * stand, which owns the groups and their order. Rows are identified by group id, so a selection
 * can be handed over as a set of ids. Searches get a walk that loads one group after another as
 * articles are asked for. A drag runs from BeginDrag through timed steps to EndDrag, which saves
 * the new order once.
 */
#include "mailapp/windows/news/stand/stand_view.h"

#include <algorithm>
#include <deque>

#include "core/app/window_messages.h"
#include "core/base/format.h"
#include "mailapp/commands.h"
#include "mailapp/shell/lists/row_painter.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/strings.h"
#include "mailapp/windows/news/subscriptions/newsgroup_pick_dialog.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

constexpr int kInterestingX = 28, kUnreadX = 88, kNameX = 118;
constexpr UINT kDragTimer = 1;
constexpr unsigned kDragMilliseconds = 100;

int DirectionOf(UINT id) { return id == command::kMoveGroupUp ? -1 : 1; }

}  // namespace

// The move commands are handled as a range, so kMoveGroupUp must not be greater than
// kMoveGroupDown, and an id between them would reach OnMove too, where DirectionOf takes it for
// down.
const MessageMap& StandView::Messages() {
  using namespace command;
  static const MessageMap map{NewsListView::Messages(),
                              {
                                  On(WM_DESTROY, &StandView::OnDestroy),
                                  On(WM_KILLFOCUS, &StandView::OnKillFocus),
                                  On(WM_TIMER, &StandView::OnTimer),
                                  On(wm::kQueryClose, &StandView::OnQueryClose),
                                  On(wm::kFrameRestored, &StandView::OnRestored),
                                  OnCommand(kAddNewsgroups, &StandView::OnAdd),
                                  OnCommand(kRemoveNewsgroup, &StandView::OnRemove),
                                  OnUpdate(kRemoveNewsgroup, &StandView::OnUpdateRemove),
                                  OnCommandRange(kMoveGroupUp, kMoveGroupDown, &StandView::OnMove),
                                  OnUpdateRange(kMoveGroupUp, kMoveGroupDown, &StandView::OnUpdateMove),
                                  OnUpdate(ID_EDIT_COPY, &StandView::OnUpdateCopy),
                              }};
  return map;
}

// ---- Its window

void StandView::OnInitialUpdate() {
  // Once there is a layout, a further call changes nothing.
  if (layout_) return;
  NewsListView::OnInitialUpdate();
  capture_.SetOwner(m_hWnd);
  stand().OnFirstUpdate(*this);
  OnGroupsChanged();
}

void StandView::OnDestroy() {
  // Comes first, while the window still exists.
  stand().OnViewGone();
  NewsListView::OnDestroy();
}

LRESULT StandView::OnQueryClose(WPARAM, LPARAM) {
  stand().CloseReader();
  return true;
}

void StandView::OnRestored() {
  OnFrameRestored();
  QueueGroupNotice(0);
}

// Beyond the rows the menu is for the stand. On a row it depends on how many are selected, and
// with no selection none appears.
LRESULT StandView::DoContextMenu(HWND window, POINT screen) {
  if (!RowAtScreen(screen))
    ShowContextMenu(MenuContext::kStandList, window, screen);
  else if (HasSelection())
    ShowContextMenu(SelectionIsSingle() ? MenuContext::kStandRow : MenuContext::kStandRows, window, screen);
  return 0;
}

// ---- Rows

void StandView::OnGroupsChanged() { SetRowCount(int(stand().groups().size())); }
void StandView::OnSelectionChanged() { stand().RefreshStatus(); }
unsigned StandView::EmptyTextId() { return text::kNoGroupsInStand; }

// A row past the end gets 0 and doesn't read beyond the groups.
ItemDisplay StandView::RowDisplay(int row) const {
  return {row < int(stand().groups().size()) ? stand().groups()[row]->id() : 0};
}

std::optional<int> StandView::RowOfDisplay(const ItemDisplay& key) const { return stand().IndexOf(key.id); }

// The interesting count is drawn only while it is recent. The unread count is drawn in any case,
// and its glyph tells whether the list is loaded.
void StandView::PaintRow(RowPainter& painter, int row) {
  const ItemList& list = *stand().groups()[row];
  const bool is_recent = list.IsUpToDate() || list.IsFreshlyLoaded();
  painter.DrawGlyph(is_recent ? kGlyphInterestingCount : kGlyphInterestingUnknown, kInterestingX);
  if (is_recent) painter.DrawNumber(list.unread_interesting(), kInterestingX);
  painter.DrawGlyph(list.IsLoaded() ? kGlyphUnreadCount : kGlyphUnreadUnknown, kUnreadX);
  painter.DrawNumber(list.unread(), kUnreadX);
  painter.DrawText(list.name(), kNameX, painter.colors().text);
}

void StandView::OpenCurrent() {
  if (SelectionIsSingle()) ClickAt(current_row(), 0);
}

void StandView::ClickAt(int row, int) { stand().ShowGroup(*stand().groups()[row], NewsStand::Reader::kCloses); }

// ---- The articles of its groups

// Each group is loaded when its turn comes.
ItemWalk StandView::WalkGroups(const std::function<bool(int row)>& takes, ListCommand command) {
  // The groups are chosen now, so a later change of selection doesn't alter a walk under way.
  std::deque<std::shared_ptr<ItemList>> lists;
  for (int row = 0; row < row_count(); row++)
    if (takes(row)) lists.push_back(stand().groups()[row]);
  return [lists, command, walk = ItemWalk()]() mutable {
    // With groups A and B, the first call has no walk yet: it refreshes A, starts its walk, drops
    // A from the queue and takes an article. When that walk runs dry, B follows. A group that
    // can't be refreshed ends the whole walk, not just its own part.
    for (;; lists.pop_front()) {
      if (ItemPtr item = walk ? walk() : nullptr) return item;
      if (lists.empty() || !RefreshGroupList(*lists.front(), Resort::kNo)) return ItemPtr();
      walk = WalkArticles(*lists.front(), ItemsFrom(*lists.front(), nullptr), command);
    }
  };
}

ItemWalk StandView::WalkSelection(ListCommand command) {
  // WalkGroups calls this test before it returns, so the walk doesn't keep the pointer to the
  // view.
  return WalkGroups([this](int row) { return IsRowSelected(row); }, command);
}

// A single selected group is searched without asking. If the user declines the question, the walk
// is empty.
ItemWalk StandView::StartSearch(SearchScope scope) {
  const bool is_one_group = scope == SearchScope::kSelected && !SelectionIsMultiple();
  if (!is_one_group && uikit::AlertBoxId(m_hWnd, MB_OKCANCEL | MB_ICONINFORMATION, text::kSearchingAllArticles,
                                         uikit::AlertRequest(text::kMayTakeSomeTime)) != IDOK)
    return {};
  if (scope == SearchScope::kSelected) return WalkSelection(ListCommand::kSearch);
  // Starts with the whole current group.
  const int first = scope == SearchScope::kFromHere ? current_row() : 0;
  return WalkGroups([first](int row) { return row >= first; }, ListCommand::kSearch);
}

// ---- Adding, removing and moving groups

std::set<std::uint32_t> StandView::SelectedGroups() const {
  std::set<std::uint32_t> ids;
  for (const ItemDisplay& key : SelectedKeys()) ids.insert(key.id);
  return ids;
}

void StandView::OnAdd() {
  NewsgroupPickDialog dialog(NewsgroupPickDialog::kAddition, m_hWnd, last_picked_);
  if (dialog.DoModal() != IDOK) return;
  last_picked_ = dialog.selected_text();
  stand().AddGroups(dialog.chosen());
}

void StandView::OnRemove() {
  // Taken before the question, so that the answer applies to the groups it counted.
  const std::set<std::uint32_t> ids = SelectedGroups();
  if (!ids.empty() && uikit::AlertAskId(m_hWnd, text::kChangeStandTitle,
                                        core::FormatRes(text::kRemoveSelectedGroups, ids.size())) == IDYES)
    stand().RemoveGroups(ids);
}

// The selection moves as one, so a selected row at the edge blocks it. Of four rows with 0 and 2
// selected, up is refused and down is allowed.
bool StandView::CanMove(int direction) const {
  return HasSelection() && !IsRowSelected(direction < 0 ? 0 : row_count() - 1);
}

void StandView::OnUpdateMove(CCmdUI& ui) { ui.Enable(CanMove(DirectionOf(ui.m_nID))); }

void StandView::OnMove(UINT id) {
  // If nothing moved, there is nothing to save.
  if (!HasSelection() || !stand().MoveGroups(SelectedGroups(), DirectionOf(id))) return;
  stand().SaveGroups();
  ScrollToRow(current_row());
}

// ---- Dragging groups. The timer makes the list scroll while the mouse rests beyond its edge.

void StandView::BeginDrag(int row, const RECT& start) {
  // StepDrag moves the selected groups, so the dragged row has to be one of them.
  if (!IsRowSelected(row)) return;
  drag_ = Drag{row, (start.top + start.bottom) / 2};
  capture_.Capture();
  SetTimer(kDragTimer, kDragMilliseconds);
}

void StandView::OnDocMouseMove(UINT keys, POINT at) {
  if (!drag_) return;
  // The button was let go without a button-up message arriving here, so this doesn't count as a
  // click.
  if (!(keys & MK_LBUTTON)) return EndDrag(false);
  // Kept relative to the window: when the list scrolls under a resting mouse, the same y leads to
  // a new row at the next tick.
  drag_->y = DocToClient(at).y;
}

void StandView::OnDocLButtonUp(UINT, POINT) {
  // Catches up with movement since the last tick.
  if (drag_) StepDrag();
  EndDrag(true);
}

void StandView::OnKillFocus(HWND after) {
  // Moves made so far stay and are saved.
  EndDrag(false);
  NewsListView::OnKillFocus(after);
}

void StandView::OnTimer(UINT) {
  if (drag_) StepDrag();
}

// Moves the selection by the distance between the mouse and the dragged row. From row 2 with the
// mouse at row 5 it asks for 3; if only 1 was possible, the row becomes 3 and the next tick asks
// for 2. Beyond the edges the first or last row counts, which needs at least one row.
void StandView::StepDrag() {
  const int row = std::clamp(RowFromY(ClientToDoc({0, drag_->y}).y), 0, row_count() - 1);
  const int moved = stand().MoveGroups(SelectedGroups(), row - drag_->row);
  if (!moved) return;
  drag_->row += moved;
  drag_->has_moved = true;
  ScrollToRow(drag_->row);
}

void StandView::EndDrag(bool is_released) {
  // Emptied first, so that whatever the release of the mouse sets off finds no drag to end again.
  const std::optional<Drag> drag = std::exchange(drag_, std::nullopt);
  if (drag) {
    capture_.Release();
    KillTimer(kDragTimer);
    if (drag->has_moved) stand().SaveGroups();
  }
  // True only for a press and release that moved no group, which is a plain click.
  OnButtonUp(is_released && drag && !drag->has_moved);
}

}  // namespace mailapp
