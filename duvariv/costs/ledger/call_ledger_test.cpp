/*
 * Runs the ledger against a real log, tariff file and settings in a test folder, and compares its
 * rows as one line of text. Most calls are told apart by their durations alone, often powers of
 * two, so that a sum shows which calls are in it. Restart plays the part of closing and reopening
 * the window: what was not saved is gone. The rights are global, so the fixture signs on before
 * each test and clears them after it.
 */
#include "duvariv/costs/ledger/call_ledger.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "core/app/user_rights.h"
#include "core/base/testing/scripted_prompts.h"
#include "duvariv/costs/ledger/call_exchange.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

using Saving = CallLedger::Saving;
using testing::ElementsAre;

TimeValue Noon(int month, int day) { return TimeValue::FromFields(1999, month, day, 12, 0, 0); }

class CallLedgerTest : public testing::Test {
 protected:
  CallLedgerTest() {
    GetUserRights().SignOn(1, kAdministrateDuvariv);
    folder.Write("A.CST", "[Title]\nident=A\n[DATA all]\nvalidFrom=1/1/1990\nDays=1,2,3,4,5,6,7\nBand=0;6000\n");
    Restart();
  }
  ~CallLedgerTest() override { GetUserRights() = {}; }

  // The ledger goes first because it refers to the log and the tariffs. The tariffs in turn refer
  // to the carriers of the new log, so the log has to be made before them.
  void Restart() {
    ledger.reset();
    log.emplace(folder.path(), settings);
    tariffs.emplace(folder.path(), log->carriers());
    ledger.emplace(*log, *tariffs, [](std::uint16_t seat) { return seat == 1 ? "zoe" : seat == 2 ? "Bob" : ""; });
    ledger->Load(CostSettings::Read(settings), CallLedger::Costs::kRecompute);
  }
  // Carrier "A" charges one unit a second.
  CallRecord Call(TimeValue start, int duration, std::uint16_t seat = 1, std::string_view carrier = "A") {
    // Start and zone cancel out, so the local start is the given time whatever the zone of the
    // machine.
    return {.start = start - 3600,
            .start_zone = 3600,
            .duration = duration,
            .seat = seat,
            .carrier = log->carriers().FindOrAdd(carrier),
            .state = CallRecord::State::kCompleted};
  }
  // Goes into the log while no window shows it.
  void MakeCall(TimeValue start, int duration, std::uint16_t seat) {
    // Leaves neither ledger nor log behind, so Restart must follow before either is used. The
    // caller also stays signed on as this seat.
    ledger.reset();
    log.reset();
    CallDelays{0, 0}.Write(settings);
    GetUserRights().SignOn(seat, kAdministrateDuvariv);
    TimeValue now = start;
    // The log reads its clocks through `now`, so moving that variable on gives the call its exact
    // duration without waiting.
    CallLog own(
        folder.path(), settings, [&] { return now; }, [&] { return std::int64_t{now.Seconds()}; });
    own.PrepareCall("A");
    own.BeginCall("Home", "123", CallLog::Dialler::kOwn);
    own.CallConnected();
    now = now + duration;
    own.EndCall();
  }
  // A call is its duration. A sum is "S" (stored), "s" (shown) or "=" (subtotal) with its days and its duration.
  std::string Rows() const {
    std::string text;
    for (const CallRecord* row : ledger->rows()) {
      if (!text.empty()) text += ' ';
      // The kind is the index into this string, so the letters depend on the order of the
      // enumerators.
      if (!row->IsCall())
        text += "?SIs="[static_cast<int>(row->kind)] + row->period_start.Format("%3!lu!/%2!lu!-", 0) +
                row->start.Format("%3!lu!/%2!lu!:", 0);
      text += std::to_string(row->duration);
    }
    return text;
  }
  SelectionTotals TotalOfAll() {
    for (CallRecord* row : ledger->rows()) row->selected = true;
    return ledger->Totals();
  }
  std::vector<CallRecord> ImportText(const std::string& rows) {
    folder.Write("in.csv", rows);
    return ImportCallRecords(folder.Path("in.csv"), log->carriers());
  }

  // Members are destroyed from the last to the first: the ledger before the tariffs and the log it
  // refers to, and those before the folder and the settings.
  ScriptedPrompts prompts;
  TestFolder folder;
  ProfileStore settings;
  std::optional<CallLog> log;
  std::optional<TariffCache> tariffs;
  std::optional<CallLedger> ledger;
};

