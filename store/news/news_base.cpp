/*
 * Keeps the newsgroups and mailing lists of a news base: their records, the indexes that find and
 * order them, and the counters in the base's header. Changes to an existing group run inside a
 * transaction, mostly through ChangeGroup, which loads the group, lets a callback edit it and has
 * SaveGroup write it back with its list keys. Subscribing and unsubscribing go through
 * SetGroupFlags, which also settles where fetching resumes. That place is either a time or an
 * article, and both share one field of the group, so it must be changed through SetSince.
 */
#include "store/news/news_base.h"

#include <algorithm>

#include "core/records/file_transaction.h"
#include "platform/base/letters.h"
#include "store/news/news_index.h"

namespace store {

using namespace news_index;

namespace {

constexpr std::uint16_t kLockOrder = 2;
// Offsets of counters in the base's own header. They are part of the file format, so moving one
// would make existing files be misread.
constexpr std::size_t kLastMessage = 24, kLastGroup = 32, kListedCount = 40, kGroupCount = 44, kCollectionTime = 48,
                      kFlagChanges = 56;

// These two keys exist only while the group has one of the kOnList flags; SaveGroup adds and
// deletes them when that changes.
RecordKeys ListKeysOf(const NewsGroup& group) {
  return {{kListed, group.number}, {kListedByName, GroupNameKey::OrderOf(group.name)}};
}

RecordKeys KeysOf(const NewsGroup& group) {
  RecordKeys keys{
      {kGroupNames, NameHash(group.name)}, {kGroups, group.number}, {kGroupsByName, GroupNameKey::OrderOf(group.name)}};
  if (group.flags & NewsGroup::kOnList) std::ranges::copy(ListKeysOf(group), std::back_inserter(keys));
  return keys;
}

// Replaces the server number held in the flags and leaves the other bits alone. Bits of the number
// that don't fit into kServerBits are cut off.
std::uint16_t WithServer(std::uint16_t flags, std::uint8_t server) {
  return static_cast<std::uint16_t>((flags & ~NewsGroup::kServerBits) |
                                    (server << kServerShift & NewsGroup::kServerBits));
}

auto CountSmallLetters(std::string_view name) {
  return std::ranges::count_if(name, [](char c) { return ::ToUpper(c) != c; });
}

}  // namespace

// The record as stored, beside the group decoded from it. Edit only the group: SaveGroup reads the
// former state from the record's bytes.
struct NewsBase::GroupEntry {
  StoredRecord record;
  NewsGroup group;
};

void NewsBase::DeclareIndexes() {
  // The position in this table is the index number, and the loop starts at 2, so the first two
  // entries are unused. If kIndexCount grows without a new entry here, the language fills in 0 for
  // the missing length.
  static constexpr std::uint8_t kLengths[kIndexCount] = {0, 0, 12, 8, 8, 8, 8, 8, 14, 14, 8, 8, 6, 10, 6, 8, 6};
  for (unsigned index = 2; index < kIndexCount; ++index) DeclareIndex(index, kLengths[index]);
}

bool NewsBase::Create(std::string_view path, std::uint16_t flags, PairedSpool& spool) {
  if (!CreateBase(path, "Larkmoor News Base File", kIndexCount, flags, kLockOrder, spool)) return false;
  FileWriteLock lock(*this);
  if (!lock) return false;
  for (std::size_t time : {kFirstGroupList, kCollectionTime}) own_header().counter(time) = TimeValue().Seconds();
  bool stored = lock.End();
  ReleaseKeptLocks();  // the files that belong to the base note how far it has come
  return stored;
}

bool NewsBase::Open(std::string_view path, std::uint16_t flags, PairedSpool& spool, bool* not_found) {
  return OpenBase(path, kIndexCount, flags, kLockOrder, spool, not_found);
}

std::optional<NewsBase::Update> NewsBase::PollChanges(std::uint32_t& known_counter) {
  constexpr DWORD kInterval = 10, kPatience = 120;
  std::optional<Update> update = CheckForUpdate(kInterval, kPatience, known_counter);
  if (update && update->changed && !EndRead()) return std::nullopt;
  return update;
}

// ---- Reading groups

Found NewsBase::FindGroupEntry(const RecordKey& key, GroupEntry& entry, const Matches& matches) {
  Found found = FindRecord(key, entry.record, matches);
  // Unless a record is found, the group is reset to its defaults, so callers get no leftovers, and
  // StoreGroup can build a new group on it.
  entry.group = found == Found::kFound ? NewsGroupRecord(entry.record.bytes).ToGroup() : NewsGroup();
  return found;
}

Found NewsBase::FindGroup(std::string_view name, NewsGroup& group) {
  // StoreGroup refuses names longer than this, so a longer one is looked up by its beginning.
  name = name.substr(0, kLongestText);
  GroupEntry entry;
  // Different names can have the same hash, so the names themselves are compared as well.
  Found found = FindGroupEntry({kGroupNames, NameHash(name)}, entry, [&](const StoredRecord& record) {
    return SameName(NewsGroupRecord(record.bytes).name(), name);
  });
  group = entry.group;
  return found;
}

Found NewsBase::FindGroup(std::uint32_t number, NewsGroup& group) {
  GroupEntry entry;
  Found found = FindGroupEntry({kGroups, number}, entry);
  group = entry.group;
  return found;
}

Found NewsBase::FindNextListedGroup(std::uint32_t after, NewsGroup& group) {
  // Adding 1 to the highest number would wrap to 0 and start the walk again from the beginning.
  if (after == 0xFFFFFFFF) return Found::kNone;
  FileReadLock lock(*this);
  if (!lock) return Found::kFailed;
  // The search takes the next key at or above this one, so gaps do no harm: after 3, with groups 2
  // and 7 listed, it starts at 4 and finds 7. The lock spans both steps, so the group can't change
  // between them.
  IndexKey key(after + 1);
  Found found = key.Seek(*this, kListed);
  return found == Found::kFound ? FindGroup(key.value(), group) : found;
}

Found NewsBase::ReadGroupRow(const GroupNameKey& key, unsigned names, NewsGroup& group) {
  FileReadLock lock(*this);
  if (!lock) return Found::kFailed;
  GroupNameKey at = key;
  Found found = at.Seek(*this, names);
  if (found != Found::kFound) return found;
  // The key may come from an earlier reading. If the search stops at a different key, the row has
  // gone meanwhile, and the record number in the old key must not be used.
  if (at != key) return Found::kNone;
  StoredRecord record;
  if (!LoadRecord(key.record(), record)) return Found::kFailed;
  group = NewsGroupRecord(record.bytes).ToGroup();
  return Found::kFound;
}

std::optional<NewsBase::GroupCounts> NewsBase::CountGroups() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  StoreHeader header = own_header();
  return GroupCounts{header.counter(kGroupCount), header.counter(kListedCount), header.counter(kFlagChanges)};
}

