// What users want of groups and articles.
#include <algorithm>
#include <bit>

#include "core/records/file_transaction.h"
#include "store/news/news_base.h"
#include "store/news/news_index.h"
#include "store/records/packed_key.h"

namespace store {

using namespace news_index;

namespace {

//   0  u16  number of users who asked for it
//   2  u16  what is needed (bits 0 to 2), the server to ask (bits 3 to 5), and those that don't have it (bits 8 to 15)
//   4  u8   n
//   5  n    Message-ID
//  5+n u32  group (ArticleRequest::group); older programs left it out
class RequestRecord : public RecordView {
 public:
  // The Message-ID starts here, and the group follows it without padding: an id of 20 bytes fills
  // 5 to 24, so its group is at 25.
  static constexpr std::size_t kFixedLength = 5;

  using RecordView::RecordView;
  // The accessors can be assigned to, which changes the record's bytes in memory; the file gets
  // them with SaveRecord or AppendRecord.
  auto holders() const { return At<std::uint16_t>(0); }
  auto needs() const { return At<std::uint16_t>(2); }
  auto length() const { return At<std::uint8_t>(4); }
  std::string_view id() const { return Bytes(kFixedLength, length()); }
  // Its place depends on length(), so in a new record the length has to be set before the group is
  // read or written.
  auto group() const { return At<std::uint32_t>(kFixedLength + length()); }