TEST_F(CallLedgerTest, SortsByEachKeyAndReversesOnlyThatKey) {
  std::vector calls{Call(Noon(1, 1) + 9, 4, 1, "B"), Call(Noon(1, 2) + 5, 2, 3, "(free)"),
                    Call(Noon(1, 3), 1, 2, "(unknown)"), Call(Noon(1, 4) + 7, 3, 1, "A")};
  calls[0].cost = 3.04;
  calls[0].number = "b";
  calls[1].number = "B";
  calls[2].number = "a";
  calls[3].state = CallRecord::State::kConnected;
  ledger->Import(calls);
  using enum SortKey;
  // Equal keys keep their date order in both directions. Calls 4 and 3 share the user zoe, and
  // their costs of 3.04 and 3.00 count as equal, so 4 stands before 3 each time; the numbers "b"
  // and "B" tie in the same way. The call without a cost comes last, and first when reversed.
  for (const auto& [key, ascending, descending] : {std::tuple{kDuration, "1 2 3 4", "4 3 2 1"},
                                                   {kDate, "4 2 1 3", "3 1 2 4"},
                                                   {kTimeOfDay, "1 2 3 4", "4 3 2 1"},
                                                   {kNumber, "3 1 4 2", "4 2 1 3"},
                                                   {kCost, "2 4 3 1", "1 4 3 2"},
                                                   {kUser, "1 4 3 2", "2 4 3 1"},
                                                   {kCarrier, "3 4 1 2", "2 1 4 3"},
                                                   {kState, "3 4 2 1", "4 2 1 3"}}) {
    ledger->ToggleSort(key);
    EXPECT_EQ(Rows(), ascending) << static_cast<int>(key);
    ledger->ToggleSort(key);
    EXPECT_EQ(Rows(), descending) << static_cast<int>(key);
  }
}

TEST_F(CallLedgerTest, SubtotalsFollowTheirPeriods) {
  ledger->Import({Call(Noon(1, 10), 1), Call(Noon(1, 31), 2, 2), Call(Noon(2, 1), 4)});
  ledger->SetGrouping({SubtotalOpt::kMonthly});
  EXPECT_EQ(Rows(), "1 2 =10/1-31/1:2 =10/1-31/1:1 =10/1-31/1:3 4 =1/2-1/2:4 =1/2-1/2:4");
  // This row is the January total of 3. Reversing destroys and rebuilds it, so finding it selected
  // at index 3 shows that the selection follows the key.
  ledger->rows()[4]->selected = true;
  ledger->ReverseOrder();
  EXPECT_EQ(Rows(), "=1/2-1/2:4 =1/2-1/2:4 4 =10/1-31/1:3 =10/1-31/1:1 =10/1-31/1:2 2 1");
  EXPECT_EQ(ledger->EarliestSelected(), ledger->rows()[3]);
  ledger->SortBy(SortKey::kUser);
  EXPECT_EQ(Rows(), "2 =10/1-31/1:2 1 =10/1-31/1:1 4 =1/2-1/2:4");
  // The billing date splits the calls after 15 January: 1 stands alone, while 2 and 4 share the
  // next period and give 6 although their users differ.
  ledger->SetGrouping({SubtotalOpt::kBillingDates, {EndOfDay(Noon(1, 15))}});
  ledger->SortBy(SortKey::kCarrier);
  EXPECT_EQ(Rows(), "1 =10/1-15/1:1 2 4 =16/1-1/2:6");
  ledger->SortBy(SortKey::kDuration);
  EXPECT_EQ(Rows(), "1 2 4");
}

TEST_F(CallLedgerTest, APeriodThatWasCutIsJoinedWithItsOwnRemainderOnly) {
  ledger->Import({Call(Noon(3, 2), 1), Call(Noon(3, 3), 2, 2), Call(Noon(3, 20), 4), Call(Noon(4, 5), 8),
                  Call(Noon(6, 5), 16), Call(Noon(7, 5), 32)});
  ledger->SetGrouping({SubtotalOpt::kMonthly});
  ledger->SetShownMode(ShownMode::kSummaries);
  EXPECT_EQ(ledger->SummariseUpTo(Noon(3, 1)), 0u);
  EXPECT_EQ(ledger->SummariseUpTo(EndOfDay(Noon(3, 15))), 2u);
  EXPECT_THAT(Rows(), testing::StartsWith("S2/3-15/3:2 S2/3-15/3:1 s16/3-31/3:4 s1/4-30/4:8"));
  ASSERT_TRUE(ledger->Save(Saving::kAutomatic));
  ledger->settings().Write(settings);
  Restart();
  ledger->SetShownMode(ShownMode::kSummaries);
  // March was cut after the 15th, so its remainder joins it here: 1 and 4 make 5 for the first
  // seat, while 2 stays apart for the second. This call cuts April after the 10th, and the next
  // one completes April without drawing in June.
  ledger->SummariseUpTo(EndOfDay(Noon(4, 10)));
  ledger->SummariseUpTo(EndOfDay(Noon(6, 30)));
  EXPECT_EQ(Rows(), "S2/3-31/3:2 S2/3-31/3:5 S1/4-30/4:8 S1/6-30/6:16 s1/7-5/7:32");

  ledger->Import({Call(Noon(3, 9), 64)});  // a late arrival joins the summary of its time
  ledger->SummariseUpTo(EndOfDay(Noon(3, 9)));
  EXPECT_THAT(Rows(), testing::StartsWith("S2/3-31/3:2 S2/3-31/3:69 S1/4"));
}

