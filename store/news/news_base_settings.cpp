// Kill rules and servers.
//
// A page of kill rules:
//    0  u16  number of the page
//    2  u16  number of rules
//    8       the rules (rule_page.h)
//
// A server:
//    0  u16  number
//    2  u16  flags
//    4  u16  articles to take from a group whose position is unknown
//    6  u16  commands under way at once
//    8  u32  when it last gave its list of groups
//   12  u16  seconds to wait for a connection, 14 for a command, 16 a third one
//   18  u16  seconds between two runs
//   32       host, dial-up connection, account and port, each ended by a NUL
#include <bit>

#include "core/records/file_transaction.h"
#include "store/news/news_base.h"
#include "store/news/news_index.h"

namespace store {

using namespace news_index;

namespace {

class KillPage : public RecordView {
 public:
  using RecordView::RecordView;
  auto page() const { return At<std::uint16_t>(0); }
  auto count() const { return At<std::uint16_t>(2); }
  // Everything behind the head up to the end of the record. The number of rules in it is known
  // only from count().
  std::string_view entries() const { return Bytes(RulePage::kHeadLength, size() - RulePage::kHeadLength); }
};

class ServerRecord : public RecordView {
 public:
  // The texts start here. Bytes 20 to 31 have no accessor, and ServerBytes writes them as zeros.
  static constexpr std::size_t kFixedLength = 32;
  // These values are stored in the file, so changing one would alter the meaning of existing
  // records.
  enum Flags { kEnabled = 1, kRefresh = 2, kNewNews = 4, kXover = 8, kXhdr = 16, kReserved = 32 };