// ---- Changing groups

bool NewsBase::SaveGroup(GroupEntry& entry) {
  // Must be decoded before the next line overwrites the bytes, as the old flags tell which keys
  // the record has now. Only the list keys are adjusted here, so a change must leave the group's
  // number and the keys by name as they are.
  const NewsGroup before = NewsGroupRecord(entry.record.bytes).ToGroup();
  entry.record.bytes = NewsGroupRecord::From(entry.group);
  if (!SaveRecord(entry.record, KeysOf(before))) return false;

  const bool was_listed = before.flags & NewsGroup::kOnList, is_listed = entry.group.flags & NewsGroup::kOnList;
  // Going from subscribed to merely listed or back keeps the group on the list, so neither its
  // keys nor the count change.
  if (was_listed == is_listed) return true;
  for (const RecordKey& key : ListKeysOf(entry.group)) {
    std::string bytes = key.Bytes(entry.record.number);
    if (!(is_listed ? AddKey(key.index, bytes) : DeleteKey(key.index, bytes))) return false;
  }
  auto listed = own_header().counter(kListedCount);
  is_listed ? ++listed : --listed;
  return true;
}

// Adds a group or merges the change into the known one, and returns its number. Names that are
// empty or too long are refused. The keep period and the starting time are taken over only for a
// new group; for a known one they stay as they are.
std::optional<std::uint32_t> NewsBase::StoreGroup(const GroupChange& change) {
  const std::string_view name = change.name;
  if (name.empty() || name.size() > kLongestText) return std::nullopt;
  std::uint16_t flags = change.flags, mask = change.mask;
  // A name in the form of a mailing list makes the group one, unless the caller gives a local
  // kind. The mask is widened too, so that this also replaces the kind of a known group.
  if (IsMailingListName(name) && !(flags & NewsGroup::kLocalKinds)) {
    flags |= NewsGroup::kMailingList;
    mask |= NewsGroup::kLocalKinds;
  }
  // The list flags are taken out of the change and applied at the end by Subscribe and
  // Unsubscribe, which also set the starting time and drop requests.
  const bool subscribe = flags & NewsGroup::kSubscribed, only_list = flags & NewsGroup::kListed;
  flags &= ~NewsGroup::kOnList;
  mask &= ~NewsGroup::kOnList;

  FileTransaction transaction({this, &spool()->file()});
  if (!transaction) return std::nullopt;
  GroupEntry entry;
  NewsGroup& group = entry.group;
  Found found = FindGroupEntry({kGroupNames, NameHash(name)}, entry, [&](const StoredRecord& record) {
    return SameName(NewsGroupRecord(record.bytes).name(), name);
  });
  if (found == Found::kFailed) return std::nullopt;
  const std::uint16_t old_flags = group.flags;
  // Nobody has chosen to read it from a server that lists it, too, and that may not be in use now.
  const std::uint8_t server = ServerOf(group), known = group.servers;
  group.servers |= change.servers;
  group.flags = static_cast<std::uint16_t>((flags & mask) | (old_flags & ~mask));
  // A newly added server or changed flags can make ServerOf give another answer. For a subscribed
  // group the earlier server is then written into the flags, provided it was known to have the
  // group.
  if (old_flags & NewsGroup::kSubscribed && known >> server & 1 && ServerOf(group) != server)
    group.flags = WithServer(group.flags, server);
  if (change.ratings) group.ratings = *change.ratings;
  if (found == Found::kFound) {
    // Of two spellings the one with more small letters is kept: comp.lang with 8 replaces
    // Comp.Lang with 6.
    if (CountSmallLetters(name) > CountSmallLetters(group.name)) group.name = name;
    if (NewsGroupRecord::From(group) != entry.record.bytes && !SaveGroup(entry)) return std::nullopt;
  } else {
    group.number = NextSerial(kLastGroup);
    group.name = name;
    group.flags = flags;
    group.keep_period = change.keep_period;
    group.since = change.since;
    entry.record.bytes = NewsGroupRecord::From(group);
    if (!AppendRecord(entry.record, KeysOf(group))) return std::nullopt;
    ++own_header().counter(kGroupCount);
  }

  // One that shall only be listed is subscribed first.
  const bool list = only_list && !(old_flags & NewsGroup::kListed);
  // A group that is already subscribed but shall only be listed passes through Subscribe
  // unchanged, and Unsubscribe then moves it to the listed ones.
  if ((list || (subscribe && !(old_flags & NewsGroup::kSubscribed))) && !Subscribe(group.number)) return std::nullopt;
  if (list && !Unsubscribe(group.number)) return std::nullopt;
  return transaction.Commit() ? std::optional(group.number) : std::nullopt;
}

