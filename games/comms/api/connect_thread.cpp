/*
 * Makes a connection on a thread of its own. Start launches Run, which steps the engine through
 * Connect until TakeAnswers finds a final event, the status turns bad or the deadline passes.
 * Events gather in outcome_, which has no lock: the owner may touch it only while running_ is
 * false.
 */
#include "games/comms/api/connect_thread.h"

#include <system_error>

namespace games {

bool ConnectThread::Start() {
  // Assigning to a thread that is still joinable would end the program.
  Join();
  outcome_.clear();
  running_ = true;
  try {
    thread_ = std::thread(&ConnectThread::Run, this);
    return true;
  } catch (const std::system_error&) {
    running_ = false;
    return false;
  }
}

void ConnectThread::Join() {
  if (thread_.joinable()) thread_.join();
}

tsEvent ConnectThread::TakeOutcome() {
  if (running_ || outcome_.empty()) return {};
  tsEvent event = std::move(outcome_.front());
  outcome_.pop_front();
  return event;
}

void ConnectThread::Run() {
  tsEvent last = Connect();
  if (last.kind == mtype::kConnected)
    engine_.Set(TS_LOGGED_IN);
  else
    engine_.Reset();  // a telephone call must not outlast a failed connect
  outcome_.push_back(std::move(last));
  // Comes last, since from here on the other thread may read outcome_ and use the engine.
  running_ = false;
}

tsEvent ConnectThread::Connect() {
  engine_.requests.Put(EngineMessage(MessageKind::Uconnect));
  engine_.Step();
  const LineClock::time_point deadline = engine_.AnswerDeadline();
  for (;;) {
    // Answers are looked at before the status, so a refusal that came just before the line failed
    // is still reported as such.
    if (std::optional<tsEvent> last = TakeAnswers()) return *last;
    if (engine_.Status() != ts_tick::kFine) return ErrorEvent(ts_error::kIo);
    if (LineClock::now() >= deadline) return ErrorEvent(ts_error::kLinkLost);
    if (LinkChannel* link = engine_.line.channel(); link && link->Ready() == 0)
      engine_.line.head()->Wait(Engine::kAbortInterval);
    engine_.Step();
  }
}

// Returns the event that ends the connect, if it is among them.
std::optional<tsEvent> ConnectThread::TakeAnswers() {
  while (const std::optional<EngineMessage> answer = engine_.answers.Take()) {
    switch (answer->kind) {
      // A service text does not end the connect. One such text followed by Plogin_nak yields two
      // events: the text, then kConnectFailed.
      case MessageKind::Msvrerror:
        outcome_.push_back(engine_.answers.ToEvent(*answer));
        break;
      case MessageKind::Merror:
        return engine_.answers.ToEvent(*answer);
      case MessageKind::Plogin_nak:
        return ErrorEvent(ts_error::kConnectFailed);
      case MessageKind::Plogin_ack:
        server_time_ = answer->Number(1);
        return tsEvent{.kind = mtype::kConnected, .text = engine_.line_settings.connect_text};
      default:
        return ErrorEvent(ts_error::kProtocol);
    }
  }
  return std::nullopt;
}

}  // namespace games
