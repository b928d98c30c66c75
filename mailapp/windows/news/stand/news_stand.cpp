/*
 * Runs the window of a stand: which of its two views is shown, which list a command applies to,
 * and what happens when articles, marks or files change. list_view_ doubles as the sign that the
 * window exists, so notices arriving before or after its life return early. The group view's list
 * decides between the two views, and ShownView and CurrentList build on that. Lists that turn out
 * to be outdated are queued with the main frame and come back later through ListsChanged. Choosing
 * groups and moving between articles are done elsewhere in the class.
 */
#include "mailapp/windows/news/stand/news_stand.h"

#include <algorithm>

#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/boxes/import_dialogs.h"
#include "mailapp/windows/boxes/settings_sheet.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/group/listed_article.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/stand_frame.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/stand/strings.h"
#include "mailapp/windows/readers/open_reader.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

const MessageMap& NewsStand::Messages() {
  using namespace command;
  // Built once and shared by all stands. Commands it doesn't name go to DocStand.
  static const MessageMap map{DocStand::Messages(),
                              {
                                  OnCommand(kAlterNewsstand, &NewsStand::OnAlter),
                                  OnCommand(kWindowProperties, &NewsStand::OnAlter),
                                  OnCommand(kImport, &NewsStand::OnImport),
                                  OnCommand(kOpenNewsgroup, &NewsStand::OnOpenGroup),
                                  OnUpdate(kOpenNewsgroup, &NewsStand::OnUpdateOpenGroup),
                                  OnCommand(kCloseNewsgroup, &NewsStand::CloseGroup),
                                  OnUpdate(kCloseNewsgroup, &NewsStand::OnUpdateCloseGroup),
                                  OnCommand(kToggleNewsgroup, &NewsStand::OnToggleGroup),
                                  OnUpdate(kToggleNewsgroup, &NewsStand::OnUpdateToggleGroup),
                                  OnCommand(kNextUnread, &NewsStand::OnNextUnread),
                                  OnUpdate(kNextUnread, &NewsStand::OnUpdateNextUnread),
                                  OnCommand(kSearchItems, &NewsStand::OnSearch),
                                  OnCommand(kStartNewsThread, &NewsStand::OnNewThread),
                                  OnUpdate(kStartNewsThread, &NewsStand::OnUpdateNewThread),
                              }};
  return map;
}

void QueueGroupNotice(std::uint32_t group) { GetApp().frame().QueueNewsNotice(group); }

// ---- Its window

void NewsStand::OnFirstUpdate(StandView& view) {
  // Set first, because RefreshStatus below does nothing without it.
  list_view_ = &view;
  group_view_ = GroupView::CreateIn(*frame(), *this);
  frame()->SetPositionKey(section(), name(), "Position", FrameKid::Keep::kDesk);
  RefreshStatus();
}

void NewsStand::OnCloseDocument() {
  // A stand that is being removed gives up its groups before SyncReaders, so that the base no
  // longer counts them as read here. One that merely closes keeps them. The view is told because
  // its rows stand for entries of groups_.
  if (IsShut()) {
    groups_.clear();
    SyncReaders();
    if (list_view_) list_view_->OnGroupsChanged();
  }
  DocStand::OnCloseDocument();
}

ItemList* NewsStand::shown_list() const { return group_view_ ? group_view_->list() : nullptr; }

ItemListView& NewsStand::ShownView() const {
  // Needs an open window, as list_view_ isn't checked. Callers test it first.
  return shown_list() ? static_cast<ItemListView&>(*group_view_) : *list_view_;
}

ItemList* NewsStand::CurrentList() const {
  if (shown_list()) return shown_list();
  // A row number is also an index into groups_. With several rows selected, or none, there is no
  // current list.
  return list_view_ && list_view_->SelectionIsSingle() ? groups_[list_view_->current_row()].get() : nullptr;
}

std::string NewsStand::CurrentGroupName() const { return shown_list() ? shown_list()->name() : std::string(); }

void NewsStand::RefreshStatus() {
  if (list_view_ && frame()) static_cast<StandFrame*>(frame())->UpdateStatus();
}

bool NewsStand::IsListShown(const ItemList& list) {
  // All stands are searched, as they share lists. An article in a reader counts even while its
  // stand is back at the list of groups.
  return std::ranges::any_of(GetApp().Documents<NewsStand>(), [&](const NewsStand* stand) {
    const DocOff* reader = NewsReaderOf(*stand);
    const auto* article = reader ? static_cast<const ListedArticle*>(ArticleOfReader(*reader)) : nullptr;
    return stand->shown_list() == &list || (article && &article->list() == &list);
  });
}

