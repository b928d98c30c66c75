/*
 * Ties the rows on the screen to the articles of a group: it converts between row numbers, keys
 * and items, collects what a command acts on, and decides what a click does. The rows come from
 * list_, which ShowList replaces and RefreshAfterChange brings up to date. Row numbers change when
 * threads collapse or news arrives, so selections are looked up by key. A question to the user can
 * outlast the stand, so the stand is looked up again before anything more is done with it.
 */
#include "mailapp/windows/news/group/group_view.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/item_drag.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/windows/news/group/article_requests.h"
#include "mailapp/windows/news/group/group_row.h"
#include "mailapp/windows/news/group/strings.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

const MessageMap& GroupView::Messages() {
  // Built at the first call and shared by all views. Commands() brings in the messages of the base
  // class.
  static const MessageMap map{Commands(),
                              {
                                  On(WM_DESTROY, &GroupView::OnDestroy),
                                  On(WM_SETFOCUS, &GroupView::OnSetFocus),
                                  On(wm::kQueryClose, &GroupView::OnQueryClose),
                              }};
  return map;
}

// ---- Its window

GroupView* GroupView::CreateIn(FrameKid& frame, NewsStand& stand) {
  CCreateContext context{.m_pCurrentDoc = &stand};
  auto* view = new GroupView;
  if (!view->Create(
          {.style = WS_CHILD | WS_BORDER, .parent = frame, .id = AFX_IDW_PANE_FIRST + 1, .parameter = &context}))
    return nullptr;
  // MFC does this only for the views that a frame sets up itself.
  view->OnInitialUpdate();
  return view;
}

void GroupView::OnDestroy() {
  stand().OnViewGone();
  NewsListView::OnDestroy();
}

void GroupView::OnSetFocus(HWND before) {
  NewsListView::OnSetFocus(before);
  // The list is not loaded within the focus message; a notice is queued for its group instead.
  if (list_ && !list_->IsUpToDate()) QueueGroupNotice(list_->id());
}

LRESULT GroupView::OnQueryClose(WPARAM, LPARAM) {
  stand().CloseGroup();
  // The answer is false in any case: the request to close ends in closing the group.
  return false;
}

LRESULT GroupView::DoContextMenu(HWND window, POINT screen) {
  const ItemNode* current = CurrentArticle();
  // Beside the rows the menu of the list comes up, whatever is selected. On a row the selection
  // decides, and without one there is no menu.
  if (!RowAtScreen(screen))
    ShowContextMenu(MenuContext::kGroupList, window, screen);
  else if (current)
    ShowContextMenu(current->IsCollapsedHead() ? MenuContext::kGroupThread : MenuContext::kGroupRow, window, screen);
  else if (HasSelection())
    ShowContextMenu(MenuContext::kGroupRows, window, screen);
  return 0;
}

// ---- Its list

void GroupView::ShowList(std::shared_ptr<ItemList> list) {
  // The old list goes first, so that lookups made while the rows are cleared find no list instead
  // of outdated items.
  list_ = nullptr;
  ClearRows();
  list_ = std::move(list);
  changed_ = declined_ = false;
  OnRowsChanged();
}

void GroupView::OnRowsChanged() {
  // This has to be asked before the row count changes. Someone who has scrolled away from the
  // current row is not pulled back to it.
  const bool was_visible = layout_ && layout_->IsRowVisible(current_row());
  SetRowCount(list_ ? list_->CountRows() : 0);
  if (was_visible) ScrollToRow(current_row());
}

bool GroupView::RefreshAfterChange() {
  // Needs a list. True means that there is nothing left to try for now, which includes a failed
  // list and changes that the user has declined.
  if (list_->IsUpToDate() || list_->HasFailed() || declined_) return true;
  // While news is coming in, the rows would never keep still.
  if (!stand().IsInUse() || (GetApp().frame().online_state().fetching_news && list_->IsFreshlyLoaded())) return false;
  // Only a selection of several rows is worth a question; otherwise the list is refreshed unasked.
  const bool asks = SelectionIsMultiple();
  NewsStand& stand = this->stand();
  const bool declines =
      asks && uikit::AlertAsk(m_hWnd, stand.name(), uikit::AlertRequest(text::kGroupHasChanged)) != IDYES;
  // The program may have been ended while a box was up.
  if (!GetApp().IsOpen(&stand)) return true;
  declined_ = declines;
  changed_ = !asks || declined_;
  // The list is tested again, as it may have been taken away while the question was up. The
  // threads keep their order; only OnRefresh sorts them.
  if (!declined_ && list_) RefreshGroupList(*list_, Resort::kNo);
  if (GetApp().IsOpen(&stand)) stand.RefreshStatus();
  return true;
}

ItemDisplay GroupView::RowDisplay(int row) const {
  const ItemNode* item = ItemAtRow(row);
  return {item ? item->message : 0};
}

