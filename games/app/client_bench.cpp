/*
 * Four benchmarks measure how long the client takes to start, how long a full notice board takes
 * to refresh, what an idle lobby costs the processor, and how soon a watch sees that the line is
 * taken. The first three drive a whole client through its fixture; the last runs a GameWatch alone
 * with a made-up line owner. Two are timed by the wall clock, and two work out their own figure
 * and hand it over with SetIterationTime.
 */
#include <benchmark/benchmark.h>

#include <future>

#include "games/app/session/game_watch.h"
#include "games/app/testing/running_client.h"
#include "testkit/windows.h"

namespace games::testing_support {
namespace {

// Makes the test fixture usable outside a test: GoogleTest leaves TestBody pure virtual, so it
// needs a body here, and the using declarations open the members that the free functions below
// call.
struct Client : RunningClient {
  void TestBody() override {}
  using RunningClient::Await, RunningClient::Press, RunningClient::Shown, RunningClient::Start;
  using RunningClient::boxes, RunningClient::service;
  using RunningClient::StartInLobby;
};

// The target is 0.3 seconds, of which loading the program takes its share.
void GamesClientStart(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    std::optional<Client> client(std::in_place);
    state.ResumeTiming();
    client->Start();
    client->Await(kIdUserSetup);
    testkit::WaitUntilIdle();
    state.PauseTiming();
    // Building and tearing down the client stay out of the figure. The timer has to run again
    // before the loop comes round.
    client.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(GamesClientStart)->Name("start of the client to the user selection")->UseRealTime()->Iterations(5);

// The target is half a second.
void GamesBoardOf1000(benchmark::State& state) {
  constexpr std::size_t kProposals = 1000, kEach = 10;
  Client client;
  client.StartInLobby("RED");
  std::deque<TestPlayer> proposers;
  for (std::size_t i = 0; i < kProposals; i++) {
    // Ten proposals go to each nickname: 0 to 9 belong to PLAYER0, 990 to 999 to PLAYER99.
    const std::string nickname = "PLAYER" + std::to_string(i / kEach);
    if (i % kEach == 0)
      proposers.emplace_back(client.service.port(), nickname)
          .Create(GamePlayerRecord{.nickname = nickname, .game = "SAMPLE"});
    proposers.back().Create(
        ProposalRecord{.game = "SAMPLE", .places = 2, .lowestSkill = 1, .highestSkill = 10, .time = "NOW"});
  }
  for (auto _ : state) {
    client.Press(kIdNoticeBoard, CNoticeBoardDlg::kRefresh);
    client.Await(kIdNoticeBoard);
  }
  // Reported beside the time, since a quick refresh means little if the rows are missing.
  state.counters["rows"] = double(Client::Shown(kIdNoticeBoard, CNoticeBoardDlg::kProposalList).size());
}
BENCHMARK(GamesBoardOf1000)->Name("a notice board of 1,000 proposals")->UseRealTime()->Iterations(3);

// Below 1% of a processor, or 10 ms a second, is the target.
void GamesIdleLobby(benchmark::State& state) {
  constexpr unsigned kSecond = 1000, kWatched = 3 * kSecond;
  Client client;
  client.StartInLobby("RED");
  client.boxes.Stop();
  testkit::WaitUntilIdle();
  for (auto _ : state) {
    const std::clock_t start = std::clock();
    bool over = false;
    const unsigned timer = SetThreadTimer(kWatched, [&] { over = true; });
    PumpMessagesUntil([&] { return over; });
    KillTimer(0, timer);
    // Spread over the three seconds watched: 30 ms of processor time is reported as 10 ms.
    state.SetIterationTime(double(std::clock() - start) / CLOCKS_PER_SEC / (kWatched / kSecond));
  }
}
BENCHMARK(GamesIdleLobby)->Name("processor time a second of a lobby that nobody uses")->Iterations(1)->UseManualTime();

// From a game's taking of the line until the client notices. Within 0.1 s is the target, or a short game could be
// missed.
void GamesNoticeTakenLine(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  CTSEventLog log;
  std::chrono::milliseconds pause(60);
  for (auto _ : state) {
    std::atomic<bool> taken = false;
    std::promise<Clock::time_point> noticed;
    GameWatch watch;
    const auto line_owner = [&] {
      // The exchange lets one look alone fulfil the promise; a second set_value would throw.
      if (taken.exchange(false)) noticed.set_value(Clock::now());
      return 0;
    };
    if (!watch.Start({line_owner, [] { return false; }}, std::chrono::minutes(1), log, [](bool) {}))
      return state.SkipWithError("the watch didn't start");
    std::this_thread::sleep_for(pause +=
                                std::chrono::milliseconds(7));  // so that every moment between two looks occurs
    // Read before the flag is set, or a look in between would make the delay too short.
    const auto start = Clock::now();
    taken = true;
    state.SetIterationTime(std::chrono::duration<double>(noticed.get_future().get() - start).count());
  }
}
BENCHMARK(GamesNoticeTakenLine)->Name("noticing that a game has taken the line")->UseManualTime()->Iterations(20);

}  // namespace
}  // namespace games::testing_support
