/*
 * Decides what of each article is still to be fetched and files what arrives. Begin loads rules
 * and open requests and has to run first. After that, finds, arrivals and withdrawals become
 * changes that wait in order until Flush runs them in one transaction over the news base and the
 * spool. NextWanted hands out ids that a flushed change or Begin has put on the list, so a caller
 * that wants to fetch what it has just noted must flush before. A failure stays in has_failed_ and
 * stops all later batches.
 */
#include "duvariv/net/news/article_intake.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/records/file_transaction.h"
#include "store/admin/site_settings.h"
#include "store/spool/news_block.h"

namespace duvariv {

using namespace store;
using Kind = ArrivedArticle::Kind;

namespace {

// Reaching either bound starts a flush, so a batch can exceed 2 MB by the size of its last
// article.
constexpr std::size_t kMostChanges = 250, kMostBytes = 2 << 20;  // of one transaction

// What of a request is still missing of an article with these flags.
std::uint8_t MissingOf(std::uint16_t flags, std::uint8_t needs) {
  // An article known by its overview whose body is needed lacks both parts, since the full header
  // replaces the overview. With a full header it lacks the body alone. A withdrawn article gets no
  // body unless that is forced, and one that isn't filed lacks its header whatever else was asked.
  const bool is_filed = flags & kArticleFiled, is_forced = needs & ArticleRequest::kForced;
  const bool lacks_body = needs & ArticleRequest::kBody && !(flags & kArticleHasBody);
  const bool wants_body = lacks_body && (is_forced || !(flags & kArticleWithdrawn));
  // An overview does for a header until the body is fetched.
  const bool wants_header = !is_filed || (flags & kArticleFromOverview && wants_body);
  return static_cast<std::uint8_t>((wants_header ? ArticleRequest::kHeader : 0) |
                                   (wants_body ? ArticleRequest::kBody : 0));
}

}  // namespace

ArticleIntake::ArticleIntake(const Installation& home, Reporter& reporter, std::uint8_t server)
    : home_(home), reporter_(reporter), server_(server) {}

bool ArticleIntake::Begin() {
  std::optional<std::vector<std::uint32_t>> killed = home_.news->GroupsWithKilledThreads();
  has_failed_ = has_failed_ || !killed || !home_.news->LoadKillRules(kill_rules_);
  if (has_failed_) return false;
  // Groups with killed threads or rules need the header before the body is worth fetching.
  // NeedsHeaderFirst looks them up here.
  censored_groups_ = {killed->begin(), killed->end()};
  // Holding the shared pointer keeps this list alive for the whole loop.
  const std::shared_ptr<const KillRules::List> rules = kill_rules_.rules();
  for (const KillRule& rule : *rules) censored_groups_.insert(rule.group);

  IndexKey position;
  ArticleRequest request;
  Found found;
  while ((found = home_.news->NextRequest(position, request)) == Found::kFound) {
    // Requests come from the base without angle brackets, while the lists and the other calls here
    // use ids that have them.
    std::string id = "<" + request.message_id + ">";
    // Another server takes over from one that is gone.
    const std::uint8_t server = home_.news->ServerOf({.servers = static_cast<std::uint8_t>(1u << request.server)});
    // The set beside the queue keeps an id from being listed twice.
    if (server == server_ && listed_.insert(id).second) wanted_.push_back(std::move(id));
  }
  has_failed_ = found == Found::kFailed;
  return !has_failed_;
}

// Before Begin has run, this knows of the headers-only flag and nothing of rules or killed
// threads.
bool ArticleIntake::NeedsHeaderFirst(const NewsGroup& group) const {
  return group.flags & NewsGroup::kHeadersOnly || censored_groups_.contains(group.number);
}

// ---- Batches

void ArticleIntake::Gather(std::function<bool()> change, std::size_t bytes) {
  changes_.push_back(std::move(change));
  gathered_bytes_ += bytes;
  // The result can be dropped, because a failure is kept in has_failed_ and comes out at the next
  // Flush.
  if (changes_.size() >= kMostChanges || gathered_bytes_ >= kMostBytes) Flush();
}

void ArticleIntake::Then(std::function<bool()> change) { Gather(std::move(change), 0); }

bool ArticleIntake::Flush() {
  // The list is emptied before anything runs, so a batch that fails isn't tried again.
  const std::vector<std::function<bool()>> changes = std::exchange(changes_, {});
  gathered_bytes_ = 0;
  if (has_failed_ || changes.empty()) return !has_failed_;
  {
    FileTransaction transaction({home_.news, home_.news_spool});
    // The first change that returns false stops the rest, and then Commit isn't reached. The
    // changes of a batch thus count together or not at all.
    has_failed_ = !transaction || !std::ranges::all_of(changes, [](const auto& change) { return change(); }) ||
                  !transaction.Commit();
  }
  if (has_failed_) return false;
  // Fragments that can't be joined stay as they are.
  for (const auto& [set, fragment] : std::exchange(fragments_, {}))
    static_cast<void>(home_.news_spool->JoinFragments(fragment, home_.site->values().domain));
  // Other programs hear of the groups after the commit, when they can read what has changed, and
  // once per group for the whole batch.
  reporter_.Notify([groups = std::exchange(changed_groups_, {})](InterApp& other) {
    for (std::uint32_t group : groups) other.PostGroupChanged(group);
  });
  return true;
}

// ---- Requests

void ArticleIntake::NoteFound(std::string_view message_id, bool wants_body, std::uint32_t group) {
  // The id is copied because the view may point into a line that is gone when the change runs.
  Then([this, id = std::string(message_id), wants_body, group] {
    return Request(id, wants_body ? ArticleRequest::kHeader | ArticleRequest::kBody : ArticleRequest::kHeader, group);
  });
}

// Runs as part of a batch. Returns false when the base fails; an article of which nothing is
// missing is a success without a request.
bool ArticleIntake::Request(const std::string& message_id, std::uint8_t needs, std::uint32_t group) {
  std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(message_id);
  ArticleRequest request{.needs = 0};
  const Found found = home_.news->FindRequest(message_id, request);
  if (!known || found == Found::kFailed) return false;
  // From here on needs holds what is really missing, not what the caller asked for.
  needs = MissingOf(known->flags, needs);
  if (needs == 0) return true;
  // Another server may never be asked again; this one has just said that it has the article.
  const bool is_new = needs & ~request.needs || request.server != server_ || (request.group && request.group != group);
  // If the request has the header and now the body is needed as well, the body is the new bit and
  // the request is written again. Where no request was found, its needs are 0 and each missing
  // part is new.
  if (is_new && !home_.news->AddRequest(message_id, needs, server_, group)) return false;
  // The id is listed even if the request is an old one, unless it is waiting already.
  if (listed_.insert(message_id).second) wanted_.push_back(message_id);
  return true;
}

void ArticleIntake::WithdrawRequest(std::string message_id) {
  Then([this, id = std::move(message_id)] { return RemoveRequest(id); });
}

void ArticleIntake::NoteMissing(std::string message_id) {
  Then([this, id = std::move(message_id)] { return PassRequestOn(id); });
}

bool ArticleIntake::PassRequestOn(const std::string& message_id) {
  ArticleRequest request;
  const Found found = home_.news->FindRequest(message_id, request);
  const std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(message_id);
  if (found == Found::kFailed || !known) return false;
  // The request is gone or belongs to another server by now, so this server's answer changes
  // nothing.
  if (found == Found::kNone || request.server != server_) return true;
  std::vector<std::uint32_t> groups{request.group};
  // A filed article names all its groups, each of which may be carried by further servers. Without
  // it, the group of the request is the sole lead, and 0 there means that none is known.
  if (known->flags & kArticleFiled) {
    std::optional<std::string> block = home_.news_spool->ReadHeader(known->number);
    if (!block) return false;
    AddIds(groups, NewsBlock(*block).groups());
  }
  // One bit for each server that carries at least one of the groups.
  std::uint8_t servers = 0;
  for (std::uint32_t number : groups) {
    NewsGroup group;
    const Found is_known = number ? home_.news->FindGroup(number, group) : Found::kNone;
    if (is_known == Found::kFailed) return false;
    if (is_known == Found::kFound) servers |= home_.news->ServersOf(group);
  }
  const Found passed = home_.news->PassRequestOn(message_id, servers);
  // With no server left to ask, the request is given up.
  return passed == Found::kNone ? RemoveRequest(message_id) : passed == Found::kFound;
}

// Removes the request for all users who have made it.
bool ArticleIntake::RemoveRequest(const std::string& message_id) {
  ArticleRequest request;
  const Found found = home_.news->FindRequest(message_id, request);
  // A removal takes off one holder, so a request of three users needs three. One without holders
  // still needs one.
  for (unsigned i = 0; found == Found::kFound && i < std::max<unsigned>(request.holders, 1); ++i)
    if (!home_.news->RemoveRequest(message_id)) return false;
  return found != Found::kFailed;
}

// Compares each id with the base again before it is handed out, since the article may have arrived
// or the request may have gone since it was listed.
std::optional<ArticleIntake::Wanted> ArticleIntake::NextWanted() {
  while (!wanted_.empty() && !has_failed_) {
    std::string id = std::move(wanted_.front());
    wanted_.pop_front();
    // Off the set as well, so that a later request for the same article can list it anew.
    listed_.erase(id);
    ArticleRequest request;
    const Found found = home_.news->FindRequest(id, request);
    std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(id);
    has_failed_ = found == Found::kFailed || !known;
    // After a failure the loop's condition ends the search, while a vanished request just leads on
    // to the next id.
    if (has_failed_ || found == Found::kNone) continue;
    const std::uint8_t missing = MissingOf(known->flags, request.needs);
    if (missing == ArticleRequest::kHeader) return Wanted{Kind::kHeader, std::move(id)};
    if (missing == ArticleRequest::kBody) return Wanted{Kind::kBody, std::move(id)};
    if (missing != 0) return Wanted{Kind::kWhole, std::move(id)};
    // Nothing is missing any more, so the request is dropped with the next batch.
    WithdrawRequest(std::move(id));
  }
  return std::nullopt;
}

// ---- Filing

void ArticleIntake::FileArticle(ArrivedArticle article) {
  // Counted before the article is moved into the change. Headers aren't counted; for them the
  // bound on the number of changes does the work.
  const std::size_t bytes = article.body.counts().bytes;
  // A std::function must be copyable, and the shared pointer allows that without copying the
  // article.
  Gather([this, arrived = std::make_shared<ArrivedArticle>(std::move(article))] { return File(*arrived); }, bytes);
}

bool ArticleIntake::File(ArrivedArticle& article) {
  ArticleRequest request{.needs = 0};
  std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(article.message_id);
  if (!known || home_.news->FindRequest(article.message_id, request) == Found::kFailed) return false;
  const bool has_body = article.kind == Kind::kBody || article.kind == Kind::kWhole;
  // A header that arrives alone leaves the request in place while the body is still wanted. The
  // copy in request keeps the old needs for the decisions below.
  if ((has_body || !(request.needs & ArticleRequest::kBody)) && !RemoveRequest(article.message_id)) return false;

  const bool is_filed = known->flags & kArticleFiled;
  // Without a body there is nothing to add to a filed article, and a body that is already there
  // isn't replaced.
  if (is_filed && (!has_body || known->flags & kArticleHasBody)) return true;
  // A header is used when none is filed or when the filed one came from an overview. Else a body
  // completes the filed article.
  if (article.kind != Kind::kBody && (!is_filed || known->flags & kArticleFromOverview))
    return FileWithHeader(article, *known, request);
  if (!is_filed) return true;  // its header has expired meanwhile
  std::optional<NewsSpool::Filed> filed = home_.news_spool->CompleteArticle(known->number, {.body = &article.body});
  return filed && NoteFiled(*filed);
}

bool ArticleIntake::FileWithHeader(ArrivedArticle& article, const BaseFile::KnownMessage& known,
                                   const ArticleRequest& request) {
  MessageHeader header(true);
  header.ParseHeaders(article.header);
  // It has to be found again under the id by which the server knows it, whatever the parser makes of that.
  header.message_id = article.message_id;
  header.received_time = {};                            // It arrives now, however long a gateway has had it.
  std::erase_if(header.newsgroups, IsMailingListName);  // A stranger could put it among a list's letters.
  if (article.kind == Kind::kOverview) header.flags |= kArticleFromOverview;
  RuleHeader fields(article.header);
  // A forced request skips the rules. For others, an overview that isn't wanted may lack the line
  // that a rule asked about; then the real header is requested and judged when it comes, and
  // nothing is filed now.
  const std::optional<Verdict> verdict =
      request.needs & ArticleRequest::kForced ? Verdict::kWanted : Judge(header, article, fields);
  if (!verdict) return false;
  // The rules have looked for a line that an overview may lack.
  if (verdict != Verdict::kWanted && article.kind == Kind::kOverview && fields.was_read())
    return Request(article.message_id, ArticleRequest::kHeader, request.group);

  // The body of a killed article is dropped even though it has arrived.
  const bool has_body = article.kind == Kind::kWhole && verdict != Verdict::kKilled;
  const ArticleFiling filing{
      &header,
      {.header = article.header, .has_empty_line = has_body, .body = has_body ? &article.body : nullptr},
      has_body};
  const std::optional<NewsSpool::Filed> filed =
      known.flags & kArticleFiled ? Replace(known, filing) : home_.news_spool->FileArticle(filing);
  if (!filed || !NoteFiled(*filed)) return false;
  // A message number of 0 means that nothing was stored, so there is nothing to withdraw or to
  // complete.
  if (filed->message == 0 || has_body || verdict == Verdict::kHeaderOnly) return true;
  // A killed article is filed without its body and then withdrawn.
  if (verdict == Verdict::kKilled) return home_.news_spool->WithdrawArticle(filed->message, false) != Found::kFailed;
  // What remains is a wanted article that has come without its body, which is requested now.
  return Request(article.message_id, ArticleRequest::kBody, request.group);
}

// It is mentioned meanwhile, so that it keeps its number, by which the users' marks know it.
std::optional<NewsSpool::Filed> ArticleIntake::Replace(const BaseFile::KnownMessage& known,
                                                       const ArticleFiling& filing) {
  // This reference must be taken before the old filing is removed and released after the new one
  // is made, so that the message is held all the time between.
  if (!home_.news->AddReference(filing.header->message_id)) return std::nullopt;
  const std::optional<std::vector<std::uint32_t>> groups = home_.news_spool->UnfileArticle(known.number);
  const std::optional<NewsSpool::Filed> filed = groups ? home_.news_spool->FileArticle(filing) : std::nullopt;
  if (!filed || !home_.news->ReleaseMessage(false, known.number)) return std::nullopt;
  // The groups of the old filing are told as well, since the new header may name others.
  changed_groups_.insert(groups->begin(), groups->end());
  // The new filing doesn't carry the mark for kept articles over, so it is set again.
  if (known.flags & kArticleKept && home_.news_spool->KeepArticle(known.number, true) == Found::kFailed)
    return std::nullopt;
  return filed;
}

// The best verdict of all subscribed groups counts, so an article that is killed in one group and
// wanted in another is fetched. An empty result means that the base has failed.
std::optional<ArticleIntake::Verdict> ArticleIntake::Judge(const MessageHeader& header, const ArrivedArticle& article,
                                                           RuleHeader& header_fields) {
  std::vector<std::uint32_t> thread;
  for (const std::string& id : header.references) {
    std::optional<BaseFile::KnownMessage> known = home_.news->FindByMessageId(id);
    if (!known) return std::nullopt;
    // Only earlier articles that the base knows by a number can have marks on their threads.
    if (known->number != 0) thread.push_back(known->number);
  }
  RuleFields fields(&header_fields);
  fields.Add('s', header.subject);
  fields.Add('a', header.Author().address);
  fields.Add('n', header.Author().name);
  // A whole article is counted; for the others the number of lines that the header gives has to
  // do.
  const auto lines = article.kind == Kind::kWhole ? std::uint32_t(article.body.counts().lines) : header.lines;
  // A thread that somebody has asked for brings the bodies of its new articles even in a group for
  // headers alone.
  const bool is_requested = std::ranges::any_of(
      thread, [&](std::uint32_t earlier) { return home_.news->CountThreadRequests(earlier).value_or(0) > 0; });

  // The verdicts must rise from killed through header only to wanted, because std::max compares
  // them below. An article in no subscribed group stays killed.
  Verdict verdict = Verdict::kKilled;
  for (const std::string& name : header.newsgroups) {
    NewsGroup group;
    if (home_.news->FindGroup(name, group) == Found::kFailed) return std::nullopt;
    if (!(group.flags & NewsGroup::kSubscribed)) continue;
    const KillRules::Action action = kill_rules_.Decide(group.number, fields, lines);
    const bool in_killed_thread = std::ranges::any_of(thread, [&](std::uint32_t earlier) {
      return home_.news->IsThreadKilledByAll(earlier, group.number) == Found::kFound;
    });
    // A rule that accepts an article doesn't save it from a thread that all users have killed in
    // this group.
    if (action == KillRules::kKill || in_killed_thread) continue;
    const bool is_accepted = action == KillRules::kAccept;
    const bool wants_body = is_accepted || is_requested || !(group.flags & NewsGroup::kHeadersOnly);
    verdict = std::max(verdict, wants_body ? Verdict::kWanted : Verdict::kHeaderOnly);
  }
  return verdict;
}

bool ArticleIntake::NoteFiled(const NewsSpool::Filed& filed) {
  if (filed.message == 0) return true;
  // A later piece of the same set replaces the earlier one here, so Flush tries to join each set
  // once per batch.
  if (filed.set != 0) fragments_[filed.set] = filed;
  // The groups are read from what the spool has stored, not from the header that arrived.
  std::optional<std::string> block = home_.news_spool->ReadHeader(filed.message);
  if (!block) return false;
  for (std::uint32_t group : NewsBlock(*block).groups()) changed_groups_.insert(group);
  return true;
}

}  // namespace duvariv