// Takes the server away from the groups missing in the list it has sent. The numbers in `listed`
// must be in ascending order, because they are looked up by binary search.
bool NewsBase::FinishGroupList(std::uint8_t server, const std::vector<std::uint32_t>& listed) {
  FileTransaction transaction({this, &spool()->file()});
  if (!transaction) return false;
  auto drop = [server](NewsGroup& group) {
    group.servers &= static_cast<std::uint8_t>(~(1 << server));
    return true;
  };
  for (std::uint32_t number = own_header().counter(kLastGroup); number > 0; --number) {
    if (std::ranges::binary_search(listed, number)) continue;
    NewsGroup group;
    if (FindGroup(number, group) == Found::kFailed) return false;
    // A subscribed group keeps its server: another one's article numbers would be taken for this one's.
    if (group.servers >> server & 1 && !(group.flags & NewsGroup::kSubscribed) && !ChangeGroup(number, drop))
      return false;
  }
  return transaction.Commit();
}

bool NewsBase::ContinueFrom(NewsBase& former) {
  FileReadLock lock(former);
  FileTransaction transaction({this});
  if (!lock || !transaction) return false;
  // With these counters taken over, the new base goes on numbering where the former one stopped
  // and doesn't give out its numbers again. The counts of groups are left out, since RestoreGroup
  // counts each group as it adds it.
  for (std::size_t at : {kLastMessage, kLastGroup, kLastRating, kFirstGroupList, kCollectionTime})
    own_header().counter(at) = former.own_header().counter(at).value();
  return transaction.Commit();
}

