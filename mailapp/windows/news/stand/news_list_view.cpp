/*
 * Carries out what the two lists of a stand share: refreshing a group's list, walking over chosen
 * articles, and opening or starting articles through the stand. Between two steps of a command a
 * list may be reloaded, so articles are remembered by message number and looked up again when
 * their turn comes. Shared pointers keep the list itself alive meanwhile. A derived view supplies
 * WalkSelection, and CollectSelection wraps its walk for the commands of all lists.
 */
#include "mailapp/windows/news/stand/news_list_view.h"

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "mailapp/commands.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/shell/lists/item_printer.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/strings.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

void ReportRequests(const std::vector<std::string>& subjects, unsigned title_of_one, unsigned title_of_several) {
  constexpr std::size_t kMostNamed = 5;
  if (subjects.empty()) return;
  // Seven subjects give five lines and "...", while exactly five give no dots. The title still
  // gets the full number.
  std::vector<std::string> lines(subjects.begin(), subjects.begin() + std::min(subjects.size(), kMostNamed));
  if (subjects.size() > kMostNamed) lines.push_back("...");
  uikit::AlertInfo(GetApp().main_window(),
                   core::FormatRes(subjects.size() == 1 ? title_of_one : title_of_several, subjects.size()),
                   uikit::AlertRequest(lines, uikit::kAlertBlock));
}

// A held item can outlast its node in the list, so the node is looked up anew by number. Null when
// the list no longer has it.
ItemNode* LiveItem(const ItemPtr& held) { return static_cast<ItemNode&>(*held).list().FindItem(held->message); }

}  // namespace

bool RefreshGroupList(ItemList& list, Resort resort) {
  const std::shared_ptr<ItemList> held = list.shared_from_this();  // Its window may close while a box is up.
  bool is_loaded = true;
  {
    // The busy cursor ends with this block, before any box comes up.
    const core::BusyCursor busy;
    // Polling comes first, so that IsUpToDate already takes new changes in the file into account.
    list.PollChanges();
    if (!list.IsUpToDate()) is_loaded = list.UpdateNow();
    if (resort == Resort::kYes) list.Resort();
  }
  if (!is_loaded)
    uikit::AlertWarnId(GetApp().main_window(), text::kNewsTitle, uikit::AlertRequest(text::kArticleNotIdentified));
  // Only a refresh with resorting takes the results. Otherwise they aren't asked for, and nothing
  // is reported here.
  if (resort == Resort::kYes) {
    const ItemList::RequestResults results = list.TakeRequestResults();
    ReportRequests(results.arrived, text::kRequestedArticleArrived, text::kRequestedArticlesArrived);
    ReportRequests(results.unavailable, text::kRequestedArticleMissing, text::kRequestedArticlesMissing);
  }
  return is_loaded;
}

ItemWalk WalkArticles(ItemList& list, const std::vector<ItemNode*>& items, ListCommand command) {
  std::vector<std::uint32_t> numbers;
  for (const ItemNode* item : items) numbers.push_back(item->message);
  // Each call returns the next usable article, and null after the last. With numbers 4, 8 and 9,
  // of which 8 has gone, the calls give 4, 9 and null. The function owns the list and its place in
  // it, so it can run after the caller's vector has gone.
  return [list = list.shared_from_this(), numbers = std::move(numbers), command, next = std::size_t{0}]() mutable {
    while (next < numbers.size()) {
      const ItemNode* item = list->FindItem(numbers[next++]);
      // Searching also accepts present articles without a text; every other command needs the
      // text.
      if (item && item->Is(ItemNode::kPresent) && (item->HasText() || command == ListCommand::kSearch))
        return ItemPtr(list->Hold(*item));
    }
    return ItemPtr();
  };
}

std::vector<ItemNode*> ItemsFrom(ItemList& list, ItemNode* first) {
  std::vector<ItemNode*> items;
  // NextItem(nullptr) gives the first item, so an empty list yields an empty vector.
  for (ItemNode* item = first ? first : list.NextItem(nullptr); item; item = list.NextItem(item)) items.push_back(item);
  return items;
}

const MessageMap& NewsListView::Messages() {
  // The map is built at the first call and then shared by all views of this class. Messages it
  // doesn't name fall to those of ItemListView.
  static const MessageMap map{ItemListView::Messages(),
                              {
                                  On(WM_CHAR, &NewsListView::OnChar),
                                  OnRegistered(DragDropMessage(), &NewsListView::OnDragDrop),
                                  OnCommand(command::kInsertFile, &NewsListView::OnInsertFile),
                                  OnUpdate(command::kInsertFile, &NewsListView::OnUpdateShown),
                              }};
  return map;
}

NewsStand& NewsListView::stand() const { return static_cast<NewsStand&>(place()); }

// ---- For the commands of all lists

std::unique_ptr<OperationList> NewsListView::CollectSelection(ListCommand command) {
  ItemWalk walk = WalkSelection(command);
  // An empty walk means that the user declined, and becomes null instead of an empty operation.
  return walk ? std::make_unique<OperationList>(std::move(walk), kManyToPrint) : nullptr;
}

ItemPtrs NewsListView::CollectParts(const ItemPtr& held) {
  ItemPtrs parts;
  // An article that has gone and parts that can't be collected both give an empty result.
  if (ItemNode* item = LiveItem(held))
    for (const ItemNode* part : item->CollectParts().value_or(std::vector<ItemNode*>()))
      parts.push_back(item->list().Hold(*part));
  return parts;
}

bool NewsListView::IsUnread(const items::StoredItem& item) const {
  return static_cast<const ItemNode&>(item).CountsAsUnread();
}

CView* NewsListView::OpenFound(const ItemPtr& held, bool with_header) {
  ItemNode* item = LiveItem(held);
  // Null covers an article that has gone as well as one that OpenArticle couldn't show.
  const DocOff* reader = item ? stand().OpenArticle(*item, with_header) : nullptr;
  return reader && reader->frame() ? reader->frame()->GetActiveView() : nullptr;
}

// ---- Its own

void NewsListView::OnChar(UINT character, UINT, UINT) {
  // With several rows selected, the space bar does nothing here.
  if (character == ' ' && SelectionIsSingle()) stand().NextUnread();
}

void NewsListView::OnInsertFile() {
  if (const std::optional<std::string> path = AskInsertFile(LoadString(text::kNewThreadTitle), stand()))
    stand().NewThread(*path);
}

LRESULT NewsListView::OnDragDrop(WPARAM kind, LPARAM lparam) {
  DragData* drag = DragData::FromMessage(lparam);
  // Only a drag of a single file starts an article. The base class gets the message in either
  // case.
  if (const std::optional<std::string> path = drag ? drag->GetSingleFile() : std::nullopt) stand().NewThread(*path);
  return ItemListView::OnDragDrop(kind, lparam);
}

}  // namespace mailapp
