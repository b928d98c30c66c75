/*
 * Drives the connection: Step hands waiting messages to the processes, while the blocking waits
 * let a process read the service's next message directly. Both ask Status, which gathers the signs
 * of a lost link in TS_LINK_LOST. Reset clears that flag together with the processes, the line,
 * the queues and the readers, so that the engine can connect again.
 */
#include "games/comms/engine/engine.h"

#include "games/comms/engine/root_process.h"

namespace games {

Engine::Engine() : root_(std::make_unique<RootProcess>(*this)) {
  line_settings.aborted = [this] { return Is(TS_ABORT); };
}

// Defined here because the header knows RootProcess by name alone, and unique_ptr needs the whole
// type to delete it.
Engine::~Engine() = default;

int Engine::Status() {
  // In play mode the line's bytes are not the channel's, so it must not look at them.
  if (LinkChannel* link = line.channel(); errors.HasError() || (link && !play_mode && link->LineFailed()))
    Set(TS_LINK_LOST);
  if (Is(TS_LINK_LOST)) return ts_tick::kLinkLost;
  if (Is(TS_SERVICE_FAILED)) return ts_tick::kServiceFailed;
  return Is(TS_ABORT) ? ts_tick::kAborted : ts_tick::kFine;
}

int Engine::Step() {
  const int status = Status();
  if (Is(TS_ABORT | TS_LINK_LOST) || play_mode) return status;
  browse_table.Deliver();
  DispatchNotices();
  if (!errors.HasError()) DispatchOne(line.channel());
  // A handler may have reported a fault, so the errors are looked at again before each source.
  if (!errors.HasError()) DispatchOne(&timer);
  if (!errors.HasError()) DispatchOne(&requests);
  DispatchNotices();
  return status;
}

void Engine::DispatchNotices() {
  while (!errors.HasError() && DispatchOne(&notices)) {
  }
}

void Engine::Disconnect() {
  // No answer of the service is needed: the processes end within the step that hands them the request.
  requests.Put(EngineMessage(MessageKind::Udisconnect));
  while (requests.Ready() && !play_mode && !Is(TS_ABORT | TS_LINK_LOST)) Step();
  Reset();
}

void Engine::Reset() {
  // The processes hold ports on the line's channel, so they go before the line is released.
  root_ = std::make_unique<RootProcess>(*this);
  line.Release(CLine::Ending::kAtOnce);
  notices.Clear();
  answers.Clear();
  requests.Clear();
  browse_table.Clear();
  errors.Clear();
  play_mode = carries_game_data = false;
  unanswered = 0;
  Clear(TS_LOGGED_IN | TS_LINK_LOST | TS_SERVICE_FAILED);
}

bool Engine::Send(const ServerMessage& message) {
  const std::optional<EngineMessage> packed = PackRecord(MessageKind::A2W, message);
  if (!packed) answers.Put(MessageKind::Mproto);
  if (!packed || !line.channel()) return false;
  line.channel()->Put(*packed);
  // Adds 1 for the codes from Pcreate to Pclose and 0 for others, so the order of ServerCode
  // matters here.
  unanswered += message.type >= ServerCode::Pcreate && message.type <= ServerCode::Pclose;
  return true;
}

std::optional<ServerMessage> Engine::Decode(const EngineMessage& message) {
  std::optional<ServerMessage> decoded = UnpackRecord(message);
  if (!decoded) answers.Put(MessageKind::Mproto);
  return decoded;
}

std::optional<EngineMessage> Engine::NextFromService(LineClock::time_point deadline) {
  LinkChannel* link = line.channel();
  while (link && !Is(TS_ABORT) && Status() != ts_tick::kLinkLost) {
    if (LineClock::now() >= deadline)
      Set(TS_LINK_LOST);
    else if (std::optional<EngineMessage> message = link->Wait(kAbortInterval); message && !errors.HasError())
      return message;
  }
  return std::nullopt;
}

std::optional<EngineMessage> Engine::WaitFor(MessageKind kind, LineClock::time_point deadline) {
  while (std::optional<EngineMessage> message = NextFromService(deadline)) {
    if (message->kind == kind) return message;
    if (message->kind == MessageKind::Pdisconnect) {
      ReportDisconnect(*message);
      break;
    }
    answers.Put(MessageKind::Mproto);
  }
  return std::nullopt;
}

void Engine::ReportDisconnect(const EngineMessage& message) {
  answers.Put(MessageKind::Msvrerror, message.Text(0));
  answers.Put(MessageKind::Merror, ts_error::kLinkLost);
}

}  // namespace games
