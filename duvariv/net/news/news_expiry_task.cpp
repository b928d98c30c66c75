/*
 * Deletes outdated articles group by group on a thread of its own. Start() wakes Run(), which
 * walks the listed groups through ExpireAll() and ExpireGroup() and shows the outcome in the
 * status line. Start() and Run() change is_wanted_ under lock(), so that a request during a pass
 * isn't lost. Cancel() only sets a flag, which the loops look at between groups and between
 * transactions.
 */
#include "duvariv/net/news/news_expiry_task.h"

#include "core/app/inter_app.h"
#include "core/records/file_transaction.h"
#include "duvariv/net/news/strings.h"
#include "platform/base/resources.h"
#include "store/news/group_files.h"
#include "store/news/news_base.h"
#include "store/spool/news_spool.h"

namespace duvariv {

using namespace store;

namespace {

constexpr std::uint32_t kArticlesPerTransaction = 200;

}  // namespace

NewsExpiryTask::NewsExpiryTask(const Installation& home, Reporter& reporter)
    : home_(home), reporter_(reporter), status_(reporter, Service::kExpiry, "") {
  SetName("[CONFNEWS]");
}

void NewsExpiryTask::Start() {
  std::lock_guard guard(lock());
  is_wanted_ = is_busy_ = true;
  is_cancelled_ = false;
  Wake();
}

void NewsExpiryTask::Cancel() { is_cancelled_ = true; }

void NewsExpiryTask::Run() {
  {
    std::lock_guard guard(lock());
    ClearPending();
    if (!std::exchange(is_wanted_, false)) return;
  }
  const NotedAlerts noted;
  status_.SetActivity(ServiceStatus::Activity::kWorking);
  reporter_.Notify([](InterApp& other) { other.Post(kOtherNewsBegins); });
  if (ExpireAll())
    status_.Succeed();
  else
    status_.Fail(LoadString(text::kNewsStoreFailure));
  home_.groups->CloseIdle();
  reporter_.Warn(GetName(), noted);
  reporter_.Notify([](InterApp& other) { other.EndNews(kOtherNewsEnds); });
  std::lock_guard guard(lock());
  // A Start() during the pass has set is_wanted_ again; then the task stays busy until the next
  // pass is over.
  is_busy_ = is_wanted_;
  status_.SetActivity(ServiceStatus::Activity::kIdle);
}

// A group that fails doesn't keep the others from expiring.
bool NewsExpiryTask::ExpireAll() {
  NewsGroup group;
  Found found = Found::kNone;
  bool is_sound = true;
  // The group is the cursor as well: its number tells where to go on. ExpireGroup() stands before
  // the && so that it runs even after an earlier failure.
  while (!ShallEnd() && (found = home_.news->FindNextListedGroup(group.number, group)) == Found::kFound)
    is_sound = ExpireGroup(group) && is_sound;
  return is_sound && found != Found::kFailed;
}

bool NewsExpiryTask::ExpireGroup(const NewsGroup& group) {
  const std::optional<GroupFiles::Handle> handle = home_.groups->Acquire(group.number);
  if (!handle) return false;
  GroupFile* const file = handle->get();
  std::optional<std::uint32_t> expired = file ? file->FindExpired(group.keep_period) : 0;
  // An empty optional compares less than 0, so a failed search ends the loop too and is told apart
  // below. With 450 outdated articles the transactions take 200, 200 and 50.
  while (expired > 0u && !ShallEnd()) {
    FileTransaction transaction({home_.news, home_.news_spool, file});
    std::uint32_t count = 0;
    for (; (expired = file->FindExpired(group.keep_period)) > 0u && count < kArticlesPerTransaction; ++count)
      if (!file->RemoveArticle(*expired)) return false;
    if (!transaction.Commit()) return false;
    status_.CountDone(count);
    reporter_.Notify([number = group.number](InterApp& other) { other.PostGroupChanged(number); });
  }
  if (!expired || !(group.flags & NewsGroup::kListed)) return expired.has_value();

  // A group that nobody subscribes to any more leaves the list with its last article.
  const std::optional<std::uint32_t> left = file ? file->CountArticles() : 0;
  // A group without a file counts as empty here and leaves the list too.
  return left && (*left > 0 || home_.news->SetGroupFlags(group.number, NewsGroup::kListed, 0));
}

}  // namespace duvariv
