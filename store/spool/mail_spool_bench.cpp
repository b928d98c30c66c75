// What it costs to store a message whole: packed, enciphered and indexed.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "core/records/file_transaction.h"
#include "store/spool/testing/test_mail.h"

namespace store {
namespace {

// 4 KB of words, as mail has them.
std::vector<std::string> Body(unsigned seed) {
  // Sixteen words, because the index below is cut to four bits with "& 15". With more words the
  // last ones would not come up, and with fewer the index would run past the end.
  static constexpr const char* kWords[] = {"the",  "meeting", "is",   "on",    "Tuesday", "please", "bring", "your",
                                           "plan", "and",     "send", "round", "what",    "you",    "think", "of"};
  std::vector<std::string> lines;
  // A line grows until it has at least 66 characters. The longest words add 8 with their space, so
  // it ends up with 66 to 73, and sixty lines make 3960 to 4380 characters.
  for (int line = 0; line < 60; ++line) {
    std::string text;
    while (text.size() < 66) text += std::string(kWords[(seed = seed * 1103515245 + 12345) >> 16 & 15]) + " ";
    lines.push_back(text);
  }
  return lines;
}

// A store with one box, filled by the same code for both benchmarks. A step that fails aborts, so
// no time is reported for work that was not done.
struct Household {
  Household() {
    KitNewInstallation();
    if (!store.Create(folder) || !store.base.CreateBox("Box", 1)) std::abort();
  }
  void Add(int count) {
    // One transaction spans base and spool for the whole batch, so 50 messages share a single
    // commit.
    FileTransaction transaction({&store.base, &store.spool});
    for (int i = 0; i < count; ++i) {
      // The running number keeps the Message-IDs unique, while senders repeat after 500 messages
      // and subjects after 3000. Each message answers the one with half its number: 10 answers 5.
      std::string id = std::to_string(++last);
      TestMail mail(
          {"Received: by mail.example.com with POP3 id <" + id + "@mail.example.com>; " +
               TimeValue(900'000'000 + last * 60).FormatRfc822(0),
           "From: Person " + std::to_string(last % 500) + " <p" + std::to_string(last % 500) + "@example.com>",
           "To: ann@example.com", "Subject: Plan " + std::to_string(last % 3000),
           "Date: " + TimeValue(900'000'000 + last * 60).FormatRfc822(0), "Message-ID: <" + id + "@example.com>",
           "In-Reply-To: <" + std::to_string(last / 2) + "@example.com>"},
          Body(last));
      mail.filing.copies = {{.box = 1, .state = ItemState::kInTray, .address = {"", "ann@example.com"}, .tags = {1}}};
      std::optional<MailSpool::Added> added = store.spool.AddMessage(mail.filing);
      if (!added) std::abort();
      messages.push_back(added->message);
    }
    if (!transaction.Commit()) std::abort();
  }

  TestFolder folder;
  MailStore store;
  unsigned last = 0;
  std::vector<std::uint32_t> messages;
};

void BM_StoreMessages(benchmark::State& state) {
  Household household;
  // These 5000 messages are stored before the timing starts. The store goes on growing while it is
  // measured.
  for (int i = 0; i < 100; ++i) household.Add(50);
  for (auto _ : state) household.Add(int(state.range(0)));
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_StoreMessages)
    ->Name("storing messages of 4 KB, # at a time")
    ->ArgName("a_commit")
    ->Arg(1)
    ->Arg(50)
    ->UseRealTime();

void BM_ReadMessage(benchmark::State& state) {
  Household household;
  for (int i = 0; i < 100; ++i) household.Add(50);
  // 7 and 5000 have no common factor, so each message is read once before the first one comes
  // round again.
  std::size_t place = 0;
  for (auto _ : state) {
    std::optional<StoredText> text =
        household.store.spool.ReadMessage(household.messages[(place += 7) % household.messages.size()]);
    if (!text || !text->found) std::abort();
    benchmark::DoNotOptimize(text->lines);
  }
}
BENCHMARK(BM_ReadMessage)->Name("reading a message of 4 KB");

}  // namespace
}  // namespace store