TEST_F(CallLedgerTest, NoRearrangementChangesTheTotals) {
  std::mt19937 random(1);
  std::vector<CallRecord> calls;
  // Every seventh call has no tariff and so no cost, which keeps the total a lower bound
  // throughout.
  for (int i = 0; i < 300; ++i)
    calls.push_back(Call(Noon(1, 1) + random() % (300 * kSecondsPerDay), random() % 5000, 1 + random() % 3,
                         i % 7 ? "A" : "(unknown)"));
  ledger->Import(calls);
  const SelectionTotals before = TotalOfAll();
  for (int step = 0; step < 200; ++step) {
    const TimeValue day = EndOfDay(Noon(1, 1) + random() % (1 + step * kSecondsPerDay));
    ledger->SetGrouping({static_cast<SubtotalOpt>(random() % 3), {day, day + 20 * kSecondsPerDay}});
    ledger->ToggleSort(static_cast<SortKey>(random() % 7));
    ledger->SetShownMode(static_cast<ShownMode>(random() % 2));
    if (step % 5 == 0) ledger->SummariseUpTo(day);
    if (step % 50 == 0 && ledger->Save(Saving::kAutomatic)) Restart();
    const SelectionTotals now = TotalOfAll();
    ASSERT_EQ(now.duration, before.duration) << step;
    // Rearranging changes the order in which the costs are added, and floating-point sums may
    // differ slightly with it.
    ASSERT_NEAR(now.cost, before.cost, 1e-6) << step;
    ASSERT_TRUE(now.is_lower_bound) << step;
  }
}

TEST(ExpiryMoment, KeepsWholeDays) {
  const std::vector<CallRecord> calls{{.start = Noon(3, 9), .start_zone = 0},
                                      {.start = Noon(3, 1), .start_zone = 0},
                                      {.start = Noon(3, 5), .start_zone = 0}};
  using enum ExpireOpt;
  const TimeValue never, now = Noon(3, 31) - LocalZoneOffset();
  // The two latest of the three calls are on 5 and 9 March, so everything up to the end of the 4th
  // may go.
  EXPECT_EQ(ExpiryMoment({kKeepRecords, 2}, calls, now), EndOfDay(Noon(3, 4)));
  EXPECT_EQ(ExpiryMoment({kKeepDays, 2}, calls, Noon(3, 31)), EndOfDay(Noon(3, 28)));
  // February has no 31st, so the month that is kept begins on its last day, the 28th.
  EXPECT_EQ(ExpiryMoment({kKeepMonths, 1}, calls, now), EndOfDay(Noon(2, 27)));
  for (const Expiry& none : {Expiry{kKeepRecords, 3}, {kKeepRecords, 0}, {kKeepDays, 99999}, {kKeepMonths, 99999}})
    EXPECT_EQ(ExpiryMoment(none, calls, now), never);
}

TEST_F(CallLedgerTest, DeletesWhatLiesBehindTheSelectionAndPrunesItsCarriers) {
  ledger->Import({Call(Noon(1, 1), 1), Call(Noon(2, 1), 2, 1, "B"), Call(Noon(2, 2), 4, 1, "B"), Call(Noon(3, 1), 8)});
  ledger->SetShownMode(ShownMode::kSummaries);
  EXPECT_EQ(Rows(), "s1/1-1/3:6 s1/1-1/3:9");
  // The row of 6 is the sum of the two calls of carrier B, 2 and 4, which have no rows in this
  // display. Deleting it must remove both.
  ledger->rows()[0]->selected = true;
  ledger->DeleteSelected();
  ledger->DeleteUpTo(Noon(1, 1));
  // No record has this carrier, yet pruning must spare it, as the prepared call needs it.
  log->PrepareCall("About to dial");
  ASSERT_TRUE(ledger->Save(Saving::kAutomatic));
  Restart();
  EXPECT_EQ(Rows(), "8");
  EXPECT_THAT(log->carriers().entries(), ElementsAre(testing::Field(&CarrierEntry::name, "A"),
                                                     testing::Field(&CarrierEntry::name, "About to dial")));
}