  // Splits the packed word at 2. From 0x010F, for example, come the needs 7 and the server 1; bit
  // 8, which rules out server 0, is not handed on.
  ArticleRequest ToRequest() const {
    return {std::string(id()), static_cast<std::uint8_t>(needs() & 7), static_cast<std::uint8_t>(needs() >> 3 & 7),
            holders(), group()};
  }
};

// Different ids can share a hash, so every search with this key also passes HasId to tell them
// apart.
RecordKey RequestKey(std::string_view bare_id) { return {kRequests, AddressHash(bare_id)}; }

// The result holds only a view of the id, whose text must outlive the search.
RecordFile::Matches HasId(std::string_view bare_id) {
  return [bare_id](const StoredRecord& record) { return SameAddressText(RequestRecord(record.bytes).id(), bare_id); };
}

}  // namespace

// ---- Readers: keys of user and group, without records

Found NewsBase::FindAnyReader(std::uint32_t group) { return IndexKey(group).SeekEqual(*this, kReaders); }

// Seek can stop at a later key, of another user or group, if the one sought is missing. Only the
// comparison shows whether this user reads this group.
Found NewsBase::FindReader(std::uint32_t group, std::uint32_t user) {
  IndexKey key(group, user);
  Found found = key.Seek(*this, kReaders);
  return found == Found::kFound && key != IndexKey(group, user) ? Found::kNone : found;
}

// Steps from the group's first key until the group changes. Reaching the end of the index gives
// kNone, which is no error; only kFailed makes the count worthless.
std::optional<unsigned> NewsBase::CountReaders(std::uint32_t group) {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  unsigned readers = 0;
  IndexKey key(group);
  Found found = key.SeekEqual(*this, kReaders);
  for (; found == Found::kFound && key.value() == group; found = key.Next(*this, kReaders)) readers++;
  return found == Found::kFailed ? std::nullopt : std::optional(readers);
}

// A reader who is already known counts as success and gets no second key, so SyncReaders can pass
// in old and new groups alike.
bool NewsBase::AddReader(std::uint32_t group, std::uint32_t user) {
  FileTransaction transaction({this});
  const Found known = transaction ? FindReader(group, user) : Found::kFailed;
  if (known == Found::kFailed) return false;
  return (known == Found::kFound || IndexKey(group, user).Add(*this, kReaders)) && transaction.Commit();
}

// The keys are sorted by group, so those of one user are scattered and the whole index has to be
// walked. With an empty list of groups the user loses all his keys.
std::optional<std::vector<std::uint32_t>> NewsBase::SyncReaders(std::uint32_t user,
                                                                const std::vector<std::uint32_t>& groups) {
  FileTransaction transaction({this});
  if (!transaction) return std::nullopt;
  std::vector<std::uint32_t> left;
  IndexKey key;
  Found found = key.First(*this, kReaders);
  for (; found == Found::kFound; found = key.Next(*this, kReaders)) {
    if (key.record() != user || std::ranges::find(groups, key.value()) != groups.end()) continue;
    // The deleted key still serves as the position from which Next goes on.
    if (!key.Delete(*this, kReaders)) return std::nullopt;
    left.push_back(key.value());
  }
  if (found == Found::kFailed) return std::nullopt;
  // AddReader's transaction becomes a part of this one, so deletions and additions take effect
  // together or, if a group fails, without a Commit.
  for (std::uint32_t group : groups)
    if (!AddReader(group, user)) return std::nullopt;
  return transaction.Commit() ? std::optional(std::move(left)) : std::nullopt;
}

// ---- Counted keys: u16 count, then what is counted

std::optional<unsigned> NewsBase::ReadCount(unsigned index, const std::string& value) {
  // The count is a part of the key but isn't known yet, so the search puts zero there and relies
  // on the index comparing what is counted first. SeekKey leaves the key that it found in `key`.
  std::string key = std::string(2, '\0') + value;
  Found found = SeekKey(index, key);
  if (found == Found::kFailed) return std::nullopt;
  // The search may have run on to the next value, so everything behind the count is compared. A
  // value without a key has the count 0.
  return found == Found::kFound && key.compare(2, key.npos, value) == 0 ? LoadLittle<std::uint16_t>(key.data()) : 0u;
}

// The count is in the key itself, so it can't be changed in place: going from 2 to 3 deletes the
// key that starts with 2 and adds one that starts with 3. A count of 0 is not stored; its key is
// just gone.
bool NewsBase::ChangeCount(unsigned index, const std::string& value, int step) {
  auto key = [&](unsigned count) { return PackKey(static_cast<std::uint16_t>(count)) + value; };
  FileTransaction transaction({this});
  std::optional<unsigned> old = transaction ? ReadCount(index, value) : std::nullopt;
  if (!old) return false;
  // The clamp lets OnMessageReleased clear any count with a step of -0xFFFF, and it keeps the u16
  // from wrapping at either end.
  const unsigned count = std::clamp(static_cast<int>(*old) + step, 0, 0xFFFF);
  // Taking back a mark that isn't there ends here: it succeeds and leaves the change serial alone.
  if (count == *old) return transaction.Commit();
  if (*old > 0 && !DeleteKey(index, key(*old))) return false;
  if (count > 0 && !AddKey(index, key(count))) return false;
  // Only kills move the change serial; requests for threads change their index without it.
  return (index != kThreadKills || BumpChangeSerial()) && transaction.Commit();
}

std::optional<unsigned> NewsBase::CountThreadRequests(std::uint32_t article) {
  return ReadCount(kThreadRequests, PackKey(article));
}
bool NewsBase::AddThreadRequest(std::uint32_t article) { return ChangeCount(kThreadRequests, PackKey(article), 1); }
bool NewsBase::RemoveThreadRequest(std::uint32_t article) { return ChangeCount(kThreadRequests, PackKey(article), -1); }

std::optional<unsigned> NewsBase::CountThreadKills(std::uint32_t article, std::uint32_t group) {
  // In the key the group comes before the article, the reverse of the parameters.
  return ReadCount(kThreadKills, PackKey(group, article));
}
bool NewsBase::AddThreadKill(std::uint32_t article, std::uint32_t group) {
  return ChangeCount(kThreadKills, PackKey(group, article), 1);
}
bool NewsBase::RemoveThreadKill(std::uint32_t article, std::uint32_t group) {
  FileTransaction transaction({this});
  const std::optional<unsigned> kills = transaction ? CountThreadKills(article, group) : std::nullopt;
  if (!kills) return false;
  // Nobody has killed the thread in this group, so look for a kill in another one. The six zero
  // bytes stand for the count and the group; the search relies on the index comparing the article
  // before the group.
  if (*kills == 0) {
    std::string key = std::string(6, '\0') + PackKey(article);
    const Found found = SeekKey(kThreadKills, key);
    if (found == Found::kFailed) return false;
    // If the article has no kill at all, the group stays as it was given, ChangeCount leaves 0 at
    // 0, and the call still succeeds.
    if (found == Found::kFound && LoadLittle<std::uint32_t>(&key[6]) == article)
      group = LoadLittle<std::uint32_t>(&key[2]);
  }
  return ChangeCount(kThreadKills, PackKey(group, article), -1) && transaction.Commit();
}

// Without a kill the readers aren't even counted and the answer is kNone. With 3 readers, 2 kills
// give kNone and 3 give kFound. Kills in a group that has no readers give kFound too.
Found NewsBase::IsThreadKilledByAll(std::uint32_t article, std::uint32_t group) {
  const std::optional<unsigned> kills = CountThreadKills(article, group);
  const std::optional<unsigned> readers = kills && *kills ? CountReaders(group) : 0u;
  if (!kills || !readers) return Found::kFailed;
  return *kills > 0 && *kills >= *readers ? Found::kFound : Found::kNone;
}

std::optional<std::vector<std::uint32_t>> NewsBase::GroupsWithKilledThreads() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  std::vector<std::uint32_t> groups;
  std::string key(10, '\0');
  Found found = FirstKey(kThreadKills, key);
  for (; found == Found::kFound; found = NextKey(kThreadKills, key)) {
    auto group = LoadLittle<std::uint32_t>(&key[2]);
    // The index doesn't keep the keys of a group together, so a group can turn up again at any
    // point and is looked for in the whole list.
    if (std::ranges::find(groups, group) == groups.end()) groups.push_back(group);
  }
  return found == Found::kFailed ? std::nullopt : std::optional(groups);
}

