// What tests of the communications API and of its callers do again and again, through the exports alone.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "games/comms/tscapi.h"

namespace games::testing_support {

// Polls until there is an event. It has the kind kNone after a minute without one.
inline tsEvent NextEvent() {
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  tsEvent event;
  while (tsRecv(&event) == mtype::kNone && std::chrono::steady_clock::now() < deadline)
    std::this_thread::sleep_for(std::chrono::microseconds(50));
  return event;
}

// The very next event has to be of this kind.
inline tsEvent Expect(mtype kind) {
  tsEvent event = NextEvent();
  EXPECT_EQ(int(event.kind), int(kind)) << "error " << event.error << ", text " << event.text;
  return event;
}

// Passes over other events, but not over errors.
inline tsEvent Await(mtype kind) {
  tsEvent event = NextEvent();
  while (event.kind != kind && event.kind != mtype::kError && event.kind != mtype::kServerText &&
         event.kind != mtype::kNone)
    event = NextEvent();
  EXPECT_EQ(int(event.kind), int(kind)) << "error " << event.error << ", text " << event.text;
  return event;
}

// The library, started for as long as this lives and without the settings of an earlier test.
struct StartedApi {
  StartedApi() {
    EXPECT_EQ(tsStart(), ts_error::kOk);
    tsSetChapParameters("", "");
    tsLoginScript({}, {});
  }
  StartedApi(const StartedApi&) = delete;
  ~StartedApi() { tsStop(); }
};

inline void BeginToConnect(int port) {
  EXPECT_EQ(tsBindSocket({.host = "127.0.0.1", .port = std::to_string(port)}), ts_error::kOk);
  EXPECT_EQ(tsDuvariv(), ts_error::kOk);
}

inline void Connect(int port) {
  BeginToConnect(port);
  Expect(mtype::kConnected);
}

// Returns the record as the service has stored it.
template <class Record>
Record Create(const Record& record) {
  EXPECT_EQ(tsCreateObj(TypeOf(record), record), ts_error::kOk);
  const tsEvent event = Await(mtype::kCreate);
  return event.As<Record>() ? *event.As<Record>() : Record{};
}

inline PlayerRecord CreateAndLogIn(std::string_view nickname, std::string_view password = "SECRET") {
  PlayerRecord player{.nickname = nickname, .password = password};
  player.id = Create(player).id;
  EXPECT_EQ(tsLogin(player), ts_error::kOk);
  Expect(mtype::kLogin);
  return player;
}

// A whole list.
template <class Record>
std::vector<Record> Browse(browser kind, std::string_view name = "", std::string_view filter = "") {
  constexpr int kHandle = 1;
  std::vector<Record> records;
  EXPECT_EQ(tsFileOpen(kind, kHandle, name, filter), ts_error::kOk);
  Await(mtype::kOpen);
  while (tsFileNext(kHandle) == ts_error::kOk) {
    const tsEvent event = Await(mtype::kNext);
    if (!event.As<Record>()) break;
    records.push_back(*event.As<Record>());
  }
  Await(mtype::kClose);
  return records;
}

}  // namespace games::testing_support
