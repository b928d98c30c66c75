// How a stand goes from its list of groups to their articles and back.
#include <algorithm>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/stand_frame.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/stand/strings.h"
#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

// Loading a group may show a box, and the program may be ended while that is up. Then the stand is gone, which IsOpen
// tells.
bool NewsStand::ShowGroup(ItemList& list, Reader reader) {
  if (IsFrameMinimized()) BringToFront();
  if (shown_list() == &list) return true;
  const std::shared_ptr<ItemList> held = list.shared_from_this();
  if (!KeepsAccess(list)) return false;
  // A search goes through the view that it began in.
  ReleaseSearch(*this);
  if (reader == Reader::kCloses) CloseReader();
  RefreshGroupList(list, Resort::kYes);
  if (!GetApp().IsOpen(this)) return false;
  if (const std::optional<int> index = IndexOf(list.id())) list_view_->SelectOnly(*index);
  group_view_->ShowList(held);
  SetTitle(list.name());
  static_cast<StandFrame*>(frame())->SwitchView(*group_view_);
  return true;
}

// An administrator may have closed the group to this user since the stand was loaded.
bool NewsStand::KeepsAccess(const ItemList& list) {
  const std::optional<store::NewsGroup> group = FindGroup(list.name());
  if (!group || GroupFilter().Admits(*group)) return true;
  uikit::AlertRequest warning(text::kGroupIsClosed);
  warning.Append(list.name(), uikit::kAlertBlock);
  uikit::AlertWarnId(GetApp().main_window(), text::kNewsTitle, warning);
  if (GetApp().IsOpen(this)) RemoveGroups({list.id()});
  return false;
}

void NewsStand::CloseGroup() {
  if (!shown_list()) return;
  CloseReader();
  if (IsFrameMinimized()) BringToFront();
  group_view_->ShowList(nullptr);
  SetTitle(name());
  static_cast<StandFrame*>(frame())->SwitchView(*list_view_);
  list_view_->ScrollToRow(list_view_->current_row());
}

bool NewsStand::GoToArticle(ItemList& list, std::uint32_t article) {
  if (!ShowGroup(list, Reader::kStays)) return false;
  group_view_->TakeSelection();
  const ItemNode* item = list.FindItem(article);
  group_view_->SelectOnly(item ? list.RowOf(*item) : 0, {item ? article : 0});
  return true;
}

void NewsStand::SelectAndOpen(const ItemNode& article) {
  const std::shared_ptr<ItemList> list = article.list().shared_from_this();
  const std::uint32_t number = article.message;
  if (!GoToArticle(*list, number)) return;
  if (ItemNode* item = list->FindItem(number)) OpenArticle(*item);
}

// ---- Next unread

// An article of another thread is only selected, so that the user sees where the reading goes on.
bool NewsStand::NextUnreadInGroup(std::uint32_t after) {
  ItemList& list = *shown_list();
  const ItemNode* read = list.FindItem(after);
  ItemNode* current = read ? nullptr : list.FindItem(group_view_->current_key().id);
  ItemNode* from = read ? list.NextItem(read) : current;
  const ItemNode* next = from ? list.FirstUnread(from) : nullptr;
  if (!next) return false;
  if (next->thread == (read ? read : current)->thread) {
    SelectAndOpen(*next);
  } else {
    GoToArticle(list, next->message);
    uikit::ActivateViewFocus(*group_view_);
  }
  return true;
}

void NewsStand::SelectGroupRow(int index) {
  CloseGroup();
  list_view_->TakeSelection();
  list_view_->SelectOnly(index);
  uikit::ActivateViewFocus(*list_view_);
}

void NewsStand::NextUnread(std::uint32_t after) {
  ReleaseSearch(*this);
  if (groups_.empty() || (shown_list() && NextUnreadInGroup(after))) return;
  // While a reader is in front, the list behind it isn't read anew.
  if (shown_list() && !shown_list()->IsUpToDate()) {
    const bool is_loaded = RefreshGroupList(*shown_list(), Resort::kNo);
    if (!GetApp().IsOpen(this) || (is_loaded && shown_list() && NextUnreadInGroup(after))) return;
  }
  const int count = int(groups_.size()), start = list_view_->current_row();
  const bool is_open = shown_list();
  if (!is_open && (!RefreshGroupList(*groups_[start], Resort::kYes) || !GetApp().IsOpen(this))) return;

  // The open group comes last again, for what is unread above the current article.
  for (int step = is_open; step < count + is_open; step++) {
    const int index = (start + step) % count;
    ItemList& list = *groups_[index];
    if (list.IsUpToDate() && !list.unread()) continue;
    if (step > 0) return SelectGroupRow(index);
    if (!ShowGroup(list, Reader::kCloses)) return;
    if (const ItemNode* first = list.FirstUnread(nullptr)) GoToArticle(list, first->message);
    return;
  }
  if (is_open) SelectGroupRow(count - 1);
  uikit::AlertInfoId(GetApp().main_window(), text::kNextUnreadArticle, uikit::AlertRequest(text::kAllArticlesRead));
}

}  // namespace mailapp
