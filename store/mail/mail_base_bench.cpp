// What the mail base costs: the indexing of a message, and stepping through a long tray.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "store/mail/testing/test_messages.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

// Fresh files in a test folder, with one box for seat 1 that Add fills. A failed setup aborts, so
// no time is reported for a base that was only partly made.
struct Household {
  Household() {
    if (!spool.Create(folder.Path("MSPOOL"), IndexedFile::kCommit) ||
        !base.Create(folder.Path("MAILBASE"), IndexedFile::kCommit, spool) || !base.CreateBox("Box", 1))
      std::abort();
  }
  // All `count` messages share one transaction, so the argument 50 spreads the cost of one commit
  // over 50 messages. `messages` runs on between calls, which keeps the ids distinct and the times
  // rising.
  void Add(int count) {
    FileTransaction transaction({&base, &spool});
    for (int i = 0; i < count; ++i, ++messages) {
      NewMessage message{.state = ItemState::kInTray, .seat = 1, .box = 1, .tags = {5}};
      message.sent = message.arrival = TimeValue(1'000'000 + messages * 7);
      // The senders repeat after 1000: message 1000 has sender 0 again.
      message.sender = messages % 1000;
      if (!StoreMessage(base, spool, "<" + std::to_string(messages) + "@example.com>", message)) std::abort();
    }
    if (!transaction.Commit()) std::abort();
  }

  // The order matters: the base is constructed with the cipher, and members are destroyed in
  // reverse, so the folder goes last.
  TestFolder folder;
  TestCipher cipher;
  TestSpool spool;
  MailBase base{cipher};
  std::uint32_t messages = 0;
};

void BM_IndexMessages(benchmark::State& state) {
  Household household;
  // These are stored before the timed loop, so that the measured messages go into indexes that
  // already have some size.
  household.Add(20'000);
  for (auto _ : state) household.Add(int(state.range(0)));
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_IndexMessages)->Name("indexing messages, # at a time")->Arg(1)->Arg(50)->UseRealTime();

void BM_StepThroughTray(benchmark::State& state) {
  Household household;
  household.Add(50'000);
  for (auto _ : state) {
    FileReadLock lock(household.base);
    TrayKey key(Tray::kInTray, 1);
    int keys = 0;
    while (key.Next(household.base, TrayOrder::kArrival) == Found::kFound) ++keys;
    // A step that fails would also end the loop above, and the count shows it.
    if (keys != 50'000) std::abort();
  }
  state.SetItemsProcessed(state.iterations() * 50'000);
}
BENCHMARK(BM_StepThroughTray)->Name("stepping through a tray of 50,000 messages");

// The newest 40 items, as a window shows them.
void BM_FirstScreenOfTray(benchmark::State& state) {
  Household household;
  household.Add(50'000);
  for (auto _ : state) {
    FileReadLock lock(household.base);
    TrayKey key(Tray::kInTray, 1);
    // The keys ascend by arrival, so stepping back from the end gives the newest first.
    key.MoveToEnd();
    StoredRecord record;
    std::string subject;
    TextPair sender;
    for (int row = 0; row < 40; ++row) {
      if (key.Prev(household.base, TrayOrder::kArrival) != Found::kFound ||
          household.base.FindItem(key.message(), key.recipient(), record) != Found::kFound)
        std::abort();
      ItemRecord item(record.bytes);
      if (!household.base.GetSubject(item.subject(), subject) || !household.base.ReadNamePair(item.sender(), sender))
        std::abort();
    }
  }
}
BENCHMARK(BM_FirstScreenOfTray)->Name("the first screen of a tray of 50,000 messages");

}  // namespace
}  // namespace store