// A read error ends only the loop in which it happens. The marks found until then are returned,
// and the caller can't tell that some are lacking.
std::vector<NewsBase::ThreadMarks> NewsBase::ListThreadMarks() {
  std::vector<ThreadMarks> marks;
  FileReadLock lock(*this);
  std::string request(6, '\0'), kill(10, '\0');
  for (Found found = FirstKey(kThreadRequests, request); found == Found::kFound;
       found = NextKey(kThreadRequests, request))
    marks.push_back({LoadLittle<std::uint32_t>(&request[2]), 0, LoadLittle<std::uint16_t>(&request[0])});
  for (Found found = FirstKey(kThreadKills, kill); found == Found::kFound; found = NextKey(kThreadKills, kill))
    marks.push_back({LoadLittle<std::uint32_t>(&kill[6]), LoadLittle<std::uint32_t>(&kill[2]),
                     LoadLittle<std::uint16_t>(&kill[0])});
  return marks;
}

bool NewsBase::OnMessageReleased(std::uint32_t number) {
  if (!ChangeCount(kThreadRequests, PackKey(number), -0xFFFF)) return false;
  // A cross-posted thread can have a kill key for each of several groups. Each round deletes the
  // first one left, so the next search has to start with zeros again; it ends when it meets
  // another article or the end of the index.
  for (;;) {
    std::string key = std::string(6, '\0') + PackKey(number);
    Found found = SeekKey(kThreadKills, key);
    if (found == Found::kFailed) return false;
    if (found == Found::kNone || LoadLittle<std::uint32_t>(&key[6]) != number) return true;
    // Without its first two bytes the key is group and article, which is the value that
    // ChangeCount expects.
    if (!ChangeCount(kThreadKills, key.substr(2), -0xFFFF)) return false;
  }
}

// ---- Requested articles

Found NewsBase::FindRequest(std::string_view message_id, ArticleRequest& request) {
  std::string_view id = BareMessageId(message_id);
  StoredRecord record;
  Found found = FindRecord(RequestKey(id), record, HasId(id));
  if (found == Found::kFound) request = RequestRecord(record.bytes).ToRequest();
  return found;
}