std::optional<int> GroupView::RowOfDisplay(const ItemDisplay& key) const {
  const ItemNode* item = list_ ? list_->FindItem(key.id) : nullptr;
  return item ? std::optional(list_->RowOf(*item)) : std::nullopt;
}

// ---- The selection

ItemNode* GroupView::CurrentArticle() const {
  return list_ && SelectionIsSingle() ? list_->FindItem(current_key().id) : nullptr;
}

std::vector<ItemNode*> GroupView::ChosenItems() const {
  std::vector<ItemNode*> rows, items;
  if (ItemNode* current = CurrentArticle()) {
    rows = {current};
  } else {
    for (const ItemDisplay& key : SelectedKeys()) rows.push_back(list_->FindItem(key.id));
    // The keys need not come in the order of the list, so the rows are sorted. If the collapsed
    // thread a(b(c)) and the single article z are selected, the result is a, b, c, z.
    std::ranges::sort(rows, {}, [this](const ItemNode* item) { return list_->RowOf(*item); });
  }
  for (ItemNode* item : rows) {
    if (item->IsCollapsedHead())
      items.insert(items.end(), item->thread->items().begin(), item->thread->items().end());
    else
      items.push_back(item);
  }
  return items;
}

// Covers the same articles as ChosenItems but builds no vectors and stops at the first hit. A key
// whose article is no longer in the list counts as a miss.
bool GroupView::AnyChosen(const std::function<bool(const ItemNode&)>& test) const {
  const auto test_row = [&](const ItemNode* row) {
    if (!row || !row->IsCollapsedHead()) return row && test(*row);
    return std::ranges::any_of(row->thread->items(), [&](const ItemNode* item) { return test(*item); });
  };
  if (const ItemNode* current = CurrentArticle()) return test_row(current);
  return AnySelectedKey([&](const ItemDisplay& key) { return test_row(list_->FindItem(key.id)); });
}

ItemWalk GroupView::WalkSelection(ListCommand command) { return WalkArticles(*list_, ChosenItems(), command); }

ItemWalk GroupView::StartSearch(SearchScope scope) {
  if (scope == SearchScope::kSelected) return WalkSelection(ListCommand::kSearch);
  // Without a single selection kFromHere passes null, just as the remaining scope does.
  return WalkArticles(*list_, ItemsFrom(*list_, scope == SearchScope::kFromHere ? CurrentArticle() : nullptr),
                      ListCommand::kSearch);
}

void GroupView::BeginDrag(int row, const RECT& start) {
  if (!IsRowSelected(row)) return;
  // The drag gets a function instead of the articles, so the selection is walked when that is
  // called. The walk ends at the first empty pointer.
  const auto fetch = [this] {
    ItemPtrs items;
    for (const ItemWalk walk = WalkSelection(ListCommand::kCopy); ItemPtr item = walk();) items.push_back(item);
    return items;
  };
  ItemDrag::Start(std::make_shared<ItemDrag>(DragKind::kArticles, fetch), m_hWnd, start);
}

// ---- Opening

void GroupView::OpenCurrent() {
  if (ItemNode* item = CurrentArticle()) OpenItem(*item);
}

void GroupView::ClickAt(int row, int x) {
  ItemNode* item = ItemAtRow(row);
  if (!item) return;
  if (x < kClassColumnEnd) {
    // Clicks go round from interesting to uninteresting to no class and back to interesting. A
    // watched thread becomes interesting. The flag is read from the clicked article, but the whole
    // thread is classified.
    item->thread->Classify(item->Is(ItemNode::kInteresting)     ? ItemNode::kUninteresting
                           : item->Is(ItemNode::kUninteresting) ? 0
                                                                : int{ItemNode::kInteresting});
    GetNewsLists().Announce();
  } else if (x < kThreadColumnEnd && item->IsThreadHead()) {
    SetCollapsed(*item->thread, !item->thread->IsCollapsed());
  } else {
    OpenItem(*item);
  }
}

void GroupView::OpenItem(ItemNode& item) {
  // The order decides. If c is unread in the collapsed thread a(b(c)), c is opened; if all three
  // are read, the thread expands; a read article that is alone in its thread goes on to the lines
  // below.
  if (item.IsCollapsedHead() && item.thread->unread()) return stand().SelectAndOpen(*list_->FirstUnread(&item));
  if (item.IsCollapsedHead() && item.thread->items().size() > 1) return SetCollapsed(*item.thread, false);
  if (item.Is(ItemNode::kPresent))
    stand().OpenArticle(item);
  else
    ArticleRequests(stand(), {.asks_first = true}).RequestOne(item);
}

void GroupView::SetCollapsed(ThreadNode& thread, bool collapsed) {
  list_->SetCollapsed(thread, collapsed);
  // The selected row may just have vanished into the thread, so its head takes over. Expanding
  // hides nothing.
  if (collapsed) SelectOnly(list_->RowOf(thread.head()));
}

}  // namespace mailapp
