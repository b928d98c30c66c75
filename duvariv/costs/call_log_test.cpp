/*
 * Runs the call log against a folder on disk, with a clock that the tests move by hand. A test
 * plays calls through the log and then calls Stored, which drops that log and loads the file with
 * a new one, so that the compared records have come from the file. Both time sources of the log
 * are worked out from now, and clock_was_set_by makes them differ. What the user would have been
 * told is looked up in prompts.
 */
#include "duvariv/costs/call_log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "core/app/user_rights.h"
#include "core/base/testing/scripted_prompts.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

using State = CallRecord::State;
using testing::ElementsAre;
using testing::Field;

class CallLogTest : public testing::Test {
 protected:
  CallLogTest() {
    GetUserRights().SignOn(1, kAdministrateDuvariv);
    Restart();
  }
  // The rights are shared beyond this fixture, so a later test would otherwise inherit the user
  // who signed on here.
  ~CallLogTest() override { GetUserRights() = {}; }

  void Restart() {
    log.reset();
    // The stopwatch is the clock less what the clock was set by: if both now and clock_was_set_by
    // go up by 86400, it stands still.
    log.emplace(
        folder.path(), settings, [this] { return now; }, [this] { return now.Seconds() - clock_was_set_by; });
  }
  // The call is connected in the same second in which it ends, so this serves tests that don't
  // look at durations.
  void Call(std::string_view number, int seconds, std::string_view tariff = "Evening saver") {
    log->PrepareCall(tariff);
    log->BeginCall("Home", number, CallLog::Dialler::kOwn);
    now = now + seconds;
    log->CallConnected();
    log->EndCall();
  }
  std::vector<CallRecord> Stored() {
    std::vector<CallRecord> records;
    Restart();
    EXPECT_TRUE(log->Load(&records));
    return records;
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  ProfileStore settings;
  TimeValue now{900'000'000};
  std::int64_t clock_was_set_by = 0;
  // Declared last so that it is destroyed first: the log keeps a reference to settings, and its
  // clocks read this fixture.
  std::optional<CallLog> log;
};

TEST_F(CallLogTest, ChargesFromWhenTheCallIsAnswered) {
  struct Case {
    CallLog::Dialler dialler;
    const char* tariff;
    std::optional<int> answered;  // seconds after its beginning
    int ended, start, duration;
    State state;
  };
  using enum CallLog::Dialler;
  // With the default delay of 4 seconds, a call answered at 20 is charged for 100 - 4 = 96
  // seconds, and one answered at 2 for 100 - 2 = 98. The calls of another dialler have no delay
  // here, and the one with the tariff "(unknown)" gets the extra time as well, 100 + 20 = 120.
  for (const Case& call :
       {Case{kOwn, "(free)", 20, 100, 0, 96, State::kCompleted}, Case{kOwn, "(free)", 2, 100, 2, 98, State::kCompleted},
        Case{kOwn, "(free)", {}, 3, 2, 1, State::kNoCharge}, Case{kOther, "(free)", 0, 100, 0, 100, State::kCompleted},
        Case{kOther, "(unknown)", 0, 100, 0, 120, State::kCompleted}}) {
    const TimeValue begun = now;
    log->PrepareCall(call.tariff);
    log->BeginCall("Home", "123", call.dialler);
    now = begun + call.answered.value_or(0);
    call.answered ? log->CallConnected() : log->AbortCall();
    now = begun + call.ended;
    log->EndCall();

    // The cases share one file, so the call just made is the last record.
    const CallRecord stored = Stored().back();
    EXPECT_EQ(stored.start, begun + call.start);
    EXPECT_EQ(stored.duration, call.duration);
    EXPECT_EQ(stored.state, call.state);
    EXPECT_EQ(stored.number, call.dialler == kOwn ? "123" : "not dialled here");
  }
  EXPECT_TRUE(log->carriers().entries().empty());
}

TEST_F(CallLogTest, SettingTheClockDoesNotMakeACallLonger) {
  const TimeValue begun = now;
  for (const int error : {86400, -7200}) {
    now = begun;
    clock_was_set_by = 0;
    log->PrepareCall("(free)");
    log->BeginCall("Home", "123", CallLog::Dialler::kOwn);
    log->CallConnected();
    // The stopwatch goes from begun to begun + 100 whatever the error is. The expected start is
    // counted back from the end by the new clock: begun + error + 100 - 100.
    clock_was_set_by = error;
    now = begun + error + 100;
    EXPECT_EQ(log->CurrentCall()->duration, 100);
    log->EndCall();
    EXPECT_EQ(log->last_call()->duration, 100);
    EXPECT_EQ(log->last_call()->start, begun + error) << "by the right time";
  }
}

TEST_F(CallLogTest, ACallThatWasInterruptedIsAddedOnceInWholeMinutes) {
  log->PrepareCall("Evening saver");
  log->BeginCall("Home", "123", CallLog::Dialler::kOwn);
  log->CallConnected();
  now = now + 61;
  // Writes the call at 61 seconds, which is kept as two whole minutes, 120. EndCall is left out,
  // as when the program stops.
  log->OnMinuteTick();
  // The first start moves the call into the log, and the second must find nothing more to add.
  for (int start = 0; start < 2; ++start)
    EXPECT_THAT(Stored(), ElementsAre(testing::AllOf(Field(&CallRecord::duration, 120),
                                                     Field(&CallRecord::state, State::kConnected))));
}

TEST_F(CallLogTest, CarriersKeepTheirNumbersAndUsersSeeTheirOwnCalls) {
  Call("1", 10, "Weekend");
  Restart();  // nothing is loaded before the next call
  GetUserRights().SignOn(2, 0);
  // If the log didn't read the stored carriers first, "Anytime" would get id 1 as "Weekend" did,
  // and the first call would change its tariff.
  Call("2", 10, "Anytime");
  EXPECT_THAT(Stored(), ElementsAre(Field(&CallRecord::number, "2")));

  GetUserRights().SignOn(1, kAdministrateDuvariv);
  const std::vector<CallRecord> all = Stored();
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(log->carriers().NameOf(all[0].carrier), "Weekend");
  EXPECT_EQ(log->carriers().NameOf(all[1].carrier), "Anytime");
  EXPECT_EQ(log->carriers().entries().front().name, "Anytime");
}

TEST_F(CallLogTest, DamageHidesNoLaterCallAndTheDamagedFileIsKept) {
  Call("1", 10);
  // The size after one call is where the next call's block begins, so the byte changed below
  // belongs to the second call.
  const std::size_t second_block = folder.Read("CALLS.RVN").size();
  Call("2", 10);
  Call("3", 10);
  std::string damaged = folder.Read("CALLS.RVN");
  damaged[second_block + 8] ^= 0x55;
  log.reset();
  folder.Write("CALLS.RVN", damaged);

  std::vector<CallRecord> records = Stored();
  EXPECT_THAT(records, ElementsAre(Field(&CallRecord::number, "1"), Field(&CallRecord::number, "3")));
  EXPECT_TRUE(log->Load(&records) && log->is_damaged());
  EXPECT_EQ(prompts.shown.size(), 1u);

  // Only the first rewrite meets the damaged file. The other two replace sound ones and must leave
  // CALLS.BAD as it is.
  EXPECT_TRUE(log->Rewrite(records) && log->Rewrite(records) && log->Rewrite(records));
  EXPECT_EQ(folder.Read("CALLS.BAD"), damaged);
  EXPECT_EQ(Stored(), records);
  EXPECT_FALSE(log->is_damaged());
}

TEST_F(CallLogTest, RewritingKeepsLongRecordsThatCannotBePackedAndTheCallInProgress) {
  // The fixed seed gives the same bytes in each run, and random bytes hardly compress. They go
  // from 1 to 255, so no text contains a zero.
  std::mt19937 random(1);
  std::vector<CallRecord> records(300, {.start = now, .start_zone = 3600, .seat = 1, .state = State::kCompleted});
  for (CallRecord& record : records)
    for (std::string* text : {&record.number, &record.connection})
      while (text->size() < 400) *text += static_cast<char>(1 + random() % 255);
  log->PrepareCall("(free)");
  log->BeginCall("Home", "live", CallLog::Dialler::kOwn);
  // The file is replaced between BeginCall and EndCall, so the new one has to take the live call
  // after the 300 records.
  ASSERT_TRUE(log->Rewrite(records));
  log->EndCall();

  std::vector<CallRecord> stored = Stored();
  ASSERT_EQ(stored.size(), records.size() + 1);
  EXPECT_EQ(stored.back().number, "live");
  stored.pop_back();
  // Texts of 400 characters come back cut to 255.
  for (CallRecord& record : records) {
    record.number.resize(255);
    record.connection.resize(255);
  }
  EXPECT_TRUE(stored == records);
}

TEST_F(CallLogTest, AForeignFileIsRefusedAndLeftAlone) {
  const std::string foreign(1000, 'x');
  folder.Write("CALLS.RVN", foreign);
  Call("1", 10);
  Call("2", 10);
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_THAT(prompts.shown.front().lines, testing::Contains("Bad or incompatible call cost file"));
  EXPECT_FALSE(log->Rewrite({}));
  EXPECT_EQ(folder.Read("CALLS.RVN"), foreign);

  // The same log goes on: with the foreign file gone it makes a new one, in which the two calls
  // that couldn't be stored don't turn up.
  std::filesystem::remove(folder.Path("CALLS.RVN"));
  Call("3", 10);
  EXPECT_THAT(Stored(), ElementsAre(Field(&CallRecord::number, "3")));
}

}  // namespace
}  // namespace duvariv
