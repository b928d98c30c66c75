// How a list is filled: from the group's file, and with the marks of the user's own.
#include <algorithm>
#include <limits>
#include <utility>

#include "core/records/file_transaction.h"
#include "items/score_rules.h"
#include "mailapp/windows/news/articles/item_list.h"
#include "mailapp/windows/news/articles/news_lists.h"
#include "platform/base/clock.h"
#include "store/news/article_record.h"
#include "store/news/group_files.h"
#include "store/news/user_news_file.h"
#include "store/spool/news_spool.h"

namespace mailapp {
namespace {

using store::ArticleRecord;
using store::Found;
using store::UserNewsFile;

// None for an article that was removed for good.
std::optional<ItemNode> ReadArticle(ItemList& list, const ArticleRecord& record) {
  // Both flags are needed: a withdrawn article without kNotWantedAgain still becomes an item.
  if (record.flags() & store::kArticleWithdrawn && record.fragment() & ArticleRecord::kNotWantedAgain)
    return std::nullopt;
  ItemNode item(list, record.message());
  item.sender_id = record.sender();
  item.subject_id = record.subject();
  item.part_set = record.subject_key();
  item.sent = record.date();
  item.thread_time = record.thread_time();
  item.flags =
      std::uint16_t((record.flags() & ItemNode::kStoredFlags) | (list.IsMailingList() ? ItemNode::kOfMailingList : 0));
  // An author of 0 is never taken for the user.
  if (record.author() && record.author() == list.lists().installation().seat) item.state |= ItemNode::kOwn;
  item.references = record.references();
  return item;
}

void AddOnce(std::vector<std::string>& names, const std::string& name) {
  if (std::ranges::find(names, name) == names.end()) names.push_back(name);
}

}  // namespace

// ---- Changes in the file

// A group without a file has the stamp 0.
bool ItemList::HasFileChanged(std::uint32_t& stamp) const {
  const store::GroupFiles::Handle file = lists_.installation().groups->Acquire(id()).value_or(nullptr);
  // The stamp becomes 0, and this counts as a change only if there was a file before.
  if (!file) return std::exchange(stamp, 0) != 0;
  const std::optional<store::GroupFile::Update> update = file->CheckForUpdate(0, 0, stamp);
  if (update && update->changed) file->EndRead();
  return update && update->changed;
}

bool ItemList::IsFreshlyLoaded() const {
  constexpr DWORD kFreshMilliseconds = 40000;
  // The subtraction is unsigned, so it stays right when the tick count wraps round to 0.
  return loaded_ && GetTickCount() - load_tick_ < kFreshMilliseconds;
}

void ItemList::Invalidate() {
  outdated_ = true;
  failed_ = false;
  // A load under way has its own flag, because FinishLoad sets outdated_ from it and would
  // otherwise lose this change.
  if (load_) load_->is_outdated = true;
}

void ItemList::PollChanges() {
  // Compares with a copy of the stamp, so that polling leaves file_stamp_ alone.
  if (std::uint32_t stamp = file_stamp_; IsUpToDate() && HasFileChanged(stamp)) Invalidate();
}

void ItemList::ChangeFile(const std::function<void()>& change) {
  // Polls first, so that a change by another program is noticed before the new stamp is taken
  // below and hides it.
  PollChanges();
  change();
  if (IsUpToDate()) HasFileChanged(file_stamp_);
}

bool ItemList::ChangeTogether(std::span<ItemNode* const> items, const std::function<bool(ItemNode&)>& change) {
  const store::Installation& files = lists_.installation();
  core::FileTransaction transaction({files.news, files.news_spool});
  // Stops at the first change that fails, and then doesn't commit.
  if (transaction && std::ranges::all_of(items, [&](ItemNode* item) { return change(*item); }) && transaction.Commit())
    return true;
  Invalidate();
  return false;
}

// ---- Reading

ItemList::Step ItemList::Update(std::size_t records) { return ReadRecords(records, false); }

bool ItemList::UpdateNow() {
  // Drops a load in portions and begins again from the start of the file.
  load_.reset();
  return ReadRecords(std::numeric_limits<std::size_t>::max(), true) == Step::kDone;
}

// Reads up to `records` records into load_, and continues at its position on the next call. The
// list itself is touched only by FinishLoad, when the end is reached.
ItemList::Step ItemList::ReadRecords(std::size_t records, bool waits) {
  const std::optional<store::GroupFiles::Handle> file = lists_.installation().groups->Acquire(id());
  if (!load_) {
    load_ = std::make_unique<Load>();
    // The stamp is taken before the first record, so a change during the reading shows up as one
    // later.
    if (file) HasFileChanged(file_stamp_);  // The user is told only once of a damaged file.
  }
  // No handle at all is a failure; an empty handle means a group without a file, which loads as an
  // empty list.
  Found found = file ? Found::kNone : Found::kFailed;
  if (file && *file) {
    const core::XFile::LockResult lock = (*file)->BeginRead(waits);
    // load_ is kept, so the next call goes on from the same position.
    if (lock == core::XFile::LockResult::kBusy) return Step::kBusy;
    found = lock == core::XFile::LockResult::kLocked ? Found::kFound : Found::kFailed;
    for (store::StoredRecord stored; found == Found::kFound && records > 0; records--) {
      found = (*file)->NextArticle(load_->position, stored);
      // Too short to hold the fixed fields, so it is passed over, though it still counts towards
      // the portion.
      if (found != Found::kFound || stored.bytes.size() < ArticleRecord::kFixedLength) continue;
      if (std::optional<ItemNode> item = ReadArticle(*this, ArticleRecord(stored.bytes)))
        load_->records.push_back(std::move(*item));
    }
    if (lock == core::XFile::LockResult::kLocked) (*file)->EndRead();
  }
  if (found == Found::kFound) return Step::kMore;
  // Taken out of load_ first, so that after a failure the next call starts afresh.
  const std::unique_ptr<Load> load = std::move(load_);
  failed_ = found != Found::kNone || !FinishLoad(*load);
  return failed_ ? Step::kFailed : Step::kDone;
}

// Merges the records into items_, then rebuilds the threads. Nodes of known articles are reused,
// which lets BuildThreads recognise their old places.
bool ItemList::FinishLoad(Load& load) {
  texts_.Clear();  // Ids of texts are used again.
  ReadGroup();
  bool stored = true;
  {
    const core::FileReadLock lock(*lists_.installation().news);
    items_.reserve(load.records.size());
    for (ItemNode& record : load.records) stored = TakeRecord(std::move(record)) && stored;
    for (auto& [number, item] : items_) {
      // An article no longer in the file loses its presence, but its node remains until
      // BuildThreads has decided whether a thread still needs it as a placeholder.
      if (!item.Is(ItemNode::kVisited)) item.flags &= ~(ItemNode::kPresent | ItemNode::kHasText);
      item.state &= ~ItemNode::kVisited;
      if (item.Is(ItemNode::kRequested)) stored = CheckRequest(item) && stored;
    }
  }
  loaded_ = true;
  load_tick_ = GetTickCount();
  outdated_ = load.is_outdated;
  // `stored` is tested last, so an earlier failure still lets the threads be rebuilt.
  return BuildThreads() && lists_.SaveMarks() && stored;
}

bool ItemList::TakeRecord(ItemNode record) {
  const auto [entry, is_new] = items_.try_emplace(record.message, *this, record.message);
  ItemNode& item = entry->second;
  // Worked out before the old item is overwritten: the article was here with headers only, and now
  // its text has come.
  const bool has_got_body = item.Is(ItemNode::kPresent) && !item.HasText() && record.HasText();
  // The record has no marks or links. The marks are carried over, and the thread and index too,
  // from which BuildThreads notes the former place.
  record.marks = item.marks;
  record.thread = item.thread;
  record.tree_index = item.tree_index;
  item = std::move(record);
  item.state |= ItemNode::kVisited;
  if (!lists_.scores().empty()) lists_.scores().Score(name(), item);
  // A new item gets its stored marks. A known one becomes unread again if its body has just
  // arrived, and otherwise needs nothing stored.
  const bool stored = is_new ? ReadUserState(item) && CheckRequest(item) : !has_got_body || item.SetRead(false, false);
  item.HideRemoved();
  return stored;
}

bool ItemList::ReadUserState(ItemNode& item) {
  UserNewsFile& file = *lists_.installation().user_news;
  const std::optional<std::uint16_t> stored = file.GetState(id(), item.message);
  const std::optional<UserNewsFile::ThreadMark> mark = file.GetThreadMark(item.message);
  const store::Found read_mark = file.FindMark(item.message);
  // The three lookups come before the first assignment, so a failure leaves the marks untouched.
  if (!stored || !mark || read_mark == store::Found::kFailed) return false;
  // Replaces the marks as a whole, so CheckRequest, which sets kRequested, has to run after this.
  item.marks = *stored & ItemNode::kGroupMarks;
  if (*mark == UserNewsFile::kRequested) item.marks |= ItemNode::kThreadRequested;
  if (*mark == UserNewsFile::kKilled) item.marks |= ItemNode::kThreadKilled;
  if (read_mark == store::Found::kFound) item.marks |= ItemNode::kRead;
  return true;
}

// ---- Requests

bool ItemList::CheckRequest(ItemNode& item) {
  using Request = UserNewsFile::Request;
  const std::optional<Request> request = lists_.installation().user_news->CheckRequest(item.message);
  if (!request) return false;
  // Cleared first, so the mark remains only while the request is pending.
  item.marks &= ~ItemNode::kRequested;
  if (request->state == Request::kPending) item.marks |= ItemNode::kRequested;
  if (request->state == Request::kFetched) arrived_.emplace_back(item.message, request->text);
  if (request->state != Request::kMissing) return true;
  AddOnce(unavailable_, request->text);
  // The mark is stored as well, so the result tells whether that worked.
  return item.SetGroupMarks(ItemNode::kUnavailable, ItemNode::kUnavailable);
}

ItemList::RequestResults ItemList::TakeRequestResults() {
  // Both lists are emptied as they are taken, so a result is handed out once.
  RequestResults results{.unavailable = std::exchange(unavailable_, {})};
  // Looked up by number, as the node may have gone since. Articles read meanwhile are left out,
  // and two with the same subject give one entry.
  for (const auto& [number, subject] : std::exchange(arrived_, {}))
    if (const ItemNode* item = FindItem(number); item && item->CountsAsUnread()) AddOnce(results.arrived, subject);
  return results;
}

}  // namespace mailapp