TEST_F(CallLedgerTest, DiscardingBringsBackCarriersAndCosts) {
  ledger->Import({Call(Noon(1, 1), 30)});
  ASSERT_TRUE(ledger->Save(Saving::kAutomatic));
  // Called for its side effect: it selects every row, and ChangeCarrier works on selected calls.
  TotalOfAll();
  ledger->ChangeCarrier(kFreeCarrier);
  EXPECT_EQ(TotalOfAll().cost, 0);
  ledger->Load({}, CallLedger::Costs::kAsStored);
  // The costs are taken as stored, so 30 comes from the file and not from a new computation.
  EXPECT_EQ(TotalOfAll().cost, 30);
  EXPECT_FALSE(ledger->is_changed());
}

TEST_F(CallLedgerTest, APartOfTheLogNeverReplacesTheWhole) {
  MakeCall(Noon(1, 1), 1, 1);
  // The size after the first call marks where the second record begins, which is damaged further
  // down.
  const std::size_t middle = folder.Read("CALLS.RVN").size();
  for (const std::uint16_t seat : {1, 2}) MakeCall(Noon(1, 2), 2 * seat, seat);
  std::string file = folder.Read("CALLS.RVN");

  GetUserRights().SignOn(2, 0);
  Restart();
  EXPECT_EQ(Rows(), "4");
  // The ledger was loaded with one seat's calls only. The right comes too late to make it
  // complete, so even a save that is asked for must fail.
  GetUserRights().SignOn(2, kAdministrateDuvariv);  // granted while the window is open
  EXPECT_FALSE(ledger->Save(Saving::kAskedFor));
  EXPECT_EQ(folder.Read("CALLS.RVN"), file);

  log.reset();
  file[middle + 8] ^= 0x55;
  folder.Write("CALLS.RVN", file);
  Restart();
  EXPECT_EQ(Rows(), "1 4");
  EXPECT_FALSE(ledger->Save(Saving::kAutomatic));
  EXPECT_EQ(folder.Read("CALLS.RVN"), file);
  EXPECT_TRUE(ledger->Save(Saving::kAskedFor));
  EXPECT_EQ(folder.Read("CALLS.BAD"), file);
}

TEST_F(CallLedgerTest, ExportWritesWhatImportRead) {
  // The call of 60 seconds already has the cost that its tariff gives, and the other call has no
  // tariff. The summary keeps 1234.5, since only calls are costed. So importing alters no field.
  const std::string rows =
      "31,1,1999,23,59,59,,90061,1234.5,Gone,2,,summary,1,1,1999,minimum\r\n"
      "4,3,1999,17,59,30,\"9,0845 \"\"x\"\"\",60,60.0,A,1,completed,,,,,\r\n"
      "5,3,1999,8,0,0,123,7,,(unknown),255,nocharge,,,,,\r\n";
  ledger->Import(ImportText(rows));
  EXPECT_THAT(prompts.shown.back().lines, ElementsAre("2 records imported", "1 summary record imported"));
  ledger->SetGrouping({SubtotalOpt::kMonthly});
  // Subtotals and shown summaries must not reach the file, and both displays must export the same
  // text.
  for (const ShownMode mode : {ShownMode::kCalls, ShownMode::kSummaries}) {
    ledger->SetShownMode(mode);
    ASSERT_TRUE(ExportCallRecords(folder.Path("out.csv"), ledger->StoredRecords(), log->carriers()));
    EXPECT_EQ(folder.Read("out.csv"), rows);
  }
}

TEST_F(CallLedgerTest, ImportIgnoresInvalidRowsAndKeepsNothingWhenCancelled) {
  // Each row departs from a valid one in a single point, such as 31 February, a duration too large
  // for 32 signed bits, seat 256 where 255 still passes, or a summary without its dates.
  for (const char* row : {"31,2,1999,0,0,0,1,60,,B,1", "1,2,1999,0,0,0,1,-60,,B,1", "1,2,1999,0,0,0,1,4000000000,,B,1",
                          "1,2,1999,0,0,0,1,60,-1.0,B,1", "1,2,1999,0,0,0,1,60,nan,B,1", "1,2,1999,0,0,0,1,60,,B,256",
                          "1,2,1999,0,0,0,1,60,,B", "1,2,1999,0,0,0,1,60,,B,1,,total,1,1,1999",
                          "1,2,1999,0,0,0,1,60,,B,1,,Summary", "1,2,1999,0,0,0,1,60,,B,1,,Summary,1,1,1999,most"}) {
    EXPECT_TRUE(ImportText(row).empty()) << row;
    EXPECT_THAT(prompts.shown.back().lines, ElementsAre("0 records imported", "1 invalid record ignored")) << row;
  }
  prompts.shown.clear();
  prompts.cancel_after = 0;
  EXPECT_TRUE(ImportText("1,2,1999,0,0,0,1,60,,B,1").empty());
  // The row was valid, so its carrier B must have been taken back as well.
  EXPECT_TRUE(prompts.shown.empty() && log->carriers().entries().empty());
}

}  // namespace
}  // namespace duvariv
