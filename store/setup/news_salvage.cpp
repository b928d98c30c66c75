#include "store/setup/news_salvage.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/file/path_names.h"
#include "core/records/file_transaction.h"
#include "message/body/chunk_reader.h"
#include "store/news/group_files.h"
#include "store/news/user_news_file.h"
#include "store/records/seat_numbers.h"
#include "store/setup/salvage_steps.h"
#include "store/setup/spool_scan.h"
#include "store/setup/strings.h"
#include "store/spool/news_block.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

using Numbers = std::vector<std::uint32_t>;

constexpr std::uint32_t kKeepPeriod = 30 * 86400;  // seconds; of a group whose settings are lost

// What a stored text says of its article.
struct StoredArticle {
  std::uint32_t number = 0;
  std::vector<std::string> lines;
  MessageHeader header{true};
  ChunkList body;
  std::string block;
};

class Salvage {
 public:
  Salvage(const DataPaths& paths, RecordEngine& engine)
      : paths_(paths),
        engine_(engine),
        built_(paths.news + "NEWSBASE.new/"),
        texts_(engine),
        old_groups_(texts_, paths.news, engine),
        spool_(old_groups_, engine),
        base_(engine),
        new_base_(engine),
        new_groups_(new_base_, built_, engine),
        new_spool_(new_groups_, engine),
        marks_(engine) {}

  std::optional<SalvagedNews> Run() {
    RemoveBuilt();
    constexpr std::uint16_t kFlags = IndexedFile::kCommit;
    bool done = CreateDirectoryPath(built_) && OpenOld() && new_base_.Create(built_ + "NEWSBASE", kFlags, new_spool_) &&
                new_spool_.Create(built_ + "NSPOOL", new_base_) && CopyGroups() && CopyNumbers() && CopyArticles() &&
                CopySettings();
    if (base_.IsOpen()) base_.Abandon();
    if (spool_.IsOpen()) spool_.Abandon();
    if (texts_.IsOpen()) static_cast<void>(texts_.Remove());
    std::vector<std::string> groups = GroupFileNames();
    new_groups_.CloseIdle();
    done = done && new_spool_.Close() && new_base_.Close() &&
           (PutInPlace(groups) || ReportSalvageFailure(paths_.news, text::kSalvageNotPutInPlace)) && AttachMarks();
    if (new_spool_.IsOpen()) new_spool_.Abandon();
    if (new_base_.IsOpen()) new_base_.Abandon();
    RemoveBuilt();
    return done ? std::optional(result_) : std::nullopt;
  }

 private:
  bool OpenOld() {
    if (!PrepareSpool(paths_.NewsSpool(), engine_)) return false;
    std::optional<std::vector<TextKey>> keys = ScanNewsSpool(paths_.NewsSpool());
    if (!keys || !texts_.Create(built_ + "TEXTS", 0, spool_)) return false;
    FileWriteLock lock(texts_);
    if (!lock) return false;
    for (const TextKey& key : *keys) {
      if (!texts_.AddTextEntry(key)) return false;
      articles_.insert(key.message());
    }
    if (!lock.End()) return false;
    if (!spool_.Open(paths_.NewsSpool(), kSalvageFlags, texts_))
      return ReportSalvageFailure(paths_.NewsSpool(), text::kSpoolUnreadable);
    result_.has_old_base =
        PathExists(paths_.NewsBase()) && base_.Open(paths_.NewsBase(), kSalvageFlags, spool_) && base_.HasIndexes();
    if (result_.has_old_base) result_.lost = CountMissingTexts(base_, articles_);
    return true;
  }

  std::optional<StoredArticle> Read(std::uint32_t number) {
    std::optional<StoredText> text = spool_.ReadMessage(number);
    StoredArticle article;
    if (!text || !text->found || text->header.size() < NewsBlock::kFixedLength) return std::nullopt;
    ChunkReader reader(text->lines);
    if (!reader.ReadHeaderLines(article.lines, true)) return std::nullopt;
    article.number = number;
    article.body = reader.TakeRest();
    article.header.ParseHeaders(article.lines);
    article.block = std::move(text->header);
    return article;
  }

