// The commands of a group's list of articles.
#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/busy_cursor.h"
#include "mailapp/commands.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/windows/news/group/article_actions.h"
#include "mailapp/windows/news/group/article_requests.h"
#include "mailapp/windows/news/group/group_view.h"
#include "mailapp/windows/news/group/strings.h"
#include "mailapp/windows/news/kill/kill_dialog.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using namespace command;

// Whether the command can do something with the article. Those of the first kind need a single selection.
bool SuitsCurrent(UINT id, const ItemNode& item) {
  // The default serves replies and forwarding, which need the body. Opening and cancelling make do
  // with the article being present.
  switch (id) {
    case kBreakThread:
      return !item.Is(ItemNode::kBroken) && !item.IsThreadHead();
    case kRejoinThread:
      return item.Is(ItemNode::kBroken);
    case kCollapseThread:
      return !item.thread->IsCollapsed();
    case kExpandThread:
      return item.thread->IsCollapsed();
    case kOpenItem:
    case kCancelArticle:
      return item.Is(ItemNode::kPresent);
    case kPreviousItem:
    case kNextItem:
      // Stepping stays enabled at either end of the list; OpenNeighbour deals with finding nothing
      // there.
      return true;
    default:
      return item.HasText();
  }
}

bool SuitsChosen(UINT id, const ItemNode& item) {
  const bool is_present = item.Is(ItemNode::kPresent);
  // The default serves copying, among others. Ending a keep or a request doesn't ask whether the
  // article is present, so a flag can be taken off a placeholder too.
  switch (id) {
    case kMarkRead:
      return is_present && !item.IsRead();
    case kMarkUnread:
      return is_present && item.IsRead();
    case kKeepArticle:
      return is_present && !item.Is(ItemNode::kKept);
    case kCancelKeep:
      return item.Is(ItemNode::kKept);
    case kRequestArticle:
      return IsRequestable(item);
    case kCancelRequest:
      return item.Is(ItemNode::kRequested) || item.Is(ItemNode::kThreadRequested);
    default:
      return is_present;
  }
}

}  // namespace

const MessageMap& GroupView::Commands() {
  // The ranges rely on neighbouring command numbers: kBreakThread to kExpandThread must take in
  // just the four thread commands. A handler of a range gets the number and tells by it which
  // command was meant.
  static const MessageMap map{
      NewsListView::Messages(),
      {
          OnCommandRange(kBreakThread, kRejoinThread, &GroupView::OnBreakOrRejoin),
          OnCommandRange(kCollapseThread, kExpandThread, &GroupView::OnCollapseOrExpand),
          OnUpdateRange(kBreakThread, kExpandThread, &GroupView::OnUpdateCurrent),
          OnCommandRange(kCollapseAllThreads, kExpandAllThreads, &GroupView::OnCollapseOrExpandAll),
          OnUpdateRange(kCollapseAllThreads, kExpandAllThreads, &GroupView::OnUpdateShown),
          OnCommand(kRefreshGroup, &GroupView::OnRefresh),
          OnCommand(kOpenItem, &GroupView::OnOpen),
          OnUpdate(kOpenItem, &GroupView::OnUpdateCurrent),
          OnCommandRange(kMarkRead, kMarkUnread, &GroupView::OnMark),
          OnUpdateRange(kMarkRead, kMarkUnread, &GroupView::OnUpdateChosen),
          OnCommandRange(kClassInteresting, kDeclassify, &GroupView::OnClassify),
          OnCommand(kMarkAllRead, &GroupView::OnMarkAllRead),
          OnUpdate(kMarkAllRead, &GroupView::OnUpdateMarkAllRead),
          OnCommand(kKill, &GroupView::OnKill),
          OnCommandRange(kKeepArticle, kCancelKeep, &GroupView::OnKeep),
          OnCommand(kRequestArticle, &GroupView::OnRequest),
          OnCommand(kCancelRequest, &GroupView::OnCancelRequest),
          OnUpdateRange(kKeepArticle, kCancelRequest, &GroupView::OnUpdateChosen),
          OnCommandRange(kPreviousItem, kNextItem, &GroupView::OnStep),
          OnUpdateRange(kPreviousItem, kNextItem, &GroupView::OnUpdateCurrent),
          OnCommandRange(kReplyOrFollowUp, kReplyByEmail, &GroupView::OnAnswer),
          OnUpdateRange(kReplyOrFollowUp, kReplyByEmail, &GroupView::OnUpdateCurrent),
          OnCommandRange(kCancelArticle, kForwardArticle, &GroupView::OnCancelOrForward),
          OnUpdateRange(kCancelArticle, kForwardArticle, &GroupView::OnUpdateCurrent),
          OnUpdate(ID_EDIT_COPY, &GroupView::OnUpdateChosen),
      }};
  return map;
}

// Disabled when several rows are selected, as CurrentArticle is null then.
void GroupView::OnUpdateCurrent(CCmdUI& ui) {
  const ItemNode* item = CurrentArticle();
  ui.Enable(item && SuitsCurrent(ui.m_nID, *item));
}

void GroupView::OnUpdateChosen(CCmdUI& ui) {
  // One suitable article is enough. With nine read articles and one unread, both Mark Read and
  // Mark Unread are enabled.
  ui.Enable(AnyChosen([&](const ItemNode& item) { return SuitsChosen(ui.m_nID, item); }));
}

// ---- Threads

void GroupView::OnBreakOrRejoin(UINT id) {
  ItemNode* item = CurrentArticle();
  // Tested once more, so that a thread's head is never broken off and an unbroken article never
  // rejoined.
  if (!item || !SuitsCurrent(id, *item)) return;
  id == kBreakThread ? list_->BreakThread(*item) : list_->RejoinThread(*item);
  // Row and key are given separately, because the article may lie within a collapsed thread, whose
  // row is then not its own. The key is copied so that the call works on a value of its own.
  SelectOnly(current_row(), ItemDisplay(current_key()));
}

