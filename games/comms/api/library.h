// The state behind the exports, and the guards that they share.
#pragma once

#include <atomic>

#include "games/comms/api/connect_thread.h"
#include "games/comms/engine/engine.h"
#include "platform/base/types.h"

namespace games {

struct Library {
  static Library& Get();

  Engine engine;
  ConnectThread connect_thread{engine};
  std::atomic<HANDLE> mutex = nullptr;  // from the first tsStart on; closing it would leave it taken

 private:
  Library();
};

// The API lock, for as long as the library is started. Its owner may take it again, as a callback does that calls an
// export.
class ApiLock {
 public:
  ApiLock();
  ApiLock(const ApiLock&) = delete;
  ApiLock& operator=(const ApiLock&) = delete;
  ~ApiLock();

  explicit operator bool() const { return mutex_ != nullptr; }

 private:
  HANDLE mutex_;
};

enum class Mode { kLobby, kPlay, kAny };

// Runs a request under the lock, if the library is started, is in that mode, and is not connecting.
int Guarded(Mode mode, auto request) {
  Library& library = Library::Get();
  if (!library.engine.Is(TS_STARTED)) return ts_error::kFailed;
  const ApiLock lock;
  if (!lock) return ts_error::kLockFailed;
  if (library.connect_thread.running()) return ts_error::kFailed;
  if (mode != Mode::kAny && library.engine.play_mode != (mode == Mode::kPlay)) return ts_error::kFailed;
  return request(library.engine);
}

// Puts a request into queue U.
int Request(const EngineMessage& message, Mode mode = Mode::kLobby);
int Request(MessageKind kind, const auto&... fields) { return Request(EngineMessage(kind, fields...)); }

}  // namespace games
