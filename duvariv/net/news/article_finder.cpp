/*
 * Finds the articles that a server has and the news base lacks, and hands their ids or overview
 * headers to the intake. The subscribed groups are loaded first; then the server is asked by time,
 * and if that is refused or breaks off, by article number. Commands are queued on the link with a
 * callback for the reply, and Settle must come before the variables that callbacks refer to are
 * read or go away. New times and positions go through the intake behind the finds they cover, so a
 * position isn't stored ahead of its articles.
 */
#include "duvariv/net/news/article_finder.h"

#include <algorithm>

#include "core/base/clock.h"
#include "core/base/text.h"
#include "duvariv/net/news/listing_lines.h"
#include "duvariv/net/news/strings.h"

namespace duvariv {

using namespace store;

namespace {

// The first margin applies to every listing, the second is added while our clock is unchecked: 120
// + 480 = 600 seconds back.
constexpr std::int64_t kMargin = 120, kUncheckedClockMargin = 480;  // seconds
constexpr std::int64_t kBatchWindow = 1800;                         // groups whose times lie within it share a NEWNEWS
// An NNTP command line has at most 512 bytes. "NEWNEWS ", 471 bytes of names, a space, a time of
// 17 and the line end make 8 + 471 + 1 + 17 + 2 = 499.
constexpr std::size_t kLongestGroupNames = 471;

// Range(5, 9) gives "5-9", and Range(7, 7) gives "7".
std::string Range(std::uint32_t first, std::uint32_t last) {
  return std::to_string(first) + (first < last ? "-" + std::to_string(last) : "");
}

// Takes the word off the front of the text, so that repeated calls read one number after another.
// What isn't a number counts as 0.
std::uint32_t TakeNumber(std::string_view& text) { return ParseWholeNumber(TakeWord(text)).value_or(0); }

}  // namespace

TimeValue NextListingTime() {
  return CurrentTime() - (kMargin + (GetClock().IsClockChecked() ? 0 : kUncheckedClockMargin));
}

std::string FormatNewsTime(TimeValue time) {
  return time.Format("%11!02lu!%2!02lu!%3!02lu! %4!02lu!%5!02lu!%6!02lu! GMT", 0);
}

ArticleFinder::ArticleFinder(const Installation& home, const NewsServer& server, IdNews& link, ArticleIntake& intake,
                             std::function<void()> overview_filed)
    : home_(home),
      server_(server),
      link_(link),
      intake_(intake),
      overview_filed_(std::move(overview_filed)),
      use_xover_(server.use_xover),
      use_xhdr_(server.use_xhdr) {}

// What a failed listing by time has already noted remains with the intake, and asking by number
// may find it again, because a request that exists isn't made twice. The last Flush stores what is
// still gathered.
bool ArticleFinder::FindNewArticles() {
  if (!LoadGroups()) return false;
  if (groups_.empty() || (server_.use_newnews && AskByTime())) return intake_.Flush();
  return AskByNumbers() && intake_.Flush();
}

// Those whose headers come first are at the front.
bool ArticleFinder::LoadGroups() {
  NewsGroup group;
  Found found;
  // The loop ends at the last group as well as at a failure, and the value of found tells them
  // apart at the end.
  while ((found = home_.news->FindNextListedGroup(group.number, group)) == Found::kFound) {
    if (!(group.flags & NewsGroup::kSubscribed) || group.IsLocal() || home_.news->ServerOf(group) != server_.number)
      continue;
    (group.flags & NewsGroup::kSuspended ? suspended_ : groups_).push_back(group);
  }
  // Needs an intake whose Begin has run, since that loads the killed threads and rules by which it
  // decides.
  std::ranges::stable_partition(groups_, [&](const NewsGroup& known) { return intake_.NeedsHeaderFirst(known); });
  return found != Found::kFailed;
}

// ---- By time

// Returns whether the server has given every listing. Otherwise the groups keep their times.
bool ArticleFinder::AskByTime() {
  // Taken before the first question, so that an article that arrives during the listing falls into
  // the next one.
  const TimeValue next_time = NextListingTime();
  bool all_answered = true;
  // A NEWNEWS reply gives ids without their groups, so groups that want the header first need
  // commands of their own.
  QueueNewNews(true, all_answered);
  QueueNewNews(false, all_answered);
  link_.Settle();
  if (!all_answered) return false;
  // Suspended groups get the new time too, so that what was posted during the suspension isn't
  // fetched after it.
  for (const std::vector<NewsGroup>* groups : {&groups_, &suspended_})
    for (const NewsGroup& group : *groups)
      intake_.Then(
          [news = home_.news, number = group.number, next_time] { return news->SetGroupSince(number, next_time); });
  if (server_.number == 0) intake_.Then([news = home_.news, next_time] { return news->SetCollectionTime(next_time); });
  return true;
}

void ArticleFinder::QueueNewNews(bool header_first, bool& all_answered) {
  auto on_reply = [this, header_first, &all_answered](const NewsReply& reply) {
    auto take = [&](std::string_view line) {
      if (const std::string_view id = AngleAddress(line); !id.empty()) intake_.NoteFound(id, !header_first);
    };
    // One refused or broken listing is enough to send all groups on to the listing by number.
    if (reply.code != nntp::kNewArticles || !link_.ReadList(take)) all_answered = false;
  };
  std::string names;
  TimeValue time;
  auto send = [&] {
    // The reply to an earlier command may already have been a refusal, and then no more are
    // queued.
    if (!names.empty() && all_answered) link_.Queue("NEWNEWS " + names + " " + FormatNewsTime(time), on_reply);
    names.clear();
  };
  for (const NewsGroup& group : groups_) {
    if (intake_.NeedsHeaderFirst(group) != header_first) continue;
    const TimeValue since = home_.news->EffectiveSince(group);
    // A batch asks from the time of its first group. With 10:00 as that time, a group of 10:29
    // joins and is asked about from 29 minutes too early, which costs some known ids. One of 9:59
    // would miss articles, and one of 10:30 is too far off, so each starts a new batch. The added
    // 1 is the comma.
    if (since < time || since.Difference(time) >= kBatchWindow ||
        names.size() + 1 + group.name.size() > kLongestGroupNames)
      send();
    if (names.empty()) time = since;
    names += (names.empty() ? "" : ",") + group.name;
  }
  send();
}

// ---- By numbers

std::optional<GroupScan> ArticleFinder::BeginScan(const NewsGroup& group) {
  // An empty result means that the base has failed. A group whose last article no longer has an id
  // keeps the known number 0, and Probe then has nothing to compare.
  GroupScan scan{.group = group.number, .name = group.name, .header_first = intake_.NeedsHeaderFirst(group)};
  if (group.last_article != 0) {
    std::optional<BaseFile::MessageIdText> known = home_.news->GetMessageIdText(group.last_article);
    if (!known) return std::nullopt;
    scan.known_id = known->text;
    if (!scan.known_id.empty()) scan.known_number = group.last_article_number();
  }
  if (group.flags & NewsGroup::kLimited) {
    scan.own_back = group.fetch_limit;
    // With a limit of zero or more the old position doesn't matter, and Probe saves itself the
    // STAT.
    if (scan.own_back >= 0) scan.position = GroupScan::Position::kFresh;
  }
  return scan;
}

// Before a group is selected, a server that knows XHDR or XOVER misses one.
void ArticleFinder::Probe(std::vector<GroupScan>& scans) {
  // The expected error is the one for a missing group. Another reply, such as one for an unknown
  // command, turns the method off for this run.
  if (use_xhdr_)
    link_.Queue("XHDR Message-ID",
                [this](const NewsReply& reply) { use_xhdr_ = reply.code == nntp::kNoGroupSelected; });
  if (use_xover_)
    link_.Queue("XOVER", [this](const NewsReply& reply) { use_xover_ = reply.code == nntp::kNoGroupSelected; });
  for (GroupScan& scan : scans) {
    // The callback keeps a reference to the scan, so the vector must not grow before Settle.
    link_.Queue("GROUP " + scan.name, [this, &scan](const NewsReply& reply) {
      if (reply.code == nntp::kNoSuchGroup) link_.reporter().Log(text::kGroupNotThere, server_.host, scan.name);
      if (reply.code != nntp::kGroupSelected) return;
      std::string_view words = reply.text();
      // The reply gives the count, the first and the last number in this order: "10 5 14" means
      // ten articles from 5 to 14.
      for (std::uint32_t* number : {&scan.count, &scan.first, &scan.last}) *number = TakeNumber(words);
    });
    if (scan.known_number == 0 || scan.position == GroupScan::Position::kFresh) continue;
    // Asks which id the server has now under our last number. Another id than ours tells of a
    // server that has numbered its articles anew.
    link_.Queue("STAT " + std::to_string(scan.known_number), [&scan](const NewsReply& reply) {
      // After a refused GROUP this is about the group before.
      if (reply.code != nntp::kArticleExists || scan.count == 0) return;
      std::string_view words = reply.text();
      // The id is looked up in the whole reply, because TakeNumber shortens words and C++ doesn't
      // fix which argument is evaluated first.
      scan.NoteArticle(TakeNumber(words), AngleAddress(reply.text()));
    });
  }
  link_.Settle();
}

bool ArticleFinder::AskByNumbers() {
  std::vector<GroupScan> scans;
  for (const NewsGroup& group : groups_) {
    std::optional<GroupScan> scan = BeginScan(group);
    if (!scan) return false;
    scans.push_back(std::move(*scan));
  }
  Probe(scans);
  auto any = [&](GroupScan::Position position) {
    return std::ranges::count(scans, position, &GroupScan::position) > 0;
  };
  // One confirmed group vouches for those about which nothing is known, unless another group was
  // renumbered.
  const bool numbers_hold = any(GroupScan::Position::kConfirmed) && !any(GroupScan::Position::kRenumbered);
  // The user may have changed to another server, of which the other groups' positions say nothing either.
  if (!numbers_hold && std::ranges::any_of(scans, &GroupScan::WasRenumbered))
    for (GroupScan& scan : scans)
      if (scan.position == GroupScan::Position::kUnknown) scan.known_number = 0;
  for (const GroupScan& scan : scans) {
    const std::uint32_t start = scan.FirstToTake(server_.max_back, numbers_hold);
    // Probe has left the last group selected, so each one is selected again before its listing. A
    // start of 0 means that there is nothing to take.
    if (start == 0 || intake_.HasFailed() || link_.Ask("GROUP " + scan.name).code != nntp::kGroupSelected) continue;
    last_number_ = 0;
    ListGroup(scan, start);
    if (last_number_ == 0) continue;
    // The number and id are copied, since the next group overwrites them before this change may
    // run.
    intake_.Then([news = home_.news, group = scan.group, number = last_number_, id = last_id_] {
      return news->SetLastArticle(group, number, id);
    });
  }
  return true;
}

void ArticleFinder::NotePosition(std::uint32_t number, std::string_view message_id) {
  // Replies can come out of order or repeat a number, and the position must not go back.
  if (number <= last_number_) return;
  last_number_ = number;
  last_id_ = message_id;
}

// What a listing that breaks off has given still counts. One that is refused is tried in the next simpler way.
void ArticleFinder::ListGroup(const GroupScan& scan, std::uint32_t start) {
  bool is_listed = false;
  auto list = [&](const std::string& command, unsigned code, const std::function<void(std::string_view)>& take) {
    link_.Queue(command + " " + Range(start, scan.last), [&](const NewsReply& reply) {
      // A demand for a login counts as listed, because a simpler command would meet the same
      // demand.
      is_listed = reply.code == code || reply.WantsLogin();
      if (reply.code == code) static_cast<void>(link_.ReadList(take));
    });
    link_.Settle();
  };
  // XOVER brings whole headers, which is of use just where the header comes first. Other groups
  // need no more than the ids.
  if (scan.header_first && use_xover_) {
    list("XOVER", nntp::kOverview, [&](std::string_view line) {
      Overview overview = OverviewToHeaders(line, scan.name);
      if (overview.message_id.empty()) return;
      NotePosition(overview.number, overview.message_id);
      intake_.FileArticle({ArrivedArticle::Kind::kOverview, overview.message_id, std::move(overview.header)});
      overview_filed_();
    });
  }
  if (!is_listed && use_xhdr_) {
    list("XHDR Message-ID", nntp::kHeader, [&](std::string_view line) {
      const std::string_view id = AngleAddress(line);
      if (id.empty()) return;
      intake_.NoteFound(id, !scan.header_first, scan.group);
      NotePosition(TakeNumber(line), id);
    });
  }
  if (!is_listed) ListByStat(scan, start);
}

// The position never passes an article about which the server has said nothing.
void ArticleFinder::ListByStat(const GroupScan& scan, std::uint32_t start) {
  bool has_gap = false;
  // The counter has 64 bits because a last number of 4294967295 would make one of 32 bits wrap to
  // 0 and run on.
  for (std::uint64_t number = start; number <= scan.last && link_.IsAlive() && !has_gap; ++number) {
    link_.Queue("STAT " + std::to_string(number), [&](const NewsReply& reply) {
      // An article that is gone leaves no gap, since the server has spoken about it. With any
      // other error the position stops before that number, and the replies still to come are
      // ignored.
      if (reply.code == nntp::kNoSuchNumber || reply.code == nntp::kNoSuchArticle) return;
      has_gap = has_gap || reply.code != nntp::kArticleExists;
      std::string_view words = reply.text();
      const std::string_view id = AngleAddress(words);
      if (has_gap || id.empty()) return;
      intake_.NoteFound(id, !scan.header_first, scan.group);
      NotePosition(TakeNumber(words), id);
    });
  }
  link_.Settle();
}

}  // namespace duvariv