// One lock covers the step in the index and the reading of the record, so that the record can't
// vanish in between. The requests come in the order of their hashes, not of their age.
Found NewsBase::NextRequest(IndexKey& position, ArticleRequest& request) {
  FileReadLock lock(*this);
  if (!lock) return Found::kFailed;
  StoredRecord record;
  Found found = position.Next(*this, kRequests);
  if (found != Found::kFound) return found;
  if (!LoadRecord(position.record(), record)) return Found::kFailed;
  request = RequestRecord(record.bytes).ToRequest();
  return found;
}

// A second request for the same article adds no record but raises the number of holders, and
// RemoveRequest must then be called as often before the record goes.
bool NewsBase::AddRequest(std::string_view message_id, std::uint8_t needs, std::uint8_t server, std::uint32_t group) {
  std::string_view id = BareMessageId(message_id);
  FileTransaction transaction({this});
  StoredRecord record;
  Found found = transaction ? FindRecord(RequestKey(id), record, HasId(id)) : Found::kFailed;
  if (found == Found::kFailed) return false;
  const bool is_new = found == Found::kNone;
  if (is_new) {
    // The group is put behind the id at once, but group() finds it there only after the next line
    // has set the length.
    record.bytes = std::string(RequestRecord::kFixedLength, '\0') + std::string(id) + PackKey(group);
    RequestRecord(record.bytes).length() = static_cast<std::uint8_t>(id.size());
  }
  RequestRecord request(record.bytes);
  // Once a second group or a user (group 0) wants the article, no group is named any more: 7
  // followed by 9 becomes 0 and stays 0, so DropRequestsOf spares the request when either group
  // goes.
  if (request.group() != 0 && request.group() != group) request.group() = 0;
  // Needs add up, while the server named last wins: a stored need of 1, joined by 2 at server 3,
  // gives 1 | 2 | 3 << 3 = 27. Bits 8 to 15 are cleared, so PassRequestOn may choose servers again
  // that it had ruled out.
  request.needs() = static_cast<std::uint16_t>(((request.needs() | needs) & ArticleRequest::kAll) | (server & 7) << 3);
  // Stops at 65535, because a wrap to 0 would let the next RemoveRequest delete what many still
  // want.
  if (request.holders() < 0xFFFF) ++request.holders();
  // A stored record keeps its key, since its id stays the same.
  return (is_new ? AppendRecord(record, {RequestKey(id)}) : SaveRecord(record, {})) && transaction.Commit();
}

bool NewsBase::RemoveRequest(std::string_view message_id) {
  std::string_view id = BareMessageId(message_id);
  FileTransaction transaction({this});
  StoredRecord record;
  Found found = transaction ? FindRecord(RequestKey(id), record, HasId(id)) : Found::kFailed;
  // A request that is already gone counts as removed.
  if (found == Found::kNone) return transaction.Commit();
  if (found == Found::kFailed) return false;
  RequestRecord request(record.bytes);
  if (request.holders() <= 1) return DeleteRecord(record, {RequestKey(id)}) && transaction.Commit();
  // For the holders that remain, needs, server and group stay as they are, even if only the one
  // who left had asked for the text.
  --request.holders();
  return SaveRecord(record, {}) && transaction.Commit();
}

