// Starting and stopping, going online, and the events.
#include "core/base/text.h"
#include "games/comms/api/library.h"
#include "games/comms/api/play_line.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"

namespace games {
namespace {

constexpr std::string_view kMutexName = "APISerialMutex";

// The caller holds the lock.
void EndConnection(Library& library) {
  Engine& engine = library.engine;
  // The flag must be set before Join, or Join would wait for the connecting to run its course. It
  // is cleared at the end so that the next connection doesn't begin aborted.
  if (library.connect_thread.running()) engine.Set(TS_ABORT);
  library.connect_thread.Join();
  engine.Disconnect();
  engine.Clear(TS_CONNECTING | TS_ABORT);
}

tsEvent NextLobbyEvent(Engine& engine) {
  switch (engine.Step()) {
    case ts_tick::kLinkLost:
      return ErrorEvent(ts_error::kLinkLost);
    case ts_tick::kAborted:
      return ErrorEvent(ts_error::kAborted);
    case ts_tick::kServiceFailed:
      return ErrorEvent(ts_error::kServiceFailed);
  }
  const std::optional<EngineMessage> answer = engine.answers.Take();
  if (!answer) return {};
  // Play mode begins when the caller takes this answer, not when it arrives. From the next call
  // on, NextEvent reads game frames.
  if (answer->kind == MessageKind::Aplay) engine.play_mode = engine.line.head() != nullptr;
  return engine.answers.ToEvent(*answer);
}

tsEvent NextEvent(Library& library) {
  Engine& engine = library.engine;
  if (engine.Is(TS_CONNECTING)) {
    tsEvent event = library.connect_thread.TakeOutcome();
    // An error leaves TS_CONNECTING set, so later calls keep asking the thread and don't step the
    // engine.
    if (event.kind == mtype::kConnected) engine.Clear(TS_CONNECTING);
    return event;
  }
  return engine.play_mode ? PlayLine(engine).Receive() : NextLobbyEvent(engine);
}

}  // namespace

int tsStart() {
  Library& library = Library::Get();
  if (!library.mutex) {
    const HANDLE mutex = CreateMutex(false, kMutexName);
    // Two threads may both create a mutex here. The one that loses the exchange closes its own
    // handle and uses the winner's.
    if (HANDLE none = nullptr; !library.mutex.compare_exchange_strong(none, mutex)) CloseHandle(mutex);
  }
  return library.mutex && library.engine.Set(TS_STARTED) ? ts_error::kOk : ts_error::kFailed;
}

int tsStop() {
  Library& library = Library::Get();
  const ApiLock lock;
  if (!lock) return ts_error::kFailed;
  EndConnection(library);
  library.engine.Clear(TS_STARTED);
  return ts_error::kOk;
}

int tsTick() {
  Library& library = Library::Get();
  // Checked before locking so that a tick needn't wait for the lock, and again under it because
  // tsDuvariv may have started the thread in between.
  if (library.connect_thread.running()) return ts_tick::kFine;
  const ApiLock lock;
  if (!lock) return ts_error::kLockFailed;
  return library.connect_thread.running() ? int{ts_tick::kFine} : library.engine.Step();
}

// Without the lock *event stays untouched, so look at the returned kind first.
mtype tsRecv(tsEvent* event) {
  const ApiLock lock;
  if (!lock) return mtype::kNone;
  *event = NextEvent(Library::Get());
  return event->kind;
}

int tsDuvariv() {
  return Guarded(Mode::kLobby, [](Engine& engine) {
    // A channel whose status is no longer fine doesn't block a new connection.
    if (engine.line.channel() && engine.Status() == ts_tick::kFine) return ts_error::kFailed;
    engine.Reset();
    engine.Clear(TS_ABORT | TS_CONNECTING);
    if (!Library::Get().connect_thread.Start()) return ts_error::kFailed;
    engine.Set(TS_CONNECTING);
    return ts_error::kOk;
  });
}

int tsDisconnect() {
  Library& library = Library::Get();
  if (!library.engine.Is(TS_STARTED)) return ts_error::kFailed;
  const ApiLock lock;
  if (!lock) return ts_error::kLockFailed;
  EndConnection(library);
  return ts_error::kOk;
}

int tsAbort() {
  Library& library = Library::Get();
  if (!library.engine.Is(TS_STARTED)) return int(WAIT_FAILED);
  // The flag comes first, because it is what makes a waiting call give up the lock.
  library.engine.Set(TS_ABORT);
  const ApiLock lock;
  if (!lock) return int(WAIT_FAILED);
  // A tsDisconnect or tsDuvariv that held the lock meanwhile has cleared it.
  if (library.connect_thread.running()) library.engine.Set(TS_ABORT);
  library.connect_thread.Join();
  // Success is 1 here, not kOk. The connection isn't closed, and the next tsRecv reports the
  // abort.
  return true;
}

// Names and passwords go out in capitals: "red" is sent as "RED". The email is not sent.
int tsLogin(const PlayerRecord& player) {
  return Request(MessageKind::Ulogin, core::ToUpper(player.nickname), core::ToUpper(player.password),
                 core::ToUpper(player.parentalPassword), player.machid, player.id);
}

int tsRegister() { return ts_error::kFailed; }

std::int32_t tsGetServerTime() { return Library::Get().connect_thread.server_time(); }

}  // namespace games
