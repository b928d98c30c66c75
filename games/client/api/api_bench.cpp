/*
 * Measures how many player look-ups a second the client API completes against a test service, sent
 * one after the other.
 */
#include <benchmark/benchmark.h>

#include "games/client/api/client_api.h"
#include "games/service/testing/test_service.h"

namespace games {
namespace {

// The target is 1,000 requests a second.
void ClientApiRequests(benchmark::State& state) {
  const TestService service;
  tsStart();
  tsBindSocket({.host = TestService::kHost, .port = service.port_text()});
  CTSClientApi api(30, 30, 110, 30);
  api.Connect(false, 0);
  api.CreateObj(PlayerRecord{.nickname = "RED", .password = "SECRET"}, CTSPlayerDetails::kName);
  for (auto _ : state) benchmark::DoNotOptimize(api.FindPlayer("RED", 0));
  state.SetItemsProcessed(state.iterations());
  tsStop();
}
// Real time counts, because the thread spends part of each request waiting for the answer, which
// CPU time would leave out.
BENCHMARK(ClientApiRequests)->Name("a request to the service by the client")->UseRealTime();

}  // namespace
}  // namespace games
