// The exports against the real games service on loopback.
#include <benchmark/benchmark.h>

#include <ctime>

#include "games/comms/api/library.h"
#include "games/comms/testing/caller.h"
#include "games/service/testing/test_service.h"

namespace games::testing_support {
namespace {

// The members are built in order before the constructor's body, so the service is listening and
// the library started when Connect runs. They go in reverse: the library stops before its service.
struct Session {
  Session() { Connect(service.port()); }

  TestService service;
  StartedApi api;
};

void GamesObjectRoundTrip(benchmark::State& state) {
  const Session session;
  CreateAndLogIn("RED");
  for (auto _ : state) {
    tsFindObj(dbfile::kGameAttr, GameAttrRecord{.game = "SAMPLE"});
    Expect(mtype::kFind);
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(GamesObjectRoundTrip)->Name("a request to the service by the library")->UseRealTime();

// The processor time that this process uses while the service leaves a login unanswered.
void GamesWaitForTheService(benchmark::State& state) {
  constexpr std::chrono::seconds kWait{3};
  Session session;
  // The engine belongs to the shared Library, so the usual timeout is kept and put back at the
  // end.
  const auto usual = std::exchange(Library::Get().engine.answer_timeout, kWait);
  // This comes after Session has connected and before the login, so that it is the login that gets
  // no answer.
  session.service.Silence();
  tsLogin({.nickname = "RED"});
  const std::clock_t start = std::clock();
  for (auto _ : state) {
    Expect(mtype::kError);
    // With 0.06 seconds of processor time over the wait of 3, this reports 0.02.
    state.SetIterationTime(double(std::clock() - start) / CLOCKS_PER_SEC / double(kWait.count()));
  }
  Library::Get().engine.answer_timeout = usual;
}
BENCHMARK(GamesWaitForTheService)
    ->Name("processor time a second while the service is silent")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace
}  // namespace games::testing_support
