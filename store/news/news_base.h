// The groups that the installation knows, who reads them, and the articles in them.
//
// Article texts are in the news spool; what a group lists is in a file of its own (GroupFile).
//
//   index 2 to 4  articles (BaseFile)
//         5  groups by the hash of their name         11  requested articles, by the hash of their Message-ID
//         6  groups by number                         12  articles whose thread is requested, with a count of users
//         7  groups on the user's list, by number     13  articles whose thread is killed in a group, likewise
//         8  all groups by name                       14  pages of kill rules
//         9  groups on the user's list, by name       15  rating services
//        10  who reads which group                    16  servers
//
// Every operation that changes something is a transaction of its own, or becomes a part of the caller's.
#pragma once

#include <array>
#include <vector>

#include "core/file/profile_store.h"
#include "store/news/news_group.h"
#include "store/news/news_server.h"
#include "store/records/base_file.h"
#include "store/rules/kill_rules.h"
#include "store/rules/rating_services.h"
#include "store/rules/rule_tables.h"

namespace store {

// An article that is to be fetched when the programs connect next.
struct ArticleRequest {
  enum Needs : std::uint8_t { kHeader = 1, kBody = 2, kForced = 4, kAll = 7 };  // kForced: a user asked for it

  std::string message_id;  // without its angle brackets
  std::uint8_t needs = kAll;
  std::uint8_t server = 0;
  std::uint16_t holders = 0;
  std::uint32_t group = 0;  // the only one that wants it; 0: several, or a user
};

class NewsBase : public BaseFile, public RatingRecords {
 public:
  using BaseFile::BaseFile;

  [[nodiscard]] bool Create(std::string_view path, std::uint16_t flags, PairedSpool& spool);
  [[nodiscard]] bool Open(std::string_view path, std::uint16_t flags, PairedSpool& spool, bool* not_found = nullptr);

  // ---- Groups
  [[nodiscard]] Found FindGroup(std::string_view name, NewsGroup& group);  // ignores case
  [[nodiscard]] Found FindGroup(std::uint32_t number, NewsGroup& group);
  [[nodiscard]] Found FindNextListedGroup(std::uint32_t after, NewsGroup& group);  // by number

  // Lists of groups step through their names and read the rows that show. A key that is gone finds nothing.
  static constexpr unsigned kAllNames = 8, kListedNames = 9;
  [[nodiscard]] Found ReadGroupRow(const GroupNameKey& key, unsigned names, NewsGroup& group);

  struct GroupCounts {
    std::uint32_t groups = 0, listed = 0;
    std::uint32_t flag_changes = 0;  // changes whenever a group's flags do
  };
  [[nodiscard]] std::optional<GroupCounts> CountGroups();

  struct GroupChange {
    std::string_view name;
    std::uint16_t flags = 0, mask = 0;  // the mask says which flags an old group takes over
    std::uint32_t keep_period = 0;      // these two are for a new group
    TimeValue since;
    std::optional<std::string> ratings;
    std::uint8_t servers = 0;  // that carry the group, one bit each
  };
  // Adds or updates the group and returns its number. Returns nothing for a name that is empty or too long.
  [[nodiscard]] std::optional<std::uint32_t> StoreGroup(const GroupChange& change);

  // Call this after a server has listed all its groups: any other group is marked as no longer carried by it. `listed`
  // must be sorted.
  [[nodiscard]] bool FinishGroupList(std::uint8_t server, const std::vector<std::uint32_t>& listed);
  // For a new base that replaces a damaged one: it gives out higher numbers than that, and goes on at its times.
  [[nodiscard]] bool ContinueFrom(NewsBase& former);
  // Adds a group from a salvaged base under its old number. It is not on the user's list and has no last article.
  [[nodiscard]] bool RestoreGroup(NewsGroup group);

  struct GroupSettings {
    std::uint16_t flags = 0;  // kHeadersOnly, kModerated, kAutoKeep, kLimited, kSuspended
    std::optional<std::uint32_t> keep_period;
    std::optional<TimeValue> since;
    std::optional<std::uint8_t> server;
    std::optional<std::int16_t> fetch_limit;
  };
  // What the user sets for a subscribed group.
  [[nodiscard]] bool SetGroupInfo(std::uint32_t number, const GroupSettings& settings);
  [[nodiscard]] bool SetGroupFlags(std::uint32_t number, std::uint16_t mask, std::uint16_t flags);
  [[nodiscard]] bool Subscribe(std::uint32_t number);
  // The group stays on the list until its articles are gone. What only this group wanted is no longer requested.
  [[nodiscard]] bool Unsubscribe(std::uint32_t number);

  struct GroupNames {
    std::vector<std::string> newsgroups, mailing_lists;
  };
  [[nodiscard]] std::optional<GroupNames> ListUnreadGroups();  // subscribed, but nobody reads them
  // Unsubscribes from mailing lists that have no rule any more.
  [[nodiscard]] bool DropOrphanListGroups(const RuleTables& rules);

  // ---- Where the news client resumes in a group
  TimeValue EffectiveSince(const NewsGroup& group);
  [[nodiscard]] bool SetGroupSince(std::uint32_t group, TimeValue since);
  [[nodiscard]] bool SetCollectionTime(TimeValue time);  // the start time for new groups
  [[nodiscard]] bool SetLastArticle(std::uint32_t group, std::uint32_t number, std::string_view message_id);