  // ---- Groups. All are subscribed until the articles are in them.
  bool CopyGroups() {
    if (!result_.has_old_base) return true;
    // Numbers are given out one after the other. Each is looked up, since the lists of them may be damaged.
    constexpr std::uint32_t kLongestGap = 10000;
    FileTransaction transaction({&new_base_, &new_spool_});
    if (!transaction) return false;
    for (std::uint32_t number = 1, last = 0; number <= last + kLongestGap; ++number) {
      NewsGroup group;
      if (base_.FindGroup(number, group) != Found::kFound || group.number != number) continue;
      last = number;
      const std::uint16_t flags = group.flags;
      group.ratings.clear();  // they name the rating services by their old records
      if (!AddGroup(group, flags & NewsGroup::kOnList)) return false;
      if (!(flags & NewsGroup::kOnList)) continue;
      if (!(flags & NewsGroup::kSubscribed)) unsubscribed_.push_back(number);
      for (std::uint32_t user = 1; user <= kLastUser; ++user)
        if (base_.FindReader(number, user) == Found::kFound && !new_base_.AddReader(number, user)) return false;
    }
    return transaction.Commit();
  }
  bool AddGroup(const NewsGroup& group, bool subscribe) {
    if (!groups_.emplace(group.number, group.name).second) return true;
    return new_base_.RestoreGroup(group) && (!subscribe || new_base_.Subscribe(group.number));
  }
  // The article's groups, by the names that stand in its header.
  bool NeedGroups(const StoredArticle& article) {
    std::string bytes = article.block;
    const Numbers numbers = NewsBlock(bytes).named_groups();
    const std::vector<std::string>& names = article.header.newsgroups;
    for (std::size_t i = 0; i < std::min(numbers.size(), names.size()); ++i) {
      if (numbers[i] == 0 || groups_.contains(numbers[i])) continue;
      NewsGroup group;
      group.number = numbers[i];
      group.name = names[i];
      group.keep_period = kKeepPeriod;
      if (IsMailingListName(group.name)) group.flags = NewsGroup::kMailingList;
      NewsGroup same;
      if (new_base_.FindGroup(group.name, same) == Found::kNone && !AddGroup(group, true)) return false;
    }
    return true;
  }

  // ---- Articles
  // Before any article is stored, all that they name get their old numbers.
  bool CopyNumbers() {
    FileTransaction transaction({&new_base_, &new_spool_});
    if (!transaction) return false;
    auto restore = [&](const std::string& id, std::uint32_t number) {
      if (id.empty() || number == 0) return true;
      std::optional<BaseFile::KnownMessage> known = new_base_.FindByMessageId(id);
      if (!known || known->number) return known.has_value();
      mentioned_.push_back(number);
      return new_base_.RestoreMention(id, number);
    };
    for (std::uint32_t number : articles_) {
      std::optional<StoredArticle> article = Read(number);
      if (!article) continue;
      const MessageHeader& header = article->header;
      NewsBlock block(article->block);
      std::vector<std::string> names(header.references.rbegin(), header.references.rend());
      if (names.empty()) names = {header.in_reply_to};
      const Numbers references = block.references();
      if (!NeedGroups(*article) || !restore(header.message_id, number) || !restore(header.partial_id, block.set()))
        return false;
      for (std::size_t i = 0; i < std::min(references.size(), names.size()); ++i)
        if (!restore(names[i], references[i])) return false;
    }
    return transaction.Commit();
  }

  bool CopyArticles() {
    constexpr std::size_t kBatch = 50;
    for (auto next = articles_.begin(); next != articles_.end();) {
      FileTransaction transaction({&new_base_, &new_spool_});
      if (!transaction) return false;
      for (std::size_t i = 0; i < kBatch && next != articles_.end(); ++i, ++next) {
        std::optional<StoredArticle> article = Read(*next);
        if (!article)
          ++result_.lost;
        else if (!CopyArticle(*article))
          return false;
      }
      if (!transaction.Commit()) return false;
    }
    return true;
  }
  bool CopyArticle(StoredArticle& article) {
    NewsBlock block(article.block);
    MessageHeader& header = article.header;
    header.flags = block.flags();
    header.cancelled_ids.clear();  // that is done
    header.has_control = false;
    header.newsgroups.clear();
    for (std::uint32_t group : block.groups())
      if (auto known = groups_.find(group); known != groups_.end()) header.newsgroups.push_back(known->second);
    // One whose body was taken away gets none, and isn't fetched again.
    const bool is_withdrawn = block.flags() & kArticleWithdrawn;
    const bool has_body = block.flags() & kArticleHasBody || is_withdrawn;
    std::optional<NewsSpool::Filed> filed = new_spool_.FileArticle(
        {&header, {.header = article.lines, .has_empty_line = has_body, .body = &article.body}, has_body});
    if (!filed) return false;
    ++(filed->message && !filed->was_known ? result_.articles : result_.lost);
    if (filed->message == 0) return true;
    if (is_withdrawn &&
        new_spool_.WithdrawArticle(filed->message, block.fragment() & ArticleRecord::kNotWantedAgain) == Found::kFailed)
      return false;
    return CopyThreadMarks(article.number, filed->message, block.groups());
  }
  bool CopyThreadMarks(std::uint32_t old_number, std::uint32_t number, const Numbers& groups) {
    if (!result_.has_old_base) return true;
    for (unsigned count = base_.CountThreadRequests(old_number).value_or(0); count > 0; --count)
      if (!new_base_.AddThreadRequest(number)) return false;
    for (std::uint32_t group : groups)
      for (unsigned count = base_.CountThreadKills(old_number, group).value_or(0); count > 0; --count)
        if (!new_base_.AddThreadKill(number, group)) return false;
    return true;
  }

