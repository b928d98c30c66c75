/*
 * Passes each call about a group's articles on to that group's file, which it takes from a list of
 * open files or opens first. The list runs from the file used last to the one unused longest, and
 * files nobody needs are closed from its far end. An empty result means failure, while a null
 * handle means that there is no such group or file, which changes other than adding treat as done.
 * The base's lock is taken before the list's mutex.
 */
#include "store/news/group_files.h"

#include <algorithm>

namespace store {

namespace {

// This is a target and not a hard limit: files that are busy stay in the list, however many they
// are.
constexpr std::size_t kMostFiles = 4;

// A file that is part of an open transaction is busy, even if nobody holds it any more.
bool IsIdle(const GroupFiles::Handle& file) {
  // The list itself holds one reference, so any above that belongs to a caller.
  if (file.use_count() > 1) return false;
  // The caller has the list's mutex, so this must not wait: whoever holds the file counts as using
  // it.
  std::unique_lock guard(file->lock(), std::try_to_lock);
  return guard && !file->HoldsLock();
}

}  // namespace

// Starts at the file unused longest. Erasing yields the element behind the erased one, so the next
// decrement reaches the file before it and none is skipped.
void GroupFiles::MakeRoom(std::size_t most) {
  for (auto file = files_.end(); files_.size() > most && file != files_.begin();)
    if (IsIdle(*--file)) file = files_.erase(file);
}

void GroupFiles::CloseIdle() {
  std::lock_guard guard(mutex_);
  MakeRoom(0);
}

std::size_t GroupFiles::count() const {
  std::lock_guard guard(mutex_);
  return files_.size();
}

std::optional<GroupFiles::Handle> GroupFiles::Acquire(std::uint32_t number, bool create) {
  FileReadLock base_lock(base_);
  if (!base_lock) return std::nullopt;
  std::lock_guard guard(mutex_);
  auto known = std::ranges::find(files_, number, [](const Handle& file) { return file->number(); });
  if (known != files_.end()) {
    files_.splice(files_.begin(), files_, known);
    return files_.front();
  }
  NewsGroup group;
  Found found = base_.FindGroup(number, group);
  if (found != Found::kFound) return found == Found::kNone ? std::optional<Handle>(nullptr) : std::nullopt;
  auto file = std::make_shared<GroupFile>(base_, group, folder_, engine_);
  found = file->OpenOrCreate(create);
  if (found != Found::kFound) return found == Found::kNone ? std::optional<Handle>(nullptr) : std::nullopt;
  files_.push_front(file);
  // The new file can't be closed here, because the local handle raises its use count to 2.
  MakeRoom(kMostFiles);
  return file;
}

// ---- For the spool

Found GroupFiles::FindGroup(std::string_view name, Group& group) {
  NewsGroup known;
  Found found = base_.FindGroup(name, known);
  group = {.number = known.number,
           .is_wanted = (known.flags & NewsGroup::kSubscribed) != 0,
           .keeps_articles = (known.flags & NewsGroup::kAutoKeep) != 0};
  return found;
}

bool GroupFiles::AddMailingList(std::string_view name) {
  constexpr std::uint32_t kKeepPeriod = 30 * 86400;  // Its letters are on no server.
  return base_.StoreGroup({.name = name, .flags = NewsGroup::kSubscribed, .keep_period = kKeepPeriod}).has_value();
}

bool GroupFiles::AddArticle(std::uint32_t group, const Article& article) {
  std::optional<Handle> file = Acquire(group, true);
  return file && *file && (*file)->AddArticle(article);
}

bool GroupFiles::Change(std::uint32_t group, const std::function<bool(GroupFile&)>& change) {
  std::optional<Handle> file = Acquire(group);
  return file && (!*file || change(**file));
}

bool GroupFiles::RemoveArticle(std::uint32_t group, std::uint32_t message) {
  return Change(group, [&](GroupFile& file) { return file.RemoveArticle(message); });
}

bool GroupFiles::WithdrawArticle(std::uint32_t group, std::uint32_t message, bool for_good) {
  return Change(group, [&](GroupFile& file) { return file.WithdrawArticle(message, for_good); });
}

bool GroupFiles::KeepArticle(std::uint32_t group, std::uint32_t message, bool keep) {
  return Change(group, [&](GroupFile& file) { return file.KeepArticle(message, keep); });
}

bool GroupFiles::MarkStored(std::uint32_t group, std::uint32_t message, TimeValue time) {
  return Change(group, [&](GroupFile& file) { return file.MarkStored(message, time); });
}

std::optional<std::vector<FragmentCopy>> GroupFiles::CollectPartSet(std::uint32_t group, std::uint32_t set) {
  std::optional<Handle> file = Acquire(group);
  if (!file) return std::nullopt;
  return *file ? (*file)->CollectPartSet(set) : std::vector<FragmentCopy>();
}

}  // namespace store
