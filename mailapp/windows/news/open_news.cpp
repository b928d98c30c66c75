/*
 * Holds the one NewsSession that lives from StartNews to StopNews, and passes requests from the
 * rest of the program to the stands and their lists. Stands are looked up in the application each
 * time, not remembered here. In idle time the session loads outdated lists in small steps, and
 * purges when there is nothing to load. Change notices go through ShowNewsChanges, which polls the
 * lists first, then has the stands show them, and hands back the groups that must wait.
 * GetNewsLists uses the session unchecked, so it may be called only during that life.
 */
#include "mailapp/windows/news/open_news.h"

#include <algorithm>

#include "core/app/idle_task.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/lists/operation_list.h"
#include "mailapp/windows/news/news_session.h"
#include "mailapp/windows/news/stand/news_stand.h"
#include "mailapp/windows/news/stand/stand_frame.h"
#include "mailapp/windows/news/stand/stand_view.h"
#include "mailapp/windows/news/subscriptions/subscriptions.h"
#include "mailapp/windows/news/subscriptions/subscriptions_dialog.h"
#include "mailapp/windows/readers/open_reader.h"
#include "store/news/news_base.h"
#include "store/news/user_news_file.h"

namespace mailapp {
namespace {

constexpr DWORD kQuietMilliseconds = 3000;
// Limits one idle call, so that the user's input gets its turn between two steps.
constexpr std::size_t kRecordsPerStep = 500;

std::vector<NewsStand*> Stands() { return GetApp().Documents<NewsStand>(); }

// After a read error, a group may be in a stand that doesn't show it.
bool AreGroupsKnown() { return std::ranges::none_of(Stands(), &NewsStand::LacksGroups); }

class NewsSession {
 public:
  explicit NewsSession(const items::ScoreRules& scores) : lists(GetApp().installation(), scores) {
    // Both callbacks go to all stands, because a group can be in several. They look the stands up
    // when called and so keep no pointer to a closed one.
    lists.on_marks_changed = [] {
      for (NewsStand* stand : Stands()) stand->OnMarksChanged();
    };
    lists.on_rows_changed = [](ItemList& list) {
      for (NewsStand* stand : Stands()) stand->OnRowsChanged(list);
    };
  }

  NewsLists lists;

 private:
  // A list that is being read is loaded by its window. While news is coming in, one whose counts are known can wait
  // until the user pauses.
  static ItemList* NextCountList(bool is_quiet) {
    // For example, after one second of idling during a fetch, a loaded but outdated list is passed
    // over, while one never loaded is still picked.
    const bool reloads = is_quiet || !GetApp().frame().online_state().fetching_news;
    for (const NewsStand* stand : Stands()) {
      if (stand->IsFrameMinimized()) continue;
      for (const std::shared_ptr<ItemList>& list : stand->groups())
        if (!list->IsUpToDate() && (reloads || !list->IsLoaded()) && !NewsStand::IsListShown(*list)) return list.get();
    }
    return nullptr;
  }

  // False means that nothing was done or that the list was busy. A failed step returns true like a
  // successful one, and later calls then go on to the purge.
  bool OnIdle(DWORD idle) {
    if (!GetApp().IsRunning() || ListOperation::IsRunning()) return false;
    const bool is_quiet = idle >= kQuietMilliseconds;
    ItemList* list = loads_ ? NextCountList(is_quiet) : nullptr;
    // Purging comes last: only with no list to load and after the full quiet time.
    if (!list) return is_quiet && lists.installation().user_news->PurgeStep();
    const ItemList::Step step = list->Update(kRecordsPerStep);
    // Once false, this stays false for the session, because no later call reaches Update.
    loads_ = step != ItemList::Step::kFailed;
    return step != ItemList::Step::kBusy;
  }

  bool loads_ = true;  // After a failure, lists are loaded only when the user opens them.
  // Declared last, so it is destroyed first and can't call OnIdle on lists that are already gone.
  core::IdleTask loader_{[this](DWORD idle) { return OnIdle(idle); }};
};

std::unique_ptr<NewsSession> session;

}  // namespace

NewsLists& GetNewsLists() { return session->lists; }

// ---- Start and end

void StartNews(const items::ScoreRules& scores) { session = std::make_unique<NewsSession>(scores); }
void StopNews() { session.reset(); }

void SyncReaders() {
  // With a group missing after a read error, the set below would be too small, and the base would
  // take the user for no longer reading it.
  if (!AreGroupsKnown()) return;
  std::set<std::uint32_t> groups;
  for (const NewsStand* stand : Stands())
    for (const std::shared_ptr<ItemList>& list : stand->groups()) groups.insert(list->id());
  // The base has told the user of a failure, and the next start tries again.
  const store::Installation& files = GetApp().installation();
  const auto left = files.news->SyncReaders(GetApp().seat(), {groups.begin(), groups.end()});
  if (left && !left->empty()) (void)files.user_news->ReleaseKills(*left);
}

void CheckUnplacedSubscriptions() {
  SyncReaders();
  // Asked again because SyncReaders returns silently when groups are missing, and the offer must
  // not rest on an incomplete picture.
  if (AreGroupsKnown()) OfferToUnsubscribe(GetApp().main_window());
}

// ---- Stands

DocStand* OpenNewsStand(const std::string& name) {
  auto* stand = new NewsStand(name);
  // The groups come before the frame, so the views find them when they are created. A read error
  // here doesn't keep the stand from opening; it shows what was loaded.
  stand->LoadGroups();
  return GetApp().OpenFrame(stand, DocTemplate::Of<StandFrame, StandView>(kNewsStandWindow)) ? stand : nullptr;
}

std::vector<DocStand*> OpenNewsStands() {
  const std::vector<NewsStand*> stands = Stands();
  return {stands.begin(), stands.end()};
}

void AddGroupsToStand(DocStand& stand, const std::vector<std::string>& groups) {
  static_cast<NewsStand&>(stand).AddGroups(groups);
}

bool OpenNewsgroup(const std::string& name) { return NewsStand::OpenGroup(name); }

void ConfigureNewsgroups(HWND owner) {
  SubscriptionsDialog(owner).DoModal();
  GetNewsLists().ForEach(&ItemList::ReadGroup);
}

// ---- Changes in the files

std::vector<std::uint32_t> ShowNewsChanges(const std::set<std::uint32_t>& groups) {
  if (ListOperation::IsRunning()) return {groups.begin(), groups.end()};
  // Each list is polled once, before any stand draws, even if several stands share it. {7, 9}
  // polls two lists, {0} polls them all.
  GetNewsLists().ForEach([&](ItemList& list) {
    if (groups.empty() || groups.contains(0) || groups.contains(list.id())) list.PollChanges();
  });
  std::vector<std::uint32_t> left;
  for (NewsStand* stand : Stands()) {
    // The pointers were collected before the loop, and showing changes may close a stand, so each
    // is checked before use and again after ListsChanged.
    if (const std::uint32_t group = GetApp().IsOpen(stand) ? stand->ListsChanged() : 0) left.push_back(group);
    if (GetApp().IsOpen(stand)) ShowArrivedBody(*stand);
  }
  return left;
}

void NotifyGroupsChanged(const std::vector<std::string>& groups) {
  for (const std::string& name : groups)
    if (const std::optional<store::NewsGroup> group = FindGroup(name)) QueueGroupNotice(group->number);
}

}  // namespace mailapp
