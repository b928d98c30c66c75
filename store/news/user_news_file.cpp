/*
 * Stores one user's marks purely as keys of an indexed file, so that setting a mark adds a key,
 * clearing it deletes one and reading it is a seek. Where the part in front of the article's
 * number is unknown, FindArticleKey finds the whole key from the rest. The file carries the
 * creation time and change counter of its news base, and opening fails unless they fit that base.
 * Kills and requests count in the base too, so the release methods take them back there. Methods
 * that need both files lock the base first and this file second.
 */
#include "store/news/user_news_file.h"

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "platform/base/resources.h"
#include "store/news/article.h"
#include "store/news/strings.h"
#include "store/records/packed_key.h"

namespace store {

namespace {

constexpr unsigned kMarked = 2, kStates = 3, kRequests = 4, kThreadMarks = 5, kIndexCount = 6;
constexpr std::size_t kTextLength = 40;
constexpr std::uint16_t kFormat = 3, kSecondFormat = 5;
constexpr std::uint16_t kDamaged = 0;  // instead of kFormat

struct KeyShape {
  std::size_t length, article;  // where the article's number stands
};
// Looked up by index number, so the two empty entries only fill the places below kMarked. The
// shape {44, 40} is 40 bytes of text with the 4-byte number behind them.
constexpr KeyShape kShapes[kIndexCount] = {{}, {}, {4, 0}, {10, 2}, {44, 40}, {6, 2}};

std::uint32_t ArticleOf(unsigned index, const std::string& key) {
  return LoadLittle<std::uint32_t>(&key[kShapes[index].article]);
}

// The text ends at its first zero byte or after 39 bytes, and resize pads it with zeros to 40. So
// at least one zero always follows it, and the key always has 44 bytes.
std::string RequestKey(std::string_view text, std::uint32_t article) {
  std::string key(text.substr(0, std::min(text.find('\0'), kTextLength - 1)));
  key.resize(kTextLength);
  return key + PackKey(article);
}

}  // namespace

void UserNewsFile::DeclareIndexes() {
  for (unsigned index = kMarked; index < kIndexCount; ++index)
    DeclareIndex(index, static_cast<std::uint8_t>(kShapes[index].length), index != kStates);
}

bool UserNewsFile::OpenOrCreate(const std::string& path, NewsBase& base) {
  base_ = &base;
  // Lets PurgeStep begin again from the first index for the newly opened file.
  purge_index_ = 0;
  bool not_found = false;
  if (Open(path, not_found, Damaged::kRefuse)) return true;
  // A failed Open can leave the file open, so it has to be let go before the path is tested,
  // renamed or created anew.
  Abandon();
  if (!not_found) {
    // Only a file that nobody uses and that can be read is known to be bad.
    XFile old;
    DWORD error = 0;
    // Share mode 0 makes Windows refuse this while anybody else has the file open. The handle is
    // closed at once, since it would stand in the way of the rename.
    if (!old.XFile::Open(path, GENERIC_READ, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error) || !old.Close())
      return false;
    GetPrompts().Show(
        {.title = LoadString(text::kReplacingFileTitle), .lines = {path, LoadString(text::kLosesReadMarkers)}});
    const std::string aside = UnusedFileName(path);
    // Without the rename nothing has been lost yet, and Create must not run on a path that is
    // still taken.
    if (RenameFile(path, aside) != RenameResult::kDone) return false;
    // The user can kill and request the same threads again, and must not count twice.
    static_cast<void>(ReleaseAll(aside, base));
  }
  // Reached for a missing file too. This object is free for the new file, because ReleaseAll,
  // which reads the old one through this same object, has ended with Close or Abandon.
  return Create(path);
}

// Skips CheckCompanion, which would refuse the foreign base, and writes the new base's creation
// time and counter into the header instead. Later openings then pass that check. A file stamped
// kDamaged is not adopted.
bool UserNewsFile::Attach(const std::string& path, NewsBase& base) {
  std::lock_guard guard(lock());
  base_ = &base;
  if (!IndexedFile::Open(path, kIndexCount, kExclusive | kSoleUse, 0)) return false;
  StoreHeader header(own_fields());
  if (EndRead() && header.kind() == kFormat && header.version() == kSecondFormat) {
    FileWriteLock write(*this);
    if (write) {
      header.created() = base.GetCreationTime();
      header.base_counter() = base.GetChangeCounter();
    }
    if (write.End()) return true;
  }
  Abandon();
  return false;
}

// Needs base_ to be set. After a failure the caller must call Abandon, since the checks behind
// IndexedFile::Open return without closing. With kAccept a file stamped kDamaged passes as well,
// but kSecondFormat and the match with the base are still demanded.
bool UserNewsFile::Open(const std::string& path, bool& not_found, Damaged damaged) {
  const bool accepts = damaged == Damaged::kAccept;
  const std::uint16_t flags = kExclusive | kSoleUse | (accepts ? kQuiet : 0);
  if (!IndexedFile::Open(path, kIndexCount, flags, 0, &not_found)) return false;
  if (!EndRead()) return false;
  StoreHeader header(own_fields());
  const bool is_usable = header.kind() == kFormat || (accepts && header.kind() == kDamaged);
  if (!is_usable || header.version() != kSecondFormat) return ReportError(text::kBadUserNewsFile);
  return base_->CheckCompanion(*this, header.created(), header.base_counter());
}

bool UserNewsFile::Create(const std::string& path) {
  if (!IndexedFile::Create(path, "Larkmoor Usernews file", kIndexCount, StoreHeader::kSize, kExclusive | kSoleUse, 0))
    return false;
  StoreHeader header(own_fields());
  header.kind() = kFormat;
  header.version() = kSecondFormat;
  // Open compares this with the base's own creation time, which is how a file from another base is
  // recognized.
  header.created() = base_->GetCreationTime();
  return EndWrite();
}

bool UserNewsFile::Close() {
  std::lock_guard guard(lock());
  if (!IsOpen()) return true;
  if (is_damaged()) {
    // Nothing mends a damaged page. The next opening puts the file aside.
    const FileWriteLock lock(*this);
    // With this stamp Open refuses the file under kRefuse, so OpenOrCreate replaces it, while
    // ReleaseAll can still read it under kAccept.
    if (lock) StoreHeader(own_fields()).kind() = kDamaged;
  }
  bool saved = SaveChanges();
  // Close stands first so that the file is closed even when saving failed.
  return IndexedFile::Close() && saved;
}

// The first key that has the same bytes as this one behind its first `free` bytes, whatever those are.
Found UserNewsFile::FindArticleKey(unsigned index, std::string& key, std::size_t free) {
  // SeekKey overwrites the key with the one it lands on, so the wanted tail is kept for
  // comparison. With a state of 0, article 5 and group 1, the seek may land on state 0x32 of the
  // same article and group, which is a hit. If the tail differs, the key now holds some other
  // entry, so callers may use it only after kFound.
  const std::string fixed = key.substr(free);
  Found found = SeekKey(index, key);
  return found == Found::kFound && key.compare(free, key.npos, fixed) != 0 ? Found::kNone : found;
}

// ---- Marks

Found UserNewsFile::FindMark(std::uint32_t article) {
  std::string key = PackKey(article);
  return FindArticleKey(kMarked, key, 0);
}
bool UserNewsFile::SetMarked(std::uint32_t article) { return AddKey(kMarked, PackKey(article)); }
bool UserNewsFile::ClearMarked(std::uint32_t article) { return DeleteKey(kMarked, PackKey(article)); }

// An article without a key has state 0, and nullopt is left for a failed read.
std::optional<std::uint16_t> UserNewsFile::GetState(std::uint32_t group, std::uint32_t article) {
  std::string key = PackKey(std::uint16_t{0}, article, group);
  Found found = FindArticleKey(kStates, key, 2);
  if (found == Found::kFailed) return std::nullopt;
  return found == Found::kFound ? LoadLittle<std::uint16_t>(key.data()) : std::uint16_t{0};
}

// The state is part of the key, so a change from 2 to 0x32 deletes one key and adds another, which
// keeps a single key for each article and group. State 0 is never stored: going to 0 only deletes,
// and coming from 0 only adds. The lock keeps the old state valid until the change is done.
bool UserNewsFile::SetState(std::uint32_t group, std::uint32_t article, std::uint16_t state) {
  std::lock_guard guard(lock());
  std::optional<std::uint16_t> old = GetState(group, article);
  if (!old) return false;
  if (*old == state) return true;
  return (*old == 0 || DeleteKey(kStates, PackKey(*old, article, group))) &&
         (state == 0 || AddKey(kStates, PackKey(state, article, group)));
}

std::optional<UserNewsFile::ThreadMark> UserNewsFile::GetThreadMark(std::uint32_t article) {
  std::string key = PackKey(std::uint16_t{0}, article);
  Found found = FindArticleKey(kThreadMarks, key, 2);
  if (found == Found::kFailed) return std::nullopt;
  // kKilled is 0, so a missing mark needs the separate value kNoMark.
  return found == Found::kFound ? static_cast<ThreadMark>(LoadLittle<std::uint16_t>(key.data())) : kNoMark;
}
bool UserNewsFile::AddThreadMark(std::uint32_t article, ThreadMark mark) {
  return AddKey(kThreadMarks, PackKey(std::uint16_t{mark}, article));
}
bool UserNewsFile::RemoveThreadMark(std::uint32_t article, ThreadMark mark) {
  return DeleteKey(kThreadMarks, PackKey(std::uint16_t{mark}, article));
}

// ---- Requests

bool UserNewsFile::AddRequest(std::uint32_t article, std::string_view text) {
  return AddKey(kRequests, RequestKey(text, article));
}

bool UserNewsFile::RemoveRequest(std::uint32_t article) {
  std::lock_guard guard(lock());
  // The text isn't known here. FindArticleKey ignores the first 40 bytes and fills in the stored
  // ones, which DeleteKey needs. A request that doesn't exist counts as removed.
  std::string key = RequestKey({}, article);
  Found found = FindArticleKey(kRequests, key, kTextLength);
  return found == Found::kFound ? DeleteKey(kRequests, key) : found == Found::kNone;
}

// While the base still lists the request, the key stays and the answer is kPending. Otherwise the
// key is deleted and the article's flags decide the outcome. Failures give nullopt.
std::optional<UserNewsFile::Request> UserNewsFile::CheckRequest(std::uint32_t article) {
  FileReadLock base_lock(*base_);
  std::lock_guard guard(lock());
  std::string key = RequestKey({}, article);
  Found found = FindArticleKey(kRequests, key, kTextLength);
  if (found == Found::kNone) return Request();
  std::optional<BaseFile::MessageIdText> message = base_->GetMessageIdText(article);
  if (found == Found::kFailed || !message) return std::nullopt;
  // The text is empty if the base no longer knows the article. Its flags are then 0, so the
  // request ends as kMissing.
  if (!message->text.empty()) {
    ArticleRequest request;
    found = base_->FindRequest(message->text, request);
    if (found == Found::kFailed) return std::nullopt;
    if (found == Found::kFound) return Request{Request::kPending, {}};
  }
  // Deleted before the outcome is returned; if that fails, nothing is reported and a later call
  // can try again.
  if (!DeleteKey(kRequests, key)) return std::nullopt;
  if (message->flags & kArticleWithdrawn) return Request();
  std::string text = key.substr(0, std::min(key.find('\0'), kTextLength));
  // A request stored without text is named by its Message-ID.
  return Request{message->flags & kArticleHasBody ? Request::kFetched : Request::kMissing,
                 text.empty() ? message->text : text};
}

// ---- Users who leave

bool UserNewsFile::ReleaseKills(const std::vector<std::uint32_t>& groups) {
  FileTransaction transaction({base_});
  if (!transaction) return false;
  std::lock_guard guard(lock());
  std::string key(kShapes[kThreadMarks].length, '\0');
  Found found = FirstKey(kThreadMarks, key);
  for (; found == Found::kFound; found = NextKey(kThreadMarks, key)) {
    if (LoadLittle<std::uint16_t>(key.data()) != kKilled) continue;
    const std::uint32_t article = ArticleOf(kThreadMarks, key);
    const auto was_killed_in = [&](std::uint32_t group) {
      return base_->CountThreadKills(article, group).value_or(0) > 0;
    };
    const auto group = std::ranges::find_if(groups, was_killed_in);
    // Killed in none of these groups, so the mark stays.
    if (group == groups.end()) continue;
    if (!base_->RemoveThreadKill(article, *group) || !DeleteKey(kThreadMarks, key)) return false;
  }
  // The loop also ends on a failed read, and then the transaction must not be committed.
  return found == Found::kNone && transaction.Commit();
}

bool UserNewsFile::ReleaseAll(const std::string& path, NewsBase& base) {
  base_ = &base;
  bool not_found = false;
  if (!Open(path, not_found, Damaged::kAccept)) {
    Abandon();
    // A user without a file has nothing to take back, which is success.
    return not_found;
  }
  const auto release = [&](unsigned index, const std::string& key) {
    const std::uint32_t article = ArticleOf(index, key);
    if (index == kRequests) {
      const std::optional<BaseFile::MessageIdText> message = base.GetMessageIdText(article);
      // If the base no longer knows the article, there is no Message-ID to look a request up by,
      // and the entry counts as done.
      return message && (message->text.empty() || base.RemoveRequest(message->text));
    }
    // The key doesn't tell the group of a kill, so 0 is passed in its place.
    return LoadLittle<std::uint16_t>(key.data()) == kKilled ? base.RemoveThreadKill(article, 0)
                                                            : base.RemoveThreadRequest(article);
  };
  bool released = true;
  {
    FileTransaction transaction({base_});
    released = bool(transaction);
    for (const unsigned index : {kRequests, kThreadMarks}) {
      std::string key(kShapes[index].length, '\0');
      Found found = FirstKey(index, key);
      for (; released && found == Found::kFound; found = NextKey(index, key)) released = release(index, key);
      // In a damaged file the walk may break off at an unreadable page. What was read until then
      // still counts, and the next index is tried.
      released = released && (found == Found::kNone || is_damaged());
    }
    released = released && transaction.Commit();
  }
  // The block above has ended the transaction before the file is closed. Close runs even if
  // releasing failed.
  return Close() && released;
}

// ---- Articles that are gone

bool UserNewsFile::PurgeStep() {
  // purge_index_ is 0 before the first step and kIndexCount once the work is done or has failed.
  // From then on each call returns false until OpenOrCreate resets it.
  if (!base_ || purge_index_ >= kIndexCount) return false;
  FileReadLock base_lock(*base_);
  std::lock_guard guard(lock());
  auto end = [this] {
    purge_index_ = kIndexCount;
    return false;
  };
  auto begin = [this](unsigned index) {
    purge_index_ = index;
    purge_position_.assign(kShapes[index].length, '\0');
  };
  if (purge_index_ == 0) begin(kMarked);
  // The position is a key rather than a cursor, so the walk goes on after it even if that key was
  // deleted in the last step.
  Found found = NextKey(purge_index_, purge_position_);
  if (found == Found::kFailed) return end();
  if (found == Found::kNone) {
    // The comma makes the result that of end(), which is false, whatever Flush and Commit return.
    if (purge_index_ + 1 == kIndexCount) return Flush() && Commit(), end();
    begin(purge_index_ + 1);
    return true;
  }
  StoredRecord message;
  found = base_->FindMessageNumber(ArticleOf(purge_index_, purge_position_), message);
  // A mark goes only if the base surely lacks the article. A failed lookup ends the purge instead
  // of deleting.
  if (found == Found::kFailed || (found == Found::kNone && !DeleteKey(purge_index_, purge_position_))) return end();
  return true;
}

}  // namespace store
