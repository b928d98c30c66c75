#include "core/records/file_transaction.h"

#include <algorithm>
#include <cassert>
#include <ranges>

#include "core/base/prompts.h"

namespace core {

FileTransaction::FileTransaction(std::initializer_list<IndexedFile*> files) {
  std::vector<IndexedFile*> ordered(files);
  std::ranges::stable_sort(ordered, {}, &IndexedFile::lock_order_);
  for (IndexedFile* file : ordered) {
    std::lock_guard guard(file->lock());
    if (file->transaction_) outer_ = file->transaction_;
  }
  if (!outer_) alerts_.emplace();
  FileTransaction& whole = outer_ ? *outer_ : *this;
  held_ = std::ranges::all_of(ordered, [&](IndexedFile* file) { return whole.Add(file); });
}

FileTransaction::~FileTransaction() {
  if (ended_) return;
  if (outer_) {
    outer_->failed_ = true;
    return;
  }
  Undo();
  Release();
  alerts_.reset();
}

bool FileTransaction::Add(IndexedFile* file) {
  std::unique_lock guard(file->lock());
  if (file->transaction_ == this) return true;
  assert(!file->transaction_);
  file->ReleaseKeptLocks();  // Earlier changes stay, whether or not this transaction commits.
  if (!file->journal_ || file->flags_ & IndexedFile::kExclusive || file->failed_ || !file->BeginWrite()) return false;
  file->transaction_ = this;
  members_.push_back({file, std::move(guard)});
  if (members_.size() == 1) return true;
  std::lock_guard engine(file->cache().lock());  // other threads may be making room in the cache
  DWORD error = file->journal_->Join(*members_.front().file->journal_, file->lock_order_);
  return !error || file->ReportWin32Error(error);
}

bool FileTransaction::Commit() {
  if (ended_) return false;
  ended_ = true;
  if (outer_) {
    if (!held_) outer_->failed_ = true;
    return held_;
  }
  bool stored = held_ && !failed_ && Store();
  if (!stored) Undo();
  const bool released = Release();
  alerts_.reset();
  return released && stored;
}

bool FileTransaction::Store() {
  if (std::ranges::any_of(members_, [](const Member& member) { return member.file->failed_; })) return false;
  if (members_.size() == 1) return members_.front().file->FinishChanges();
  // If one file is synced to disk, all must be.
  const bool commit =
      std::ranges::any_of(members_, [](const Member& member) { return member.file->flags_ & IndexedFile::kCommit; });
  // A spool that is stored names its base's counter. The base counts as changed from then on, so it is stored, too.
  for (Member& member : members_)
    if (member.file->HasChanged()) member.file->CompleteHeader();
  for (Member& member : members_)
    if (member.file->HasChanged() && !member.file->StoreChanges(IndexedFile::kTogether, commit)) return false;
  IndexedFile& first = *members_.front().file;
  if (DWORD error = first.journal_->Empty()) return first.ReportWin32Error(error);
  for (Member& member : members_) member.file->DropJournal();
  return true;
}

void FileTransaction::Undo() {
  if (members_.empty() || !members_.front().file->changing_) return;  // a single file has done it itself
  bool undone = true;
  for (Member& member : members_) undone = member.file->PutBack() && undone;
  // Otherwise the journals stay, and the next lock on one of the files undoes them all.
  if (!undone || members_.front().file->journal_->Empty()) {
    // It couldn't delete a journal that is still open here. Beginning anew closes it.
    for (Member& member : members_) member.file->journal_->Begin(member.file->header_.change_counter());
    return;
  }
  for (Member& member : members_) {
    member.file->DropJournal();
    member.file->RereadHeader();
  }
}

bool FileTransaction::Release() {
  bool done = true;
  for (Member& member : std::views::reverse(members_)) {
    member.file->transaction_ = nullptr;
    done = member.file->EndWrite() && done;
    if (member.file->write_count_ > member.file->kept_writes_) member.file->BeginChanges();
    member.guard.unlock();
  }
  members_.clear();
  return done;
}

}  // namespace core
