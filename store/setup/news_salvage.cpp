/*
 * Builds a new news base and spool from a pair that may be damaged. SalvageNews runs a
 * NewsSalvage, whose base class SpoolSalvage calls the steps overridden here. Restore brings over
 * the groups first, then the articles from the spool, then marks, rules, ratings, servers and
 * requests. The order matters: CopyGroups fills the tables of names, arrival times and
 * subscriptions that CopyArticles and CopySettings read, and groups are unsubscribed only when
 * their articles are filed. A step that returns false ends the rebuild, while an article that
 * can't be read is just counted as lost.
 */
#include "store/setup/news_salvage.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "message/body/chunk_reader.h"
#include "store/news/group_files.h"
#include "store/news/news_index.h"
#include "store/records/seat_numbers.h"
#include "store/setup/damaged_file.h"
#include "store/setup/finish_rebuilds.h"
#include "store/setup/spool_salvage.h"
#include "store/spool/news_block.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

using Numbers = std::vector<std::uint32_t>;

// Of a group whose settings are lost, in seconds: the longest one that can be set. The letters of a mailing list are on
// no server, so none may go before somebody has said again how long they are to stay.
constexpr std::uint32_t kKeepPeriod = 32767u * 86400;

// What a stored text says of its article.
struct StoredArticle {
  std::uint32_t number = 0;
  std::vector<std::string> lines;
  MessageHeader header{true};
  ChunkList body;
  std::string block;
  std::optional<PackedText> packed;  // unless its body came after its header
};