bool NewsBase::RestoreGroup(NewsGroup group) {
  group.flags &= ~NewsGroup::kOnList;
  // With a last article, this field holds an article number and not a time, so it is cleared. The
  // message number itself is dropped because it counts on a hold in the former base.
  if (group.last_article != 0) group.since = TimeValue();
  group.last_article = 0;
  FileTransaction transaction({this});
  if (!transaction) return false;
  auto last = own_header().counter(kLastGroup);
  // NextSerial must not hand out a restored number again: with the counter at 5, restoring group 9
  // raises it to 9, while restoring group 3 leaves it.
  last = std::max(last.value(), group.number);
  ++own_header().counter(kGroupCount);
  StoredRecord record;
  record.bytes = NewsGroupRecord::From(group);
  return AppendRecord(record, KeysOf(group)) && transaction.Commit();
}

// A group that is gone needs no change.
bool NewsBase::ChangeGroup(std::uint32_t number, const std::function<bool(NewsGroup&)>& change) {
  FileTransaction transaction({this, &spool()->file()});
  if (!transaction) return false;
  GroupEntry entry;
  Found found = FindGroupEntry({kGroups, number}, entry);
  // A callback that returns false abandons the change: nothing is saved and this transaction isn't
  // committed.
  if (found == Found::kFound && (!change(entry.group) || !SaveGroup(entry))) return false;
  return found != Found::kFailed && transaction.Commit();
}

bool NewsBase::SetGroupInfo(std::uint32_t number, const GroupSettings& settings) {
  constexpr std::uint16_t kSettable = NewsGroup::kHeadersOnly | NewsGroup::kModerated | NewsGroup::kAutoKeep |
                                      NewsGroup::kLimited | NewsGroup::kSuspended;
  return ChangeGroup(number, [&](NewsGroup& group) {
    if (!(group.flags & NewsGroup::kSubscribed)) return true;
    // A local group can only have kAutoKeep set. The next line clears all settable flags first, so
    // one that is absent from the settings is switched off.
    const std::uint16_t flags = settings.flags & (group.IsLocal() ? +NewsGroup::kAutoKeep : kSettable);
    group.flags = static_cast<std::uint16_t>((group.flags & ~kSettable) | flags);
    if (settings.keep_period) group.keep_period = *settings.keep_period;
    if (settings.server) group.flags = WithServer(group.flags, *settings.server);
    // The limit is taken over only together with its flag; otherwise the old number stays.
    if (settings.fetch_limit && flags & NewsGroup::kLimited) group.fetch_limit = *settings.fetch_limit;
    return !settings.since || SetSince(group, *settings.since);
  });
}

// Clears the bits in `mask` and then sets those in `flags`, whether or not the mask contains them.
// The change counter goes up even if the group turns out to have these flags already.
bool NewsBase::SetGroupFlags(std::uint32_t number, std::uint16_t mask, std::uint16_t flags) {
  FileTransaction transaction({this, &spool()->file()});
  if (!transaction) return false;
  ++own_header().counter(kFlagChanges);
  bool done = ChangeGroup(number, [&](NewsGroup& group) {
    const std::uint16_t old = group.flags;
    group.flags = static_cast<std::uint16_t>(flags | (old & ~mask));
    if (group.flags == old) return true;
    if (flags & ~old & NewsGroup::kSubscribed) {
      // A user who comes back before the articles have expired gets all that has come meanwhile.
      if (group.last_article != 0) return true;
      // With a keep period of 10 days, a starting time 4 days ago stays, while one 12 days ago or
      // none at all is moved to 10 days ago.
      TimeValue earliest = CurrentTime() - group.keep_period;
      return (group.since.IsSet() && group.since >= earliest) || SetSince(group, earliest);
    }
    // Only a group that leaves the list altogether forgets its place, which releases the hold on
    // its last article. Unsubscribing sets kListed, so the place survives it.
    bool leaves_list = !(flags & NewsGroup::kSubscribed) && mask & old & NewsGroup::kListed;
    return !leaves_list || SetSince(group, TimeValue());
  });
  return done && transaction.Commit();
}