// ---- Changes

void NewsStand::OnMarksChanged() {
  // Lists report to every stand, also to one whose window isn't there yet or has gone.
  if (!list_view_) return;
  ShownView().Invalidate(false);
  ShowRequestMarks(*this);
  RefreshStatus();
}

void NewsStand::OnRowsChanged(const ItemList& list) {
  if (!list_view_) return;
  if (shown_list() == &list) group_view_->OnRowsChanged();
  if (!shown_list()) list_view_->FindRow({list.id()});
  ShowRequestMarks(*this);
  RefreshStatus();
}

std::uint32_t NewsStand::ListsChanged() {
  if (!list_view_) return 0;
  // The group's number goes back to the queue when the view can't refresh now. The list of groups
  // needs only repainting, so it never has anything left over.
  if (shown_list()) return group_view_->RefreshAfterChange() ? 0 : shown_list()->id();
  list_view_->Invalidate(false);
  return 0;
}

// ---- Its articles

DocOff* NewsStand::OpenArticle(ItemNode& article, bool headers_shown) {
  // The node is refreshed before its state is tested, since the article may have gone from the
  // file after the list was read. A failed refresh ends quietly here, a missing article with a
  // warning.
  if (!article.Refresh()) return nullptr;
  if (!article.Is(ItemNode::kPresent)) {
    ArticleExpired(article.list());
    return nullptr;
  }
  return OpenNewsReader(*this, std::make_unique<ListedArticle>(*this, article), headers_shown);
}

void NewsStand::ArticleExpired(ItemList& list) {
  // The list is marked outdated and queued before the box comes up, so the reload is already
  // arranged while the user reads the warning.
  list.Invalidate();
  QueueGroupNotice(list.id());
  uikit::AlertWarnId(GetApp().main_window(), text::kNewsTitle, uikit::AlertRequest(text::kArticleExpired));
}

void NewsStand::CloseReader() {
  ReleaseSearch(*this);
  // SendMessage returns only after the reader has handled WM_CLOSE, so callers such as
  // RemoveGroups go on when that is done. A posted message would arrive too late for them.
  if (const DocOff* reader = NewsReaderOf(*this); reader && reader->frame()) reader->frame()->SendMessage(WM_CLOSE);
}

void NewsStand::ReaderClosed(std::shared_ptr<ItemList> list, std::uint32_t article) {
  // Nothing is reloaded or offered while the program is ending.
  if (!list_view_ || !GetApp().IsRunning()) return;
  if (!list->IsUpToDate()) QueueGroupNotice(list->id());
  // The function holds the list by shared pointer and the article by number, so both stay usable
  // until the user answers, even if the list is reloaded.
  if (IsSearchOwner(this)) ShownView().OfferSearchAgain([this, list, article] { GoToArticle(*list, article); });
}

void NewsStand::NewThread(const std::string& file) {
  const ItemList* list = CurrentList();
  // The current list decides the kind of message: a mailing list gets a message to its target, a
  // newsgroup an article. Without a current list the article starts with no group.
  if (const std::optional<MailingListTarget> target = list ? MailingListOf(*list) : std::nullopt)
    OpenNewListMessage(*this, *target, file);
  else
    OpenNewArticle(*this, list ? list->name() : std::string(), file);
}

// ---- Commands

void NewsStand::OnAlter() {
  // The search is released first, because after the sheet the stand may no longer exist. For the
  // same reason nothing may follow the sheet.
  ReleaseSearch(*this);
  RunNewsstandSheet(*this);  // It may shut the stand.
}

void NewsStand::OnOpenGroup() {
  if (ItemList* list = CurrentList()) ShowGroup(*list, Reader::kCloses);
}

void NewsStand::OnUpdateToggleGroup(CCmdUI& ui) {
  ui.SetText(LoadString(shown_list() ? text::kCloseGroupButton : text::kOpenGroupButton));
  EnableIfShown(ui, CurrentList());
}

// list_view_ is tested first, because ShownView relies on it.
void NewsStand::OnUpdateNextUnread(CCmdUI& ui) { EnableIfShown(ui, list_view_ && ShownView().SelectionIsSingle()); }

void NewsStand::OnSearch() { SearchItems(ShownView()); }

void NewsStand::OnImport() { ImportNews(*this); }

}  // namespace mailapp
