#include "duvariv/net/news/group_list.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/records/file_transaction.h"
#include "duvariv/net/news/article_finder.h"
#include "duvariv/net/news/listing_lines.h"

namespace duvariv {

using namespace store;

namespace {

constexpr std::size_t kGroupsPerTransaction = 5000;
constexpr std::uint32_t kKeepPeriod = 3 * 86400;  // of a new group

class GroupList {
 public:
  GroupList(const Installation& home, Reporter& reporter, const NewsServer& server, IdNews& link)
      : home_(home), reporter_(reporter), server_(server), link_(link) {}

  bool Fetch() {
    std::optional<NewsServer> stored = LoadServer();
    if (!stored || !AskForRatings()) return false;
    // A time in the future means that the clock was set back; groups may have been made since.
    const TimeValue last = stored->last_group_list;
    const bool is_whole = stored->refresh_groups || !last.IsSet() || last > CurrentTime();
    const TimeValue next_time = NextListingTime();
    bool is_listed = false;
    link_.Queue(is_whole ? "LIST" : "NEWGROUPS " + FormatNewsTime(last), [&](const NewsReply& reply) {
      if (reply.code == nntp::kGroupList || reply.code == nntp::kNewGroups)
        is_listed = link_.ReadList([this](std::string_view line) { Take(line); });
      else if (reply.code != 0 && is_whole)
        link_.NoteFailure(reply.line);
    });
    link_.Settle();
    Store();
    reporter_.SetGroupListLines(0);
    if (!numbers_.empty()) reporter_.Notify([](InterApp& other) { other.Post(kNewsChanged); });
    // Some servers answer so until one has logged in. It is asked again next time.
    const bool is_hidden = is_whole && numbers_.empty();
    return !has_failed_ && (!is_listed || is_hidden || Finish(is_whole, next_time));
  }

 private:
  // As it is stored now: the user may have changed it since the session began.
  std::optional<NewsServer> LoadServer() {
    std::optional<std::vector<NewsServer>> servers = home_.news->LoadServers({});
    if (!servers) return std::nullopt;
    const bool is_stored = server_.number < servers->size() && !(*servers)[server_.number].host.empty();
    return is_stored ? (*servers)[server_.number] : server_;
  }

  bool AskForRatings() {
    std::optional<std::vector<RatingServices::Record>> records = home_.news->LoadRatings();
    if (!records) return false;
    RatingServices ratings;
    ratings.Load(*records);
    const std::shared_ptr<const RatingServices::List> services = ratings.services();
    for (const RatingService& service : *services)
      if (!service.deleted && link_.Ask("RATING " + service.url).code == nntp::kRatingAccepted)
        rating_services_.push_back(service.id);
    return true;
  }

  void Take(std::string_view line) {
    ListedGroup group = ParseGroupLine(line, rating_services_);
    if (!group.name.empty()) batch_.push_back(std::move(group));
    if (batch_.size() >= kGroupsPerTransaction) Store();
  }

  void Store() {
    const std::vector<ListedGroup> batch = std::exchange(batch_, {});
    if (has_failed_ || batch.empty()) return;
    FileTransaction transaction({home_.news, home_.news_spool});
    auto store = [this](const ListedGroup& group) {
      std::optional<std::uint32_t> number =
          home_.news->StoreGroup({.name = group.name,
                                  .flags = group.flags,
                                  .mask = group.mask,
                                  .keep_period = kKeepPeriod,
                                  .ratings = rating_services_.empty() ? std::nullopt : std::optional(group.ratings),
                                  .servers = static_cast<std::uint8_t>(1 << server_.number)});
      if (number) numbers_.push_back(*number);
      return number.has_value();
    };
    has_failed_ = !transaction || !std::ranges::all_of(batch, store) || !transaction.Commit();
    reporter_.SetGroupListLines(static_cast<std::uint32_t>(numbers_.size()));
  }

  bool Finish(bool is_whole, TimeValue next_time) {
    std::ranges::sort(numbers_);
    FileTransaction transaction({home_.news, home_.news_spool});
    std::optional<NewsServer> stored = transaction ? LoadServer() : std::nullopt;
    if (!stored) return false;
    if (stored->host != server_.host) return transaction.Commit();  // the slot has become another server's
    if (is_whole) {
      if (!home_.news->FinishGroupList(static_cast<std::uint8_t>(server_.number), numbers_)) return false;
      stored->refresh_groups = false;
    }
    stored->last_group_list = next_time;
    return home_.news->StoreServer(*stored) && transaction.Commit();
  }

  const Installation& home_;
  Reporter& reporter_;
  const NewsServer& server_;
  IdNews& link_;
  std::vector<std::uint32_t> rating_services_;
  std::vector<ListedGroup> batch_;
  std::vector<std::uint32_t> numbers_;  // of all that were stored
  bool has_failed_ = false;
};

}  // namespace

bool FetchGroupList(const Installation& home, Reporter& reporter, const NewsServer& server, IdNews& link) {
  return GroupList(home, reporter, server, link).Fetch();
}

}  // namespace duvariv