  // ---- Readers
  [[nodiscard]] Found FindAnyReader(std::uint32_t group);
  [[nodiscard]] Found FindReader(std::uint32_t group, std::uint32_t user);
  [[nodiscard]] std::optional<unsigned> CountReaders(std::uint32_t group);
  [[nodiscard]] bool AddReader(std::uint32_t group, std::uint32_t user);
  // Records that the user reads exactly these groups. Returns those that he has left.
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> SyncReaders(std::uint32_t user,
                                                                      const std::vector<std::uint32_t>& groups);
  [[nodiscard]] bool RemoveUserReaders(std::uint32_t user) { return SyncReaders(user, {}).has_value(); }

  // ---- Threads that users have requested or killed, by the article at which they did so
  [[nodiscard]] std::optional<unsigned> CountThreadRequests(std::uint32_t article);
  [[nodiscard]] bool AddThreadRequest(std::uint32_t article);
  [[nodiscard]] bool RemoveThreadRequest(std::uint32_t article);
  [[nodiscard]] std::optional<unsigned> CountThreadKills(std::uint32_t article, std::uint32_t group);
  [[nodiscard]] bool AddThreadKill(std::uint32_t article, std::uint32_t group);
  // Takes back the kill of one user, who may have made it in another group of a cross-posted thread.
  [[nodiscard]] bool RemoveThreadKill(std::uint32_t article, std::uint32_t group);
  // Whether all who read the group have killed the thread there: its later answers need no text then.
  [[nodiscard]] Found IsThreadKilledByAll(std::uint32_t article, std::uint32_t group);
  [[nodiscard]] std::optional<std::vector<std::uint32_t>> GroupsWithKilledThreads();
  struct ThreadMarks {
    std::uint32_t article = 0, group = 0;  // no group: the thread is requested
    unsigned users = 0;
  };
  [[nodiscard]] std::vector<ThreadMarks> ListThreadMarks();  // As far as they can be read.

  // ---- Requested articles
  [[nodiscard]] Found FindRequest(std::string_view message_id, ArticleRequest& request);
  // `position` starts as IndexKey() and stays valid when the base changes.
  [[nodiscard]] Found NextRequest(IndexKey& position, ArticleRequest& request);
  [[nodiscard]] bool AddRequest(std::string_view message_id, std::uint8_t needs, std::uint8_t server,
                                std::uint32_t group = 0);
  [[nodiscard]] bool RemoveRequest(std::string_view message_id);
  // The server that was to be asked doesn't have the article. Hands the request on to one of these (a bit for each)
  // that hasn't been asked yet; returns kNone if there is none.
  [[nodiscard]] Found PassRequestOn(std::string_view message_id, std::uint8_t servers);

  // ---- Kill rules
  // Loading deletes the rules for groups that are no longer subscribed.
  [[nodiscard]] bool LoadKillRules(KillRules& rules);
  [[nodiscard]] bool SaveKillRules(const KillRules::List& rules);

  // ---- Rating services
  [[nodiscard]] std::optional<std::vector<RatingServices::Record>> LoadRatings();
  // This makes the next sessions fetch the whole lists of groups, since the service may rate them.
  [[nodiscard]] std::optional<std::uint32_t> ReplaceRating(std::uint32_t old_id, std::string_view text) override;
  // Adds a service from a salvaged base under its old id, which the groups' ratings and the workgroups' limits name.
  [[nodiscard]] bool RestoreRating(const RatingServices::Record& rating);

  // ---- Servers
  // Returns the servers up to the highest stored number, and at least one. A server that isn't stored has an empty
  // host name. The passwords come from `settings`.
  [[nodiscard]] std::optional<std::vector<NewsServer>> LoadServers(const ProfileStore& settings);
  [[nodiscard]] bool StoreServer(const NewsServer& server);  // without its password
  // Returns the stored server that the group is read from.
  std::uint8_t ServerOf(const NewsGroup& group) const;
  std::uint8_t ServersOf(const NewsGroup& group) const;

  // Checks cheaply whether other programs have changed the base. The result's `current` is false if the check may have
  // missed a change.
  [[nodiscard]] std::optional<Update> PollChanges(std::uint32_t& known_counter);

 protected:
  void DeclareIndexes() override;
  std::uint16_t FileVersion() const override { return 19; }
  std::size_t ChangeSerialOffset() const override { return 52; }
  bool OnMessageReleased(std::uint32_t number) override;

 private:
  struct GroupEntry;

  Found FindGroupEntry(const RecordKey& key, GroupEntry& entry, const Matches& matches = {});
  bool SaveGroup(GroupEntry& entry);
  bool SetSince(NewsGroup& group, TimeValue since);
  bool ChangeGroup(std::uint32_t number, const std::function<bool(NewsGroup&)>& change);
  bool DropRequestsOf(std::uint32_t group);

  std::optional<unsigned> ReadCount(unsigned index, const std::string& value);
  bool ChangeCount(unsigned index, const std::string& value, int step);

  std::optional<std::vector<RuleText>> ReadKillRules(bool& dropped);
  bool WriteKillRules(const std::vector<RuleText>& rules);
  bool RefreshGroupLists();

  std::uint8_t stored_servers_ = 0xFF;
};

}  // namespace store
