/*
 * Drives the session from Talk(): SignOn(), then Work(), which takes waiting work until none is
 * left and posts before it collects. Articles are asked for ahead of the replies: AskFor() queues
 * a handler, and TakeArticle() files what comes. False from Post() or Collect() is taken as a
 * failure of the local store, while a lost connection shows in link_->IsAlive() and ends the
 * loops. Again() may come from other threads, so mutex_ guards the waiting work and is_ending_.
 */
#include "duvariv/net/news/news_task.h"

#include "core/app/inter_app.h"
#include "duvariv/net/news/article_finder.h"
#include "duvariv/net/news/article_poster.h"
#include "duvariv/net/news/group_list.h"
#include "duvariv/net/news/strings.h"
#include "platform/base/host_text.h"
#include "platform/base/resources.h"
#include "store/news/group_files.h"

namespace duvariv {

using namespace store;
using Activity = ServiceStatus::Activity;
using Kind = ArrivedArticle::Kind;

namespace {

constexpr NewsWork kNoWork{.collect = false, .post = false};

void Add(NewsWork& work, const NewsWork& more) {
  work = {work.collect || more.collect, work.post || more.post, work.user_asked || more.user_asked};
}

bool IsWelcome(const NewsReply& reply) { return reply.code == nntp::kPostingAllowed || reply.code == nntp::kNoPosting; }
bool IsLoggedIn(const NewsReply& reply) {
  return reply.code == nntp::kLoginAccepted || reply.code == nntp::kOldLoginAccepted;
}

struct Question {
  const char* verb;
  unsigned answer;
};

Question QuestionFor(Kind kind) {
  if (kind == Kind::kHeader) return {"HEAD ", nntp::kHeader};
  return kind == Kind::kBody ? Question{"BODY ", nntp::kBody} : Question{"ARTICLE ", nntp::kArticle};
}

}  // namespace

// The status lines are built from the member server_, which is declared before them; the parameter
// has been moved from by then.
NewsTask::NewsTask(const Installation& home, Reporter& reporter, BreakMemory& memory, NewsServer server,
                   const NewsWork& work, std::uint32_t post_delay)
    : home_(home),
      reporter_(reporter),
      memory_(memory),
      server_(std::move(server)),
      post_delay_(post_delay),
      fetching_(reporter, Service::kNewsIn, server_.host),
      posting_(reporter, Service::kNewsOut, server_.host),
      waiting_work_(work),
      all_work_(work) {
  (work.collect ? fetching_ : posting_).SetActivity(Activity::kConnecting);
}

bool NewsTask::Again(const NewsWork& work) {
  std::lock_guard guard(mutex_);
  if (is_ending_) return false;
  Add(waiting_work_, work);
  Add(all_work_, work);
  return true;
}

// The end is decided under the lock that Again() takes. So new work is either seen here or refused
// there, and can't fall in between.
std::optional<NewsWork> NewsTask::TakeWork() {
  std::lock_guard guard(mutex_);
  is_ending_ = !link_->IsAlive() || !(waiting_work_.collect || waiting_work_.post);
  return is_ending_ ? std::nullopt : std::optional(std::exchange(waiting_work_, kNoWork));
}

void NewsTask::Talk(Channel& channel) {
  link_.emplace(channel, reporter_, server_);
  reporter_.Notify([](InterApp& other) { other.Post(kNewsBegins); });
  reporter_.Log(text::kCollectingNews, server_.host);
  if (SignOn()) Work();
  const bool is_complete = link_->IsAlive();
  link_->Quit();
  home_.groups->CloseIdle();

  if (was_greeted_) {
    reporter_.Log(is_complete ? text::kNewsConnectionCompleted : text::kNewsAbandoned, server_.host);
    reporter_.Log(text::kNewsSummary, server_.host, fetched_, posted_);
  }
  // SignOn() may have failed before TakeWork() ever ran, so the end is marked here too.
  std::lock_guard guard(mutex_);
  is_ending_ = true;
  auto show_end = [&](StatusLine& line, bool was_wanted, bool has_worked) {
    if (was_wanted && has_worked) line.Succeed();
    if (was_wanted && !has_worked && !link_->failure().empty()) line.Fail(link_->failure());
    line.SetWaiting(0);
    line.SetActivity(Activity::kIdle);
  };
  show_end(fetching_, all_work_.collect, is_complete && link_->failure().empty());
  // Posting has its own result from Post(), so a connection that breaks later, while collecting,
  // doesn't turn it into a failure.
  show_end(posting_, all_work_.post, has_posted_all_);
  reporter_.Notify([](InterApp& other) { other.EndNews(kNewsEnds); });
}

void NewsTask::Work() {
  while (std::optional<NewsWork> work = TakeWork()) {
    if ((!work->post || Post(*work)) && (!work->collect || Collect())) continue;
    reporter_.Log(text::kNewsFatalError);
    return link_->NoteFailure(LoadString(text::kNewsStoreFailure));
  }
}

// ---- Signing on

void NewsTask::NoteWelcome(const NewsReply& reply) {
  // 201 keeps the reply as the reason, 200 lifts it, and a reply such as 500 leaves the earlier
  // word standing.
  if (IsWelcome(reply)) prohibition_ = reply.code == nntp::kNoPosting ? std::optional(reply) : std::nullopt;
}

// Whether we may post is said anew after each step: a server may allow it only to those whom it knows.
bool NewsTask::SignOn() {
  const NewsReply greeting = link_->Connect();
  was_greeted_ = IsWelcome(greeting);
  if (!was_greeted_) {
    if (greeting.code != 0) link_->NoteFailure(greeting.line);
    link_->Abandon();
    return false;
  }
  NoteWelcome(greeting);
  const NewsReply mode = link_->Ask("MODE READER");
  NoteWelcome(mode);
  if (mode.code == nntp::kNoPermission) link_->NoteFailure(mode.line);
  if (server_.account.empty() && mode.WantsLogin()) reporter_.Log(text::kAuthenticationRequired, server_.host);
  return server_.account.empty() && !mode.WantsLogin() ? link_->IsAlive() : LogIn();
}

bool NewsTask::LogIn() {
  NewsReply reply = link_->Ask("AUTHINFO USER " + Utf8FromWindows1252(server_.account));
  const bool wants_password = reply.code == nntp::kPasswordWanted || reply.code == nntp::kOldPasswordWanted;
  if (wants_password) reply = link_->SendPassword(Utf8FromWindows1252(server_.password));
  if (IsLoggedIn(reply)) {
    prohibition_.reset();  // if the next reply says nothing, POST will tell
    NoteWelcome(link_->Ask("MODE READER"));
    return link_->IsAlive();
  }
  // Once the password has been asked for, anything but success is a refusal. Before that only
  // these codes are: after a 500 to AUTHINFO USER the session goes on without a login.
  const bool is_refused = wants_password || reply.code == nntp::kOldLoginRefused || reply.code == nntp::kLoginFailed ||
                          reply.code == nntp::kLoginRefused || reply.code == nntp::kNoPermission;
  if (is_refused && reply.code != 0) link_->NoteFailure(reply.line);
  return !is_refused && link_->IsAlive();
}

// ---- The work

bool NewsTask::Post(const NewsWork& work) {
  posting_.SetActivity(Activity::kWorking);
  ArticlePoster poster(home_, reporter_, server_, *link_);
  const bool is_done = poster.PostAll({work.user_asked ? std::nullopt : std::optional(post_delay_), prohibition_});
  posted_ += poster.posted();
  posting_.SetActivity(Activity::kIdle);
  has_posted_all_ = is_done && link_->IsAlive() && link_->failure().empty();
  return is_done;
}

// What users have asked for comes before what is new, and what has broken the connection off comes last.
bool NewsTask::Collect() {
  fetching_.SetActivity(Activity::kWorking);
  ArticleIntake intake(home_, reporter_, static_cast<std::uint8_t>(server_.number));
  ArticleFinder finder(home_, server_, *link_, intake, [this] { CountFetched(); });
  // The first round serves the requests on hand, the second what the finder has added. Both set
  // articles with earlier breaks aside in unfinished_; these wait until the group list is in,
  // because the next break ends the session.
  return intake.Begin() && FetchWanted(intake) && finder.FindNewArticles() && FetchWanted(intake) &&
         FetchGroupList(home_, reporter_, server_, *link_) && FetchUnfinished(intake);
}

// Filing a header may ask for its body, so there can be another round.
bool NewsTask::FetchWanted(ArticleIntake& intake) {
  do {
    while (link_->IsAlive()) {
      fetching_.SetWaiting(intake.CountWanted() + unfinished_.size());
      const std::optional<ArticleIntake::Wanted> wanted = intake.NextWanted();
      if (!wanted) break;
      // The key sorts by the number of breaks first, so an article with 1 comes before one with 3.
      if (const unsigned breaks = memory_.CountBreaks(wanted->message_id))
        unfinished_.insert_or_assign({breaks, wanted->message_id}, *wanted);
      else
        AskFor(intake, *wanted);
    }
    // Handlers still under way hold a reference to intake and file into it, so they must have run
    // before Flush() and before Collect() returns.
    link_->Settle();
  } while (intake.Flush() && intake.CountWanted() > 0 && link_->IsAlive());
  return !intake.HasFailed();
}

// One at a time, so that it is clear at which of them the connection breaks.
bool NewsTask::FetchUnfinished(ArticleIntake& intake) {
  while (!unfinished_.empty() && link_->IsAlive()) {
    // Takes the article with the fewest breaks. FetchWanted() then waits for its reply; if the
    // header makes intake want the body, that wish can return to unfinished_ and is met by this
    // same loop.
    AskFor(intake, unfinished_.extract(unfinished_.begin()).mapped());
    if (!FetchWanted(intake)) return false;
  }
  return true;
}

// The handler copies wanted, as the caller's object may be gone when the reply comes.
// TakeArticle() goes first because the connection may break while it reads the text. If that
// happens at <4@x> with <5@x> and <6@x> queued behind it, their handlers get the code 0, and only
// <4@x> is noted.
void NewsTask::AskFor(ArticleIntake& intake, const ArticleIntake::Wanted& wanted) {
  link_->Queue(QuestionFor(wanted.kind).verb + wanted.message_id, [this, &intake, wanted](const NewsReply& reply) {
    TakeArticle(intake, wanted, reply);
    // Those behind it were not answered either.
    if (!link_->IsAlive() && !std::exchange(has_broken_off_, true)) memory_.NoteBreak(wanted.message_id);
  });
}

void NewsTask::TakeArticle(ArticleIntake& intake, const ArticleIntake::Wanted& wanted, const NewsReply& reply) {
  if (reply.code == nntp::kNoSuchArticle || reply.code == nntp::kNoSuchNumber)
    return intake.NoteMissing(wanted.message_id);
  // Any other code leaves the request as it is, so that a later session can ask again.
  if (reply.code != QuestionFor(wanted.kind).answer) {
    if (reply.code != 0) link_->NoteFailure(reply.line);
    return;
  }
  ArrivedArticle article{wanted.kind, wanted.message_id};
  // A BODY reply starts with the text itself. Otherwise the first empty line ends the header and
  // isn't stored; later ones belong to the body.
  bool in_body = wanted.kind == Kind::kBody;
  const bool is_whole = link_->ReadText([&](std::string_view line) {
    if (in_body)
      article.body.Append(line);
    else if (line.empty())
      in_body = true;
    else
      article.header.emplace_back(line);
  });
  // Half an article is dropped without a word to intake, so it stays requested.
  if (!is_whole) return;
  intake.FileArticle(std::move(article));
  CountFetched();
}

void NewsTask::CountFetched() {
  ++fetched_;
  fetching_.CountDone();
}

}  // namespace duvariv