void GroupView::OnCollapseOrExpand(UINT id) {
  // Any article of the thread will do. Collapsing moves the selection to the head.
  if (const ItemNode* item = CurrentArticle()) SetCollapsed(*item->thread, id == kCollapseThread);
}

void GroupView::OnCollapseOrExpandAll(UINT id) {
  if (id == kExpandAllThreads) return list_->ExpandAll();
  list_->CollapseAll();
  // Collapsing takes rows away, so the current row has to be set afresh.
  SetCurrentRow(current_row());
}

void GroupView::OnRefresh() {
  // Loading can bring up a box during which the view goes away. The list is therefore held here
  // and the stand fetched beforehand, and neither needs the view afterwards.
  const std::shared_ptr<ItemList> list = list_;
  NewsStand& stand = this->stand();
  stand.CloseReader();
  // Without this, a list that counts as up to date would have no reason to load again.
  list->Invalidate();
  RefreshGroupList(*list, Resort::kYes);
  if (!GetApp().IsOpen(&stand)) return;  // The program may have been ended while a box was up.
  // Showing the same list again starts at its first row and clears the flags for changes,
  // including a refusal to see them.
  ShowList(list);
  stand.RefreshStatus();
}

// ---- Marks

void GroupView::OnMark(UINT id) {
  const core::BusyCursor busy;
  // The first failure ends the loop, and articles marked before it stay marked. The lists are told
  // once at the end, even then.
  for (ItemNode* item : ChosenItems())
    if (!item->SetRead(id == kMarkRead, false)) break;
  GetNewsLists().Announce();
}

void GroupView::OnClassify(UINT id) {
  const core::BusyCursor busy;
  const int area = id == kClassInteresting ? ItemNode::kInteresting
                   : id == kDeclassify     ? 0
                                           : int{ItemNode::kUninteresting};
  // A class belongs to a thread, so the command goes by heads. Choosing only b in a(b(c))
  // classifies all three articles.
  for (const ItemNode* head : HeadsOf(ChosenItems()))
    if (!head->thread->Classify(std::uint16_t(area))) break;
  GetNewsLists().Announce();
}

void GroupView::OnUpdateMarkAllRead(CCmdUI& ui) {
  // Disabled with several rows selected, since the command takes in the whole group and not the
  // selection.
  stand().EnableIfShown(ui, list_ && list_->unread() && !SelectionIsMultiple());
}

void GroupView::OnMarkAllRead() {
  // Lives until the method returns, so it covers the question as well as the marking.
  const ListOperation running;
  if (uikit::AlertAsk(m_hWnd, list_->name(), uikit::AlertRequest(text::kMarkAllReadQuestion)) == IDYES)
    list_->MarkAllRead();
}

// The last argument is null when several rows are selected.
void GroupView::OnKill() { KillArticles(m_hWnd, *list_, ChosenItems(), CurrentArticle()); }

void GroupView::OnKeep(UINT id) {
  const bool keep = id == kKeepArticle;
  // Ending a keep takes the same right as keeping; only the title differs.
  if (core::GetUserRights().Check(core::kKeepArticles, keep ? text::kKeepArticlesTitle : text::kCancelKeepTitle))
    KeepArticles(*list_, ChosenItems(), keep);
}

// Made anew for each command and without an answer beforehand, so what the user says about one
// selection doesn't carry over to the next.
void GroupView::OnRequest() { ArticleRequests(stand(), {}).RequestAll(ChosenItems()); }
void GroupView::OnCancelRequest() { ApplyToArticles(text::kCancelRequestsTitle, ChosenItems(), CancelRequestOf); }

// ---- Readers and writers

void GroupView::OnOpen() {
  // Unlike a click on the row, this opens the head of a collapsed thread itself and doesn't look
  // for unread articles or expand it.
  if (ItemNode* item = CurrentArticle()) stand().OpenArticle(*item);
}

void GroupView::OnStep(UINT id) {
  if (const ItemNode* item = CurrentArticle())
    OpenNeighbour(stand(), *item, id == kNextItem ? Direction::kNext : Direction::kPrevious);
  FocusActiveView();
}

void GroupView::OnAnswer(UINT id) {
  const ItemNode* current = CurrentArticle();
  if (!current || !current->HasText()) return;
  // Held, because the list may be loaded anew while the user is being asked or the reply is
  // opened.
  const std::shared_ptr<ItemNode> item = list_->Hold(*current);
  const std::optional<ReplyKind> kind =
      id == kReplyByEmail ? ReplyKind::kPrivateMail
                          : ChooseReplyKind({.is_mailing_list = list_->IsMailingList(),
                                             .author_wants_mail = item->Is(ItemNode::kAuthorWantsMail),
                                             .offers_private = id == kReplyOrFollowUp});
  // Without a kind nothing has been touched yet, neither the search nor the focus.
  if (!kind) return;
  ReleaseSearch(stand());
  if (OpenReply(stand(), {*item}, *kind, MailingListOf(item->list())))
    if (ItemNode* answered = item->list().FindItem(item->message)) NoteAnswer(*answered, *kind);
  FocusActiveView();
}

void GroupView::OnCancelOrForward(UINT id) {
  const ItemNode* current = CurrentArticle();
  if (!current) return;
  // Held for the same reason as in OnAnswer.
  const std::shared_ptr<ItemNode> item = list_->Hold(*current);
  ReleaseSearch(stand());
  id == kCancelArticle ? CancelArticle(stand(), {*item}) : ForwardByMail(stand(), {*item});
  FocusActiveView();
}

}  // namespace mailapp
