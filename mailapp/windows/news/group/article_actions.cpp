/*
 * Carries out commands on the articles that the user has chosen. ApplyToArticles takes them one at
 * a time, which leaves room for actions that ask something; ChangeArticles passes batches to the
 * list within one ChangeFile. Both can be cancelled between steps and announce the marks in any
 * case, so what was done until then is saved and shown.
 */
#include "mailapp/windows/news/group/article_actions.h"

#include <algorithm>
#include <set>
#include <span>

#include "core/base/format.h"
#include "core/base/text.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/shell/lists/list_progress.h"
#include "mailapp/windows/news/group/strings.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "store/admin/site_settings.h"
#include "store/records/id_list.h"
#include "store/rules/rule_tables.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {

void ApplyToArticles(unsigned title, const std::vector<ItemNode*>& items,
                     const std::function<bool(ItemNode&)>& action) {
  {
    // The block takes the progress box away before the windows are told.
    ListProgress progress(GetApp().main_window(), LoadString(title));
    // `done` goes up as the action is called, so in the body it includes that item. After the last
    // one, cancelling is no longer looked at.
    for (std::size_t done = 0; done < items.size() && action(*items[done++]);) {
      progress.SetText(core::FormatRes(text::kProcessingArticles, done, items.size()));
      if (done < items.size() && progress.IsCancelled()) break;
    }
  }
  GetNewsLists().Announce();
}

std::vector<ItemNode*> HeadsOf(const std::vector<ItemNode*>& items) {
  std::vector<ItemNode*> heads;
  std::set<const ThreadNode*> met;
  for (const ItemNode* item : items)
    if (met.insert(item->thread).second) heads.push_back(&item->thread->head());
  return heads;
}

void ChangeArticles(ItemList& list, unsigned title, const std::vector<ItemNode*>& items,
                    const std::function<bool(ItemNode&)>& change) {
  list.ChangeFile([&] {
    ListProgress progress(GetApp().main_window(), LoadString(title));
    const std::span<ItemNode* const> all(items);
    for (std::size_t done = 0; done < all.size();) {
      // The last batch may be smaller. Cancelling is looked at between batches, so it never splits
      // one.
      const auto together = all.subspan(done, std::min(kItemsTogether, all.size() - done));
      if (!list.ChangeTogether(together, change)) break;
      done += together.size();
      progress.SetText(core::FormatRes(text::kProcessingArticles, done, all.size()));
      if (done < all.size() && progress.IsCancelled()) break;
    }
  });
  GetNewsLists().Announce();
}

void KeepArticles(ItemList& list, const std::vector<ItemNode*>& items, bool keep) {
  ChangeArticles(list, keep ? text::kKeepArticlesTitle : text::kCancelKeepTitle, items,
                 [keep](ItemNode& item) { return item.KeepForever(keep); });
}

bool CancelRequestOf(ItemNode& item) {
  return item.Is(ItemNode::kThreadRequested) ? item.thread->CancelRequests() : item.CancelRequest();
}

void OpenNeighbour(NewsStand& stand, const ItemNode& from, Direction direction,
                   const std::vector<std::uint32_t>& skipped) {
  ReleaseSearch(stand);
  const bool is_next = direction == Direction::kNext;
  const ItemNode* item = &from;
  // Steps at least once, so `from` itself is never the result, and goes on until an article isn't
  // in `skipped` or the list ends with null.
  do item = is_next ? from.list().NextArticle(item) : from.list().PrevArticle(item);
  while (item && store::ContainsId(skipped, item->message));
  if (item) return stand.SelectAndOpen(*item);
  uikit::AlertInfoId(GetApp().main_window(), is_next ? text::kNextArticleTitle : text::kPreviousArticleTitle,
                     uikit::AlertRequest(text::kNoMoreArticles));
}

void NoteAnswer(ItemNode& item, ReplyKind kind) {
  // A private answer leaves the thread's class as it is, and there is nothing to announce.
  if (kind == ReplyKind::kPrivateMail) return;
  // In a browsed group a follow-up also requests the thread, with articles yet to come. Classify
  // below serves the other cases too, where nothing is requested.
  if (kind == ReplyKind::kFollowUp && item.list().IsBrowsed()) item.thread->RequestAll();
  item.thread->Classify(ItemNode::kInteresting);
  GetNewsLists().Announce();
}

std::optional<MailingListTarget> MailingListOf(const ItemList& list) {
  if (!list.IsMailingList()) return std::nullopt;
  const store::Installation& files = GetApp().installation();
  MailingListTarget target{.name = std::string(store::MailingListName(list.name()))};
  if (const std::optional<store::MailingList> known = files.rules->FindMailingList(target.name)) {
    target.address = known->name + "@" + known->domain;
    target.is_own = core::EqualsNoCase(known->domain, files.site->values().local_domain);
  }
  return target;
}

}  // namespace mailapp
