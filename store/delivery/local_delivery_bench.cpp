// What it costs to take mail and news in, with all decisions and each message on disk before the next.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "core/records/file_transaction.h"
#include "store/delivery/testing/test_household.h"

namespace store {
namespace {

using Texts = std::vector<std::string>;

// The household and what makes messages for it. The benchmarks build it outside their loops, so
// setting it up isn't timed. The body is 60 lines of 64 characters, 3840 in all, which with line
// ends comes to about 4 KB.
struct Intake {
  Intake() {
    KitNewInstallation();
    if (!home.Create(folder)) std::abort();
    for (int line = 0; line < 60; ++line)
      body.Append("Please bring the plan on Tuesday, and send round what you think.");
  }
  Texts Header(const char* more) {
    // Counted up first, so that the id, subject and date below agree. Each message gets an id of
    // its own, but subjects start over: message 3001 is called Plan 1 again, as the first was.
    std::string id = std::to_string(++last);
    return {"From: Person " + id + " <p" + id + "@example.net>", "Subject: Plan " + std::to_string(last % 3000),
            "Date: " + TimeValue(900'000'000 + last * 60).FormatRfc822(0), "Message-ID: <" + id + "@example.net>",
            more};
  }

  // home is built from folder, so folder has to be declared before it, and is then also destroyed
  // after it.
  TestFolder folder;
  Household home{folder};
  TextBlocks body;
  unsigned last = 0;
};

void BM_ReceiveMail(benchmark::State& state) {
  Intake intake;
  for (auto _ : state) {
    Texts lines = intake.Header("To: ann@example.com");
    MessageHeader header;
    header.ParseHeaders(lines);
    LocalDelivery delivery(intake.home.installation, header, lines);
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &intake.body};
    if (!MailIntake(intake.home.installation).Store(delivery, [&] { return delivery.Deliver("", {}); })) std::abort();
  }
  state.SetItemsProcessed(state.iterations());
}
// Wall time, since waiting for the disk isn't part of CPU time.
BENCHMARK(BM_ReceiveMail)->Name("delivering a message of 4 KB, on disk before the next")->UseRealTime();

// So many articles in one transaction.
void BM_FileArticles(benchmark::State& state) {
  Intake intake;
  Household& home = intake.home;
  if (!home.news.StoreGroup({.name = "comp.misc", .flags = NewsGroup::kSubscribed})) std::abort();
  for (auto _ : state) {
    // A new transaction for each round, so with 50 articles the cost of one Commit is spread over
    // all 50.
    FileTransaction transaction({&home.news, &home.news_spool});
    for (int i = 0; i < state.range(0); ++i) {
      Texts lines = intake.Header("Newsgroups: comp.misc");
      MessageHeader header(true);
      header.ParseHeaders(lines);
      if (!home.news_spool.FileArticle({&header, {.header = lines, .has_empty_line = true, .body = &intake.body}}))
        std::abort();
    }
    if (!transaction.Commit()) std::abort();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_FileArticles)->Name("storing articles of 4 KB, # at a time")->Arg(1)->Arg(50)->UseRealTime();

}  // namespace
}  // namespace store