// A record found by searching is believed only if its length is exactly what its own fields add up
// to and it has a number and a name. The size is tested first because the fixed part must be there
// before its fields can be read.
std::optional<std::uint64_t> RecogniseGroup(std::string& bytes) {
  if (bytes.size() < NewsGroupRecord::kFixedLength) return std::nullopt;
  const NewsGroupRecord group(bytes);
  const std::size_t length = NewsGroupRecord::kFixedLength + group.name_length() + group.ratings_length();
  const bool is_group = bytes.size() == length && group.number() && group.name_length();
  return is_group ? std::optional<std::uint64_t>(group.number()) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseMessage(std::string& bytes) {
  if (bytes.size() < MessageRecord::kFixedLength) return std::nullopt;
  const MessageRecord message(bytes);
  const bool is_message =
      bytes.size() == MessageRecord::kFixedLength + message.id_length() && message.number() && message.id_length();
  return is_message ? std::optional<std::uint64_t>(message.number()) : std::nullopt;
}

std::optional<std::uint64_t> RecogniseArticle(std::string& bytes) {
  if (bytes.size() < ArticleRecord::kFixedLength) return std::nullopt;
  const ArticleRecord article(bytes);
  // Each reference takes 4 bytes, so an article with 3 references must be 12 bytes longer than the
  // fixed part. The flag leaves out records that aren't filed.
  const bool is_article = bytes.size() == ArticleRecord::kFixedLength + 4u * article.reference_count() &&
                          article.message() && article.flags() & kArticleFiled;
  return is_article ? std::optional<std::uint64_t>(article.message()) : std::nullopt;
}

// The old texts are read through texts_ and spool_, while base_ is opened separately, so articles
// can be copied even if the old base is missing or doesn't open.
class NewsSalvage : public SpoolSalvage<NewsBase, NewsSpool> {
 public:
  NewsSalvage(const DataPaths& paths, RecordEngine& engine)
      : SpoolSalvage(paths, engine, {paths.news, "NEWSBASE", "NSPOOL", ScanNewsSpool, FinishNewsRebuild}),
        texts_(engine),
        old_groups_(texts_, paths.news, engine),
        spool_(old_groups_, engine),
        base_(engine),
        new_base_(engine),
        new_groups_(new_base_, rebuilt_.folder(), engine),
        new_spool_(new_groups_, engine) {}

  const SalvagedNews& result() const { return result_; }

 private:
  Files files() override { return {texts_, spool_, new_base_, new_spool_}; }
  void ReadOldBase() override {
    // An old base that is missing or can't be opened isn't an error: the rebuild goes on with what
    // the texts say.
    result_.has_old_base = PathExists(paths_.NewsBase()) && base_.Open(paths_.NewsBase(), kSalvageFlags, spool_);
    if (result_.has_old_base) result_.lost = CountMissingTexts(base_, messages_);
  }
  // The question whether articles may be left out comes last, since both counts are final only
  // then.
  bool Restore() override {
    return CopyGroups() && CopyArticles() && CopySettings() && WithdrawGroupFiles() &&
           MayLeaveOutUnread(base_, result_.articles, result_.lost);
  }
  void CloseOthers() override {
    if (base_.IsOpen()) base_.Abandon();
    new_groups_.CloseIdle();
  }

  // Gives nothing if the article isn't found, its block is too short for the fixed fields, or a
  // text or its header lines can't be read. The caller counts that as lost.
  std::optional<StoredArticle> Read(std::uint32_t number) {
    StoredArticle article;
    std::vector<PackedText> texts;
    ChunkList lines;
    if (spool_.ReadPacked(number, false, article.block, texts) != Found::kFound ||
        article.block.size() < NewsBlock::kFixedLength)
      return std::nullopt;
    for (const PackedText& text : texts) {
      // Header and body that came one after the other are stored as separate texts. An empty chunk
      // is put between them, so that they don't run together when read as one.
      if (&text != &texts.front()) lines.AppendChunk({});
      if (!SpoolFile::Expand(text, lines)) return std::nullopt;
    }
    ChunkReader reader(lines);
    if (!reader.ReadHeaderLines(article.lines, true)) return std::nullopt;
    article.number = number;
    article.body = reader.TakeRest();
    article.header.ParseHeaders(article.lines);
    // A single packed text holds the whole article and can be handed on as it is. With two, the
    // first would be without the body, so `packed` stays empty.
    if (texts.size() == 1) article.packed = std::move(texts.front());
    return article;
  }

  // ---- Groups. All are subscribed until the articles are in them.
  bool CopyGroups() {
    constexpr std::uint32_t kMessagesBetween = 1'000'000;  // users' marks may name what is gone
    constexpr unsigned kByNumber = 4;
    constexpr std::size_t kKeyLength = 8;
    FileTransaction transaction({&new_base_, &new_spool_});
    if (!transaction) return false;
    const bool goes_on = result_.has_old_base && !base_.is_damaged() && new_base_.ContinueFrom(base_);
    DamagedFile file(base_);
    if (result_.has_old_base) old_messages_ = file.Find(kByNumber, kKeyLength, RecogniseMessage);
    // The highest number in use, from the texts and from the old base's records. If the texts end
    // at 5200 and the records at 5310, new numbers start beyond 1,005,310. Without any texts it
    // starts at 0, as an empty set has no last element.
    std::uint32_t last = messages_.empty() ? 0 : *messages_.rbegin();
    if (!old_messages_.places.empty())
      last = std::max(last, static_cast<std::uint32_t>(old_messages_.places.rbegin()->first));
    if (!goes_on && !new_base_.SkipNumbers(last + kMessagesBetween)) return false;
    // The groups are then made later by NeedGroups, from the headers of the articles.
    if (!result_.has_old_base) return transaction.Commit();
    IndexKey first_reader;
    // An index without a first entry counts as unknown too, so that RestoreReaders takes too many
    // readers rather than too few.
    knows_readers_ = first_reader.First(base_, news_index::kReaders) == Found::kFound;
    StoredRecord record;
    for (const auto& [number, place] : file.Find(news_index::kGroups, kKeyLength, RecogniseGroup).places)
      if (base_.LoadRecord(place, record) && RecogniseGroup(record.bytes) == number &&
          !CopyGroup(NewsGroupRecord(record.bytes).ToGroup()))
        return false;
    return transaction.Commit();
  }
  bool CopyGroup(const NewsGroup& group) {
    const bool is_listed = group.flags & NewsGroup::kOnList;
    if (!AddGroup(group, is_listed)) return false;
    if (!is_listed) return true;
    // CopyGroup subscribes to listed groups even if the user had not, and CopySettings undoes it
    // for those noted here.
    if (!(group.flags & NewsGroup::kSubscribed)) unsubscribed_.push_back(group.number);
    if (!RestoreReaders(group.number)) return false;
    ReadArrivals(group);
    return RestoreLastArticle(group);
  }
  // What one reader kills stays with the others, so there must be none too few. Where the old base doesn't say who
  // reads a group, all who have ever read news do, until they next start LARKMOOR.
  bool RestoreReaders(std::uint32_t group) {
    for (std::uint32_t user = 1; user <= kLastUser; ++user) {
      // Without a usable index each user counts as kFailed, and the news file in his folder
      // decides. Where the index says that he isn't a reader, that file isn't asked.
      const Found known = knows_readers_ ? base_.FindReader(group, user) : Found::kFailed;
      const bool is_reader =
          known == Found::kFound || (known == Found::kFailed && PathExists(paths_.UserFolder(user) + "USERNEWS"));
      if (is_reader && !new_base_.AddReader(group, user)) return false;
    }
    return true;
  }
  // So that the next session neither misses articles nor fetches any again.
  bool RestoreLastArticle(const NewsGroup& group) {
    StoredRecord record;
    const auto place = old_messages_.places.find(group.last_article);
    // An article whose record is gone leaves the group without this mark, which doesn't stop the
    // rebuild.
    if (place == old_messages_.places.end() || !base_.LoadRecord(place->second, record)) return true;
    const std::string id(MessageRecord(record.bytes).id());
    // The reference brings the id into the new base under its old number for as long as
    // SetLastArticle needs it, and is released straight afterwards.
    const std::optional<BaseFile::KnownMessage> mention = new_base_.AddReference(id, 1, group.last_article);
    return mention && new_base_.SetLastArticle(group.number, group.last_article_number(), id) &&
           new_base_.ReleaseMessage(false, mention->number);
  }
  // Articles expire by these times, which only the group's own file has.
  void ReadArrivals(const NewsGroup& group) {
    constexpr unsigned kArticles = 2, kIndexCount = 10;
    constexpr std::size_t kKeyLength = 8;
    const std::string path = paths_.news + GroupFileName(group.name, group.number);
    RecordFile file(engine_);
    if (!PathExists(path) || !file.Open(path, kIndexCount, kSalvageFlags, 0)) return;
    StoredRecord record;
    for (const auto& [article, place] : DamagedFile(file).Find(kArticles, kKeyLength, RecogniseArticle).places)
      if (file.LoadRecord(place, record) && RecogniseArticle(record.bytes) == article)
        arrivals_.emplace(article, ArticleRecord(record.bytes).arrival());
    file.Abandon();
  }
  bool AddGroup(const NewsGroup& group, bool subscribe) {
    // A number that is already there counts as done, so a group is restored once.
    if (!groups_.emplace(group.number, group.name).second) return true;
    return new_base_.RestoreGroup(group) && (!subscribe || new_base_.Subscribe(group.number));
  }
  // The article's groups, by the names that stand in its header.
  bool NeedGroups(const StoredArticle& article) {
    // NewsBlock works on a string that can be changed, and the article is constant here, hence the
    // copy.
    std::string bytes = article.block;
    const Numbers numbers = NewsBlock(bytes).named_groups();
    const std::vector<std::string>& names = article.header.newsgroups;
    // The two lists are matched by position, and what is left over in the longer one is ignored.
    // With numbers 12, 0, 15 and names a, b, c, the 0 is skipped, and 15 becomes c if it isn't
    // known yet.
    for (std::size_t i = 0; i < std::min(numbers.size(), names.size()); ++i) {
      if (numbers[i] == 0 || groups_.contains(numbers[i])) continue;
      NewsGroup group;
      group.number = numbers[i];
      group.name = names[i];
      // It comes to 2,831,068,800 seconds, which fits into 32 bits only without a sign.
      group.keep_period = kKeepPeriod;
      if (IsMailingListName(group.name)) group.flags = NewsGroup::kMailingList;
      NewsGroup same;
      // Another group may have this name under a different number. It is left alone, and so is a
      // name that couldn't be looked up.
      if (new_base_.FindGroup(group.name, same) != Found::kNone) continue;
      if (!AddGroup(group, true) || !RestoreReaders(group.number)) return false;
      result_.has_lost_settings = true;
    }
    return true;
  }

  // ---- Articles

  // Nobody misses the new files after a crash, so the transactions need only be so small that not too many groups'
  // files are open at once.
  bool CopyArticles() {
    constexpr std::size_t kMostArticles = 5000, kMostGroups = 100;
    for (auto next = messages_.begin(); next != messages_.end();) {
      FileTransaction transaction({&new_base_, &new_spool_});
      if (!transaction) return false;
      std::set<std::uint32_t> groups;
      // The number of groups is tested before an article and not after it: with 99 groups open,
      // one article in 3 new groups still goes in and makes 102.
      for (std::size_t i = 0; i < kMostArticles && groups.size() < kMostGroups && next != messages_.end();
           ++i, ++next) {
        std::optional<StoredArticle> article = Read(*next);
        if (!article) {
          ++result_.lost;
          continue;
        }
        // NeedGroups must come first, because it reads the group names from the header, and
        // CopyArticle replaces them.
        if (!NeedGroups(*article) || !CopyArticle(*article)) return false;
        for (std::uint32_t group : NewsBlock(article->block).groups()) groups.insert(group);
      }
      if (!transaction.Commit()) return false;
    }
    return true;
  }
  bool CopyArticle(StoredArticle& article) {
    NewsBlock block(article.block);
    MessageHeader& header = article.header;
    header.flags = block.flags();
    // Filing the article again must not carry out its cancellations a second time.
    header.cancelled_ids.clear();  // that is done
    header.has_control = false;
    header.newsgroups.clear();
    // Without its group's file, its time here begins anew.
    const auto arrival = arrivals_.find(article.number);
    header.received_time = arrival == arrivals_.end() ? TimeValue() : arrival->second;
    // The names now come from the groups the block lists, not from the header. A group that could
    // not be restored is left out.
    for (std::uint32_t group : block.groups())
      if (auto known = groups_.find(group); known != groups_.end()) header.newsgroups.push_back(known->second);
    // One whose body was taken away gets none, and isn't fetched again.
    const bool is_withdrawn = block.flags() & kArticleWithdrawn;
    const bool has_body = block.flags() & kArticleHasBody || is_withdrawn;
    MessageText text{.header = article.lines, .has_empty_line = has_body, .body = &article.body};
    if (article.packed) text.packed = &*article.packed;
    // The old number, set and references go along, so that users' marks and the threads still fit.
    std::optional<NewsSpool::Filed> filed =
        new_spool_.FileArticle({&header, text, has_body, {article.number, block.set(), block.references()}});
    if (!filed) return false;
    // An article counts as recovered if it got a number and its message wasn't known before;
    // anything else is added to the lost ones.
    ++(filed->message && !filed->was_known ? result_.articles : result_.lost);
    return filed->message == 0 || !is_withdrawn ||
           new_spool_.WithdrawArticle(filed->message, block.fragment() & ArticleRecord::kNotWantedAgain) !=
               Found::kFailed;
  }

  // A thread can be marked at an article that is gone, as long as others refer to it.
  bool CopyThreadMarks() {
    for (const NewsBase::ThreadMarks& marks : base_.ListThreadMarks()) {
      StoredRecord article;
      if (new_base_.FindMessageNumber(marks.article, article) != Found::kFound) continue;
      // A mark is stored once with the number of its users, and the calls add one user at a time,
      // so 3 users need 3 calls. Marks without a group are requests.
      for (unsigned user = 0; user < marks.users; ++user)
        if (!(marks.group ? new_base_.AddThreadKill(marks.article, marks.group)
                          : new_base_.AddThreadRequest(marks.article)))
          return false;
    }
    return true;
  }

  // ---- The rest
  bool CopySettings() {
    FileTransaction transaction({&new_base_, &new_spool_});
    if (!transaction) return false;
    if (result_.has_old_base) {
      if (!CopyThreadMarks()) return false;
      KillRules rules;
      const auto ratings = base_.LoadRatings();
      const auto servers = base_.LoadServers(ProfileStore());
      // If one of the three can't be read, the old base is reported as missing, though the parts
      // that could be read are still copied below.
      result_.has_old_base = base_.LoadKillRules(rules) && ratings && servers;
      if (!new_base_.SaveKillRules(*rules.rules())) return false;
      for (const RatingServices::Record& rating : ratings.value_or(std::vector<RatingServices::Record>()))
        if (!new_base_.RestoreRating(rating)) return false;
      for (const NewsServer& server : servers.value_or(std::vector<NewsServer>()))
        if (!server.host.empty() && !new_base_.StoreServer(server)) return false;
      IndexKey position;
      ArticleRequest request;
      while (base_.NextRequest(position, request) == Found::kFound)
        for (int holder = 0; holder < std::max<int>(request.holders, 1); ++holder)
          if (!new_base_.AddRequest(request.message_id, request.needs, request.server, request.group)) return false;
    }
    // Comes after CopyArticles, which files into these groups while they are still subscribed.
    for (std::uint32_t group : unsubscribed_)
      if (!new_base_.Unsubscribe(group)) return false;
    return transaction.Commit();
  }

  // The file of a group that has no articles any more would not fit the new base.
  bool WithdrawGroupFiles() {
    return std::ranges::all_of(
        groups_, [this](const auto& group) { return rebuilt_.Withdraw(GroupFileName(group.second, group.first)); });
  }

  // Members are built in this order, and each takes those above it: the group files need their
  // base, and the spool needs the group files.
  NewsBase texts_;
  GroupFiles old_groups_;
  NewsSpool spool_;
  NewsBase base_, new_base_;
  GroupFiles new_groups_;
  NewsSpool new_spool_;
  // Names by group number. An entry also means that the group has been added to the new base.
  std::map<std::uint32_t, std::string> groups_;
  // Places in the old base by message number, used for the highest number and for the last article
  // of each group.
  DamagedFile::Records old_messages_;
  std::unordered_map<std::uint64_t, TimeValue> arrivals_;
  Numbers unsubscribed_;
  bool knows_readers_ = false;
  SalvagedNews result_;
};

}  // namespace

std::optional<SalvagedNews> SalvageNews(const DataPaths& paths, RecordEngine& engine) {
  // Run drives the steps above. If it fails, the result is dropped, however much of it was counted
  // already.
  NewsSalvage salvage(paths, engine);
  return salvage.Run() ? std::optional(salvage.result()) : std::nullopt;
}

}  // namespace store
