// Two programs change one base at the same time, and one of them is killed at any moment.
#include <cstdlib>
#include <random>
#include <set>

#include "store/mail/testing/test_messages.h"
#include "store/records/testing/dying_programs.h"
#include "testkit/processes.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

using enum ItemState;

// One of the two writers. DoSomething makes one random change and answers with nothing when the
// base failed, with the message id when it stored a mirrored message, and with empty text for any
// other success. The test later looks up the ids it has gathered, so an id may be returned only
// once StoreMessage has committed.
class Program : public WorkingProgram {
 public:
  Program(const TestFolder& folder, unsigned seed) : random_(seed), name_("<" + std::to_string(seed) + "-") {
    // The base is opened with the spool, so the spool comes first, and a failure there leaves the
    // base closed.
    open_ =
        spool_.Open(folder.Path("MSPOOL"), IndexedFile::kCommit) && base_.Open(folder.Path("MAILBASE"), kFlags, spool_);
  }
  // Quiet, since both are programs of the same kind, of which there is one at a time.
  static constexpr std::uint16_t kFlags = IndexedFile::kCommit | IndexedFile::kQuiet;

  MailBase& base() { return base_; }
  bool is_open() const override { return open_; }
  bool Close() override { return base_.Close(); }

  std::optional<std::string> DoSomething() override {
    std::uint32_t box = 1 + random_() % 3;
    auto seat = static_cast<std::uint16_t>(1 + random_() % 2);
    // Values 0 to 2 move an item, 3 sets its read flag, 4 empties a waste basket and 5 renames a
    // box. The other six store a message, so about half of all steps add one.
    switch (random_() % 12) {
      default: {
        bool keep = random_() % 2;
        NewMessage message{.second_flags = std::uint16_t(keep ? ItemRecord::kMirrored : 0),
                           .state = kStates[random_() % std::size(kStates)],
                           .seat = seat,
                           .tags = {std::uint32_t(1 + random_() % 2)},
                           .set = int(random_() % 3)};
        if (message.state != kFiled) message.box = box;
        if (message.state == kOutTray) message.flags = ItemRecord::kAwaitsDelivery;
        // A message in several boxes lists them in boxes and has 0 as its single box.
        if ((message.state == kInTray || message.state == kOutTray) && random_() % 2) {
          message.flags |= ItemRecord::kSeveralBoxes;
          message.boxes = {1, 2, 3};
          message.box = 0;
        }
        std::string id = name_ + std::to_string(++messages_) + "@example.com>";
        if (!StoreMessage(base_, spool_, id, message)) return std::nullopt;
        return keep ? id : "";
      }
      case 0:
      case 1:
      case 2: {
        StoredRecord record;
        Found found = AnyItem(record);
        // Finding no item is a success with nothing done; only a failed search ends in an empty
        // answer.
        if (found != Found::kFound) return Answer(found == Found::kNone);
        ItemRecord item(record.bytes);
        MailBase::Move move{item.state(), kStates[random_() % std::size(kStates)], seat, item.box(), box};
        // An item in a waste basket is moved with the seat of that basket, not with the random
        // one.
        if (item.state() == kWasteBasket) move.seat = item.seat();
        if (move.to != kInTray && move.to != kPending) move.new_box = 0;
        // No lock is held here between finding the item and moving it, so the other program may
        // change it meanwhile. Any result but kFailed is therefore accepted.
        return Answer(base_.MoveItem(item.message(), 1, move) != MailBase::MoveResult::kFailed);
      }
      case 3: {
        StoredRecord record;
        Found found = AnyItem(record);
        std::uint16_t read = random_() % 2 ? ItemRecord::kRead : 0;
        return Answer(found == Found::kNone ||
                      (found == Found::kFound &&
                       base_.SetItemFlags(read, ItemRecord::kRead, ItemRecord(record.bytes).message(), 1, seat, box)));
      }
      case 4:
        return Answer(base_.EmptyWasteBasket(seat, {}).has_value());
      case 5:
        // Names of 0 to 199 letters make the box's name both grow and shrink.
        return Answer(base_.RenameBox(box, std::string(random_() % 200, 'n')));
    }
  }

 private:
  static constexpr ItemState kStates[] = {kInTray, kPending, kFiled, kOutTray, kWasteBasket};

  static std::optional<std::string> Answer(bool done) { return done ? std::optional(std::string()) : std::nullopt; }
  Found AnyItem(StoredRecord& record) {
    // Guesses numbers from 1 to twice this program's own count plus 1, since the other program
    // adds messages too. After 3 messages that is 1 to 7. A failure ends the search at once, and
    // 20 misses count as none.
    for (int attempt = 0; attempt < 20; ++attempt)
      if (Found found = base_.FindItem(1 + random_() % (messages_ * 2 + 1), 1, record); found != Found::kNone)
        return found;
    return Found::kNone;
  }

  std::mt19937 random_;
  std::string name_;
  unsigned messages_ = 0;
  TestCipher cipher_;
  TestSpool spool_;
  // Declared after the cipher and the spool that it works with, so that it is destroyed before
  // them.
  MailBase base_{cipher_};
  bool open_;
};

TEST(MailSharing, WhateverDiesNothingIsLost) {
  TestFolder folder;
  // This process opens no base: a file's helper threads don't outlive a fork.
  ASSERT_EQ(InChild([&] {
              TestCipher cipher;
              TestSpool spool;
              MailBase base(cipher);
              bool done = spool.Create(folder.Path("MSPOOL")) &&
                          base.Create(folder.Path("MAILBASE"), IndexedFile::kCommit, spool);
              for (int i = 0; i < 3; ++i) done = done && base.CreateBox("Box " + std::to_string(i), 1);
              return done && base.Close() && spool.Close() ? 0 : 1;
            }),
            0);
  // A fixed seed gives the same series of random numbers in every run.
  std::mt19937 random(7);
  std::set<std::string> acknowledged;
  const unsigned rounds = std::getenv("LARKMOOR_LONG_TESTS") ? 100 : 4;
  for (unsigned round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    // Seeds differ between rounds as well: round 0 uses 1 and 2, round 1 uses 3 and 4. Otherwise
    // ids from an earlier round would come up again.
    KillOneOfTwo([&](unsigned i) { return std::make_unique<Program>(folder, 1 + round * 2 + i); }, 40,
                 20 + random() % 300, acknowledged);

    ASSERT_EQ(InChild([&] {
                Program program(folder, 0);
                std::vector<std::string> problems =
                    program.is_open() ? program.base().Check() : std::vector<std::string>{"closed"};
                // A number of 0 means that the base doesn't know the id. The set grows over the
                // rounds, so messages of earlier rounds are looked up again after each later one.
                for (const std::string& id : acknowledged)
                  if (program.base().FindByMessageId(id)->number == 0) problems.push_back("lost " + id);
                for (const std::string& problem : problems) std::fprintf(stderr, "%s\n", problem.c_str());
                return problems.empty() ? 0 : 1;
              }),
              0);
  }
  // Without this the test would also pass if the programs had stored next to nothing.
  EXPECT_GT(acknowledged.size(), 10u);
}

}  // namespace
}  // namespace store