  // ---- The rest
  bool CopySettings() {
    FileTransaction transaction({&new_base_, &new_spool_});
    if (!transaction) return false;
    for (std::uint32_t number : mentioned_)
      if (!new_base_.ReleaseMessage(false, number)) return false;
    if (result_.has_old_base) {
      KillRules rules;
      if (base_.LoadKillRules(rules) && !new_base_.SaveKillRules(*rules.rules())) return false;
      for (const RatingServices::Record& rating : base_.LoadRatings().value_or(std::vector<RatingServices::Record>()))
        if (!new_base_.ReplaceRating(0, rating.text)) return false;
      for (const NewsServer& server : base_.LoadServers(ProfileStore()).value_or(std::vector<NewsServer>()))
        if (!server.host.empty() && !new_base_.StoreServer(server)) return false;
      IndexKey position;
      ArticleRequest request;
      while (base_.NextRequest(position, request) == Found::kFound)
        for (int holder = 0; holder < std::max<int>(request.holders, 1); ++holder)
          if (!new_base_.AddRequest(request.message_id, request.needs, request.server, request.group)) return false;
    }
    for (std::uint32_t group : unsubscribed_)
      if (!new_base_.Unsubscribe(group)) return false;
    return transaction.Commit();
  }

  std::vector<std::string> GroupFileNames() const {
    std::vector<std::string> names;
    for (const auto& [number, name] : groups_) names.push_back(GroupFileName(name, number));
    return names;
  }

  // Other files may have such names, too.
  static bool IsIndexed(const std::string& path) {
    XFile file;
    DWORD error = 0;
    return file.Open(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                     &error) &&
           file.ReadBanner().has_value();
  }
  // The old spool goes last and the new one comes first: as long as one is in its place, all can be done again.
  bool PutInPlace(std::vector<std::string> groups) {
    const std::string old = AddTrailingSlash(UnusedFileName(paths_.news + "NEWSBASE.old"));
    if (!CreateDirectoryPath(old)) return false;
    auto move = [](const std::string& from, const std::string& to) {
      return !PathExists(from) || RenameFile(from, to) == RenameResult::kDone;
    };
    groups.push_back("NEWSBASE");
    for (const std::string& name : groups)
      if (PathExists(paths_.news + name) && IsIndexed(paths_.news + name) && !move(paths_.news + name, old + name))
        return false;
    if (!move(paths_.NewsSpool(), old + "NSPOOL")) return false;
    if (!move(built_ + "NSPOOL", paths_.NewsSpool())) {
      static_cast<void>(move(old + "NSPOOL", paths_.NewsSpool()));
      return false;
    }
    return std::ranges::all_of(groups,
                               [&](const std::string& name) { return move(built_ + name, paths_.news + name); });
  }

  // A user whose marks can't be taken over begins with new ones when he signs on.
  bool AttachMarks() {
    if (!new_base_.Open(paths_.NewsBase(), IndexedFile::kCommit, new_spool_)) return false;
    for (unsigned user = 1; user <= kLastUser; ++user) {
      const std::string path = paths_.UserFolder(user) + "USERNEWS";
      if (PathExists(path) && marks_.Attach(path, new_base_)) static_cast<void>(marks_.Close());
    }
    return new_base_.Close();
  }

  // Removes the files that an earlier attempt left.
  void RemoveBuilt() {
    for (const std::string& name : FindFileNames(built_ + "*")) DeleteFile(built_ + name);
    RemoveDirectory(built_);
  }

  const DataPaths& paths_;
  RecordEngine& engine_;
  const std::string built_;
  NewsBase texts_;
  GroupFiles old_groups_;
  NewsSpool spool_;
  NewsBase base_, new_base_;
  GroupFiles new_groups_;
  NewsSpool new_spool_;
  UserNewsFile marks_;
  std::set<std::uint32_t> articles_;
  std::map<std::uint32_t, std::string> groups_;
  Numbers unsubscribed_, mentioned_;
  SalvagedNews result_;
};

}  // namespace

std::optional<SalvagedNews> SalvageNews(const DataPaths& paths, RecordEngine& engine) {
  return Salvage(paths, engine).Run();
}

}  // namespace store
