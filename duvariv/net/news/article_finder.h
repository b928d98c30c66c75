// Asks a news server what is new in the subscribed groups: by time with NEWNEWS, or else by article numbers with XOVER,
// XHDR or STAT, whichever it knows.
#pragma once

#include <vector>

#include "duvariv/net/news/article_intake.h"
#include "duvariv/net/news/group_scan.h"
#include "duvariv/net/news/id_news.h"

namespace duvariv {

// The time from which to ask next, for a listing that begins now: our clock may be ahead of the server's.
core::TimeValue NextListingTime();
std::string FormatNewsTime(core::TimeValue time);  // "981215 100000 GMT"

class ArticleFinder {
 public:
  // `overview_filed` is called for each header that is taken from an overview.
  ArticleFinder(const store::Installation& home, const store::NewsServer& server, IdNews& link, ArticleIntake& intake,
                std::function<void()> overview_filed);

  // False when the news base fails.
  [[nodiscard]] bool FindNewArticles();

 private:
  bool LoadGroups();
  bool AskByTime();
  void QueueNewNews(bool header_first, bool& all_answered);
  bool AskByNumbers();
  std::optional<GroupScan> BeginScan(const store::NewsGroup& group);
  void Probe(std::vector<GroupScan>& scans);
  void ListGroup(const GroupScan& scan, std::uint32_t start);
  void ListByStat(const GroupScan& scan, std::uint32_t start);
  void NotePosition(std::uint32_t number, std::string_view message_id);

  const store::Installation& home_;
  const store::NewsServer& server_;
  IdNews& link_;
  ArticleIntake& intake_;
  const std::function<void()> overview_filed_;
  std::vector<store::NewsGroup> groups_, suspended_;
  bool use_xover_, use_xhdr_;
  std::uint32_t last_number_ = 0;  // in the group that is being listed
  std::string last_id_;
};

}  // namespace duvariv