Found NewsBase::PassRequestOn(std::string_view message_id, std::uint8_t servers) {
  constexpr unsigned kServerShift = 3, kAskedShift = 8;
  std::string_view id = BareMessageId(message_id);
  FileTransaction transaction({this});
  StoredRecord record;
  Found found = transaction ? FindRecord(RequestKey(id), record, HasId(id)) : Found::kFailed;
  if (found == Found::kFailed) return found;
  if (found == Found::kFound) {
    RequestRecord request(record.bytes);
    // The server asked last joins those that don't have the article. With the needs 7, server 0
    // and the candidates 0b0110, `asked` is 1 and the new word is 7 | 1 << 3 | 1 << 8, which makes
    // server 1 the next.
    const unsigned asked = request.needs() >> kAskedShift | 1u << request.ToRequest().server;
    const unsigned left = servers & ~asked;
    // With no server left the new word is not saved. The stored request keeps its old server and
    // stays until RemoveRequest is called.
    if (left == 0) found = Found::kNone;
    request.needs() = static_cast<std::uint16_t>((request.needs() & ArticleRequest::kAll) |
                                                 (std::countr_zero(left) & 7) << kServerShift | asked << kAskedShift);
    if (found == Found::kFound && !SaveRecord(record, {})) return Found::kFailed;
  }
  return transaction.Commit() ? found : Found::kFailed;
}

// Once the group is subscribed again, it has to find them anew.
bool NewsBase::DropRequestsOf(std::uint32_t group) {
  bool dropped = false;
  IndexKey key;
  ArticleRequest request;
  Found found = NextRequest(key, request);
  for (; found == Found::kFound; found = NextRequest(key, request)) {
    if (request.group != group) continue;
    // The record goes whatever its number of holders, because a group that is still named in it is
    // the only one that wants the article.
    if (!key.Delete(*this, kRequests) || !IndexedFile::DeleteRecord(key.record())) return false;
    dropped = true;
  }
  // The start time is reset only if a request was dropped; otherwise the group can resume where it
  // was.
  return found != Found::kFailed && (!dropped || SetGroupSince(group, TimeValue()));
}

// ---- Rating services

std::optional<std::vector<RatingServices::Record>> NewsBase::LoadRatings() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  std::vector<RatingServices::Record> ratings;
  StoredRecord record;
  IndexKey key;
  Found found = key.First(*this, kRatings);
  for (; found == Found::kFound; found = key.Next(*this, kRatings)) {
    // One unreadable record fails the whole call, so that a partial list can't pass for the
    // complete one.
    if (!LoadRecord(key.record(), record)) return std::nullopt;
    ratings.push_back({key.value(), record.bytes});
  }
  return found == Found::kFailed ? std::nullopt : std::optional(ratings);
}

// An old id that isn't found is no error: the text is then simply added as a new service.
std::optional<std::uint32_t> NewsBase::ReplaceRating(std::uint32_t old_id, std::string_view text) {
  FileTransaction transaction({this});
  IndexKey old(old_id);
  Found found = transaction ? old.SeekEqual(*this, kRatings) : Found::kFailed;
  if (found == Found::kFailed) return std::nullopt;
  if (found == Found::kFound && (!old.Delete(*this, kRatings) || !IndexedFile::DeleteRecord(old.record())))
    return std::nullopt;
  // RefreshGroupLists reaches only servers that are stored. This counter is what LoadServers takes
  // for server 0 when no time is stored for it, so it has to be reset as well.
  own_header().counter(kFirstGroupList) = TimeValue().Seconds();
  if (!RefreshGroupLists()) return std::nullopt;
  // The text gets a new id even when it replaces a service, so a rating stored under the old id
  // isn't taken for one by the new service.
  const std::uint32_t id = NextSerial(kLastRating);
  StoredRecord record{.bytes = std::string(text)};
  bool done = AppendRecord(record, {{kRatings, id}}) && BumpChangeSerial() && transaction.Commit();
  return done ? std::optional(id) : std::nullopt;
}

bool NewsBase::RestoreRating(const RatingServices::Record& rating) {
  FileTransaction transaction({this});
  if (!transaction) return false;
  // `last` stands for the counter in the header, so assigning to it writes there. With 4 stored
  // and 9 restored it becomes 9, and a lower id restored later leaves it at 9; NextSerial thus
  // can't give out a restored id again.
  auto last = own_header().counter(kLastRating);
  last = std::max(last.value(), rating.id);
  StoredRecord record{.bytes = rating.text};
  return AppendRecord(record, {{kRatings, rating.id}}) && BumpChangeSerial() && transaction.Commit();
}

}  // namespace store