bool NewsBase::Subscribe(std::uint32_t number) {
  return SetGroupFlags(number, NewsGroup::kListed, NewsGroup::kSubscribed);
}

bool NewsBase::Unsubscribe(std::uint32_t number) {
  FileTransaction transaction({this, &spool()->file()});
  return transaction && SetGroupFlags(number, NewsGroup::kSubscribed, NewsGroup::kListed) && DropRequestsOf(number) &&
         transaction.Commit();
}

std::optional<NewsBase::GroupNames> NewsBase::ListUnreadGroups() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  GroupNames names;
  NewsGroup group;
  Found found = FindNextListedGroup(0, group);
  for (; found == Found::kFound; found = FindNextListedGroup(group.number, group)) {
    if (!(group.flags & NewsGroup::kSubscribed)) continue;
    const Found reader = FindAnyReader(group.number);
    if (reader == Found::kFailed) return std::nullopt;
    // Only kNone says that nobody reads the group; a failed search must not put it among the
    // unread ones.
    if (reader == Found::kNone)
      (group.flags & NewsGroup::kMailingList ? names.mailing_lists : names.newsgroups).push_back(group.name);
  }
  return found == Found::kFailed ? std::nullopt : std::optional(std::move(names));
}

bool NewsBase::DropOrphanListGroups(const RuleTables& rules) {
  constexpr std::uint16_t kSubscribedList = NewsGroup::kSubscribed | NewsGroup::kMailingList;
  FileTransaction transaction({this, &spool()->file()});
  if (!transaction) return false;
  NewsGroup group;
  Found found = FindNextListedGroup(0, group);
  // Unsubscribing during the walk is harmless: the group stays on the list as a listed one, and
  // the walk goes on from its number.
  for (; found == Found::kFound; found = FindNextListedGroup(group.number, group))
    if ((group.flags & kSubscribedList) == kSubscribedList && !rules.FindMailingList(MailingListName(group.name)) &&
        !Unsubscribe(group.number))
      return false;
  return found != Found::kFailed && transaction.Commit();
}

// ---- Where the news client goes on

bool NewsBase::SetSince(NewsGroup& group, TimeValue since) {
  // The base holds the last article's message for this group, so that hold must be released before
  // its number is forgotten.
  if (group.last_article != 0 && !ReleaseMessage(false, group.last_article)) return false;
  group.last_article = 0;
  group.since = since;
  return true;
}

TimeValue NewsBase::EffectiveSince(const NewsGroup& group) {
  constexpr std::int64_t kOldest = 93 * 86400;
  const TimeValue now = CurrentTime(), kept = now - group.keep_period;
  // The field is a time only without a last article. It is used if it is at most 93 days old and
  // not in the future.
  if (group.last_article == 0 && group.since >= now - kOldest && group.since <= now) return group.since;
  FileReadLock lock(*this);
  TimeValue collected = lock ? TimeValue(own_header().counter(kCollectionTime)) : TimeValue();
  // A time in the future means that the clock was set back; no article may be missed for that.
  return collected >= kept && collected <= now ? collected : kept;
}

bool NewsBase::SetGroupSince(std::uint32_t number, TimeValue since) {
  return ChangeGroup(number, [&](NewsGroup& group) { return SetSince(group, since); });
}

bool NewsBase::SetCollectionTime(TimeValue time) {
  FileTransaction transaction({this});
  if (!transaction) return false;
  own_header().counter(kCollectionTime) = time.Seconds();
  return transaction.Commit();
}

bool NewsBase::SetLastArticle(std::uint32_t number, std::uint32_t article, std::string_view message_id) {
  return ChangeGroup(number, [&](NewsGroup& group) {
    // The new hold is taken before SetSince releases the old one, so naming the same message again
    // doesn't let it go in between.
    std::optional<KnownMessage> message = AddReference(message_id);
    if (!message || !SetSince(group, TimeValue(article))) return false;
    // Must follow SetSince, which sets this to 0. A nonzero value tells that `since` now carries
    // the article number.
    group.last_article = message->number;
    return true;
  });
}

}  // namespace store