  using RecordView::RecordView;
  auto number() const { return At<std::uint16_t>(0); }
  auto flags() const { return At<std::uint16_t>(2); }
  auto max_back() const { return At<std::uint16_t>(4); }
  auto max_queue() const { return At<std::uint16_t>(6); }
  auto last_group_list() const { return At<TimeValue>(8); }
  auto connect_timeout() const { return At<std::uint16_t>(12); }
  auto command_timeout() const { return At<std::uint16_t>(14); }
  auto reserved_timeout() const { return At<std::uint16_t>(16); }
  auto interval() const { return At<std::uint16_t>(18); }
};

// The number comes from the index key, not from the copy in the record.
NewsServer ReadServer(const std::string& bytes, std::uint32_t number) {
  ServerRecord record(bytes);
  const unsigned flags = record.flags();
  NewsServer server{.number = number};
  server.is_enabled = flags & ServerRecord::kEnabled;
  server.refresh_groups = flags & ServerRecord::kRefresh;
  server.use_newnews = flags & ServerRecord::kNewNews;
  server.use_xover = flags & ServerRecord::kXover;
  server.use_xhdr = flags & ServerRecord::kXhdr;
  server.reserved_flag = flags & ServerRecord::kReserved;
  server.max_back = record.max_back();
  server.max_queue = record.max_queue();
  server.last_group_list = record.last_group_list();
  server.connect_timeout = record.connect_timeout();
  server.command_timeout = record.command_timeout();
  server.reserved_timeout = record.reserved_timeout();
  server.interval = record.interval();
  // The texts follow one another in the order in which ServerBytes writes them. A host of four
  // letters fills 32 to 35 with its NUL at 36, so the connection starts at 37.
  std::size_t at = ServerRecord::kFixedLength;
  for (std::string* text : {&server.host, &server.connection, &server.account, &server.port}) {
    // A record may end early; the texts that it lacks keep their defaults.
    if (at >= bytes.size()) break;
    *text = bytes.substr(at, bytes.find('\0', at) - at);
    at += text->size() + 1;
  }
  return server;
}

// Builds the whole record anew, so the caller has to fill in every field: one left at its default
// replaces the stored value.
std::string ServerBytes(const NewsServer& server) {
  std::string bytes(ServerRecord::kFixedLength, '\0');
  // Each text is cut at its first NUL, because a NUL inside it would shift all later texts when
  // ReadServer splits them. An empty text still writes its NUL and so keeps its place.
  for (const std::string* text : {&server.host, &server.connection, &server.account, &server.port})
    bytes += text->substr(0, text->find('\0')) + '\0';
  ServerRecord record(bytes);
  unsigned flags = 0;
  if (server.is_enabled) flags |= ServerRecord::kEnabled;
  if (server.refresh_groups) flags |= ServerRecord::kRefresh;
  if (server.use_newnews) flags |= ServerRecord::kNewNews;
  if (server.use_xover) flags |= ServerRecord::kXover;
  if (server.use_xhdr) flags |= ServerRecord::kXhdr;
  if (server.reserved_flag) flags |= ServerRecord::kReserved;
  record.number() = static_cast<std::uint16_t>(server.number);
  record.flags() = static_cast<std::uint16_t>(flags);
  record.max_back() = server.max_back;
  record.max_queue() = server.max_queue;
  record.last_group_list() = server.last_group_list;
  record.connect_timeout() = server.connect_timeout;
  record.command_timeout() = server.command_timeout;
  record.reserved_timeout() = server.reserved_timeout;
  record.interval() = server.interval;
  return bytes;
}

}  // namespace

// ---- Kill rules

std::optional<std::vector<RuleText>> NewsBase::ReadKillRules(bool& dropped) {
  // Nothing is deleted here. Rules of groups that aren't subscribed are left out of the result and
  // reported through `dropped`, which is set to true but never back to false.
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  std::vector<RuleText> rules;
  StoredRecord record;
  ShortIndexKey key;
  Found found = key.First(*this, kKillPages);
  for (; found == Found::kFound; found = key.Next(*this, kKillPages)) {
    if (!LoadRecord(key.record(), record)) return std::nullopt;
    KillPage page(record.bytes);
    for (RuleText& rule : UnpackRules(page.count(), page.entries())) {
      // Declared anew for each rule, so that a name that isn't found can't inherit the flags of
      // the group before it.
      NewsGroup group;
      // A failed search must not count as unsubscribed, or LoadKillRules would delete the rule for
      // good because of a read error.
      if (FindGroup(rule.group, group) == Found::kFailed) return std::nullopt;
      if (group.flags & NewsGroup::kSubscribed)
        rules.push_back(std::move(rule));
      else
        dropped = true;
    }
  }
  return found == Found::kFailed ? std::nullopt : std::optional(std::move(rules));
}

// The caller's rules are replaced only at the very end, so they are unchanged after a failure.
bool NewsBase::LoadKillRules(KillRules& rules) {
  bool dropped = false;
  std::optional<std::vector<RuleText>> texts = ReadKillRules(dropped);
  if (texts && dropped && !(flags() & kExclusive)) {  // A base that is being salvaged stays as it is.
    FileTransaction transaction({this});
    // The lock of the first reading is gone, and another program may have changed the pages since.
    // They are read again within the transaction, and only that result is written back.
    if (!transaction || !(texts = ReadKillRules(dropped)) || !WriteKillRules(*texts) || !transaction.Commit())
      return false;
  }
  if (!texts) return false;
  // The lock is not held here, because a faulty rule is shown to the user.
  KillRules::List list;
  // A text that yields no rule is left out of the list but stays in its page.
  for (const RuleText& text : *texts)
    if (std::optional<KillRule> rule = KillRule::FromText(text)) list.push_back(std::move(*rule));
  rules.Replace(std::move(list));
  return true;
}

// Deletes all pages before it adds the new ones, so it must run within the caller's transaction;
// otherwise a failure halfway would lose rules.
bool NewsBase::WriteKillRules(const std::vector<RuleText>& rules) {
  ShortIndexKey key;
  Found found = key.First(*this, kKillPages);
  for (; found == Found::kFound; found = key.Next(*this, kKillPages))
    if (!key.Delete(*this, kKillPages) || !IndexedFile::DeleteRecord(key.record())) return false;
  if (found == Found::kFailed) return false;
  std::uint16_t number = 0;
  // Pages are numbered from 0 in the order in which PackRules returns them. The number goes into
  // both the record and the key, so it is raised only when both have it.
  for (const RulePage& page : PackRules(rules)) {
    StoredRecord record{.bytes = std::string(RulePage::kHeadLength, '\0') + page.entries};
    KillPage view(record.bytes);
    view.page() = number;
    view.count() = page.count;
    if (!AppendRecord(record, {{kKillPages, number++}})) return false;
  }
  return BumpChangeSerial();
}

bool NewsBase::SaveKillRules(const KillRules::List& rules) {
  // The texts are made before the transaction begins, which keeps the transaction down to the
  // writing.
  std::vector<RuleText> texts;
  for (const KillRule& rule : rules) texts.push_back(rule.ToText());
  FileTransaction transaction({this});
  return transaction && WriteKillRules(texts) && transaction.Commit();
}

// ---- Servers

std::optional<std::vector<NewsServer>> NewsBase::LoadServers(const ProfileStore& settings) {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  const TimeValue first_list(own_header().counter(kFirstGroupList));
  std::vector<NewsServer> servers;
  std::uint8_t stored = 0;
  StoredRecord record;
  ShortIndexKey key;
  Found found = key.First(*this, kServers);
  // Servers are also kept as bits of one byte, so a key from kNewsServers on ends the loop. Gaps
  // are filled with servers that have only a number, which keeps each server at the index that
  // equals its number: keys 0 and 3 give four entries.
  for (; found == Found::kFound && key.value() < kNewsServers; found = key.Next(*this, kServers)) {
    if (!LoadRecord(key.record(), record)) return std::nullopt;
    while (servers.size() < key.value()) servers.push_back({.number = static_cast<std::uint32_t>(servers.size())});
    NewsServer server = ReadServer(record.bytes, key.value());
    // Only server 0 falls back on the time in the header, which ReplaceRating resets to make it
    // fetch its whole list.
    if (server.number == 0 && !server.last_group_list.IsSet()) server.last_group_list = first_list;
    // A password is filed under the account if there is one, so servers with the same account
    // share it; otherwise it is filed under the server's number.
    server.password = server.account.empty()
                          ? settings.GetString("ENEWS", std::to_string(server.number), "NewsPassword")
                          : settings.GetString("ACCESS", server.account, "NewsPassword");
    // A record without a host is returned but doesn't count as stored when a server is chosen for
    // a group.
    if (!server.host.empty()) stored = static_cast<std::uint8_t>(stored | 1 << key.value());
    servers.push_back(std::move(server));
  }
  if (found == Found::kFailed) return std::nullopt;
  if (servers.empty()) servers.push_back({.last_group_list = first_list});
  // ServerOf and ServersOf choose by this mask. It is set only after a complete reading and starts
  // as 0xFF, which admits every server. StoreServer doesn't touch it, so a new host counts there
  // after the next LoadServers.
  stored_servers_ = stored;
  return servers;
}

bool NewsBase::StoreServer(const NewsServer& server) {
  if (server.number >= kNewsServers) return false;
  const RecordKeys keys{{kServers, static_cast<std::uint16_t>(server.number)}};
  FileTransaction transaction({this});
  StoredRecord record;
  // The search comes before the bytes are replaced, because it fills the record with what is
  // stored. A failed search must not lead to AppendRecord, which could add a second record under
  // the same key.
  Found found = transaction ? FindRecord(keys.front(), record) : Found::kFailed;
  record.bytes = ServerBytes(server);
  bool done = found == Found::kFound ? SaveRecord(record, keys) : found == Found::kNone && AppendRecord(record, keys);
  return done && transaction.Commit();
}

// Each server lists all its groups again, not only the new ones.
bool NewsBase::RefreshGroupLists() {
  ShortIndexKey key;
  StoredRecord record;
  Found found = key.First(*this, kServers);
  for (; found == Found::kFound; found = key.Next(*this, kServers)) {
    if (!LoadRecord(key.record(), record)) return false;
    // Only this bit changes; the rest of the record, including the bytes that ServerBytes would
    // set to zero, is saved as it was read.
    ServerRecord(record.bytes).flags() |= ServerRecord::kRefresh;
    if (!SaveRecord(record, {})) return false;
  }
  // The loop ends with kNone once all servers are done; kFailed means that some may lack the flag.
  return found == Found::kNone;
}

std::uint8_t NewsBase::ServerOf(const NewsGroup& group) const {
  std::lock_guard guard(lock());
  // Servers that carry the group but aren't stored don't count. If that leaves none, any stored
  // server will do.
  const unsigned known = group.servers & stored_servers_, servers = known ? known : stored_servers_;
  const unsigned chosen = (group.flags & NewsGroup::kServerBits) >> kServerShift;
  if (servers == 0) return 0;
  // The user's choice holds only if that server is among them; otherwise the lowest one is taken.
  // With group servers 0b0110 and stored ones 0b0101, 0b0100 remains, so a choice of 1 leads to
  // server 2.
  return static_cast<std::uint8_t>(servers >> chosen & 1 ? chosen : std::countr_zero(servers));
}

// The result has at least one bit: if no stored server is known to carry the group, it is the bit
// of the one that ServerOf picks. ServerOf takes the same lock again while it is held here, so
// that lock has to be recursive.
std::uint8_t NewsBase::ServersOf(const NewsGroup& group) const {
  std::lock_guard guard(lock());
  const unsigned servers = group.servers & stored_servers_;
  return static_cast<std::uint8_t>(servers ? servers : 1u << ServerOf(group));
}

}  // namespace store
