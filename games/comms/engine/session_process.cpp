/*
 * Runs the session from the service's first state message to the end of the player. A login
 * request is sent to the service and waited for on the spot, while answers to earlier requests are
 * still passed on. Once the service accepts, a PlayerProcess is made that reports its end back to
 * this process, which then ends the session too.
 */
#include "games/comms/engine/session_process.h"

namespace games {

using enum MessageKind;

SessionProcess::SessionProcess(Engine& engine, int init_port)
    : ServiceProcess(engine, init_port, EngineMessage(Msession_end)) {
  // Leave sends these two, so a session that ends before a login must not carry those of an
  // earlier player.
  engine.player_id = 0;
  engine.player_nickname.clear();
}

bool SessionProcess::ConfirmService() {
  const std::optional<EngineMessage> state = engine_.WaitFor(Pservice, engine_.AnswerDeadline());
  // A state of 0 is flagged but still counts as an answer, so the result is true.
  if (state && state->Number(0) == 0) engine_.Set(TS_SERVICE_FAILED);
  return state.has_value();
}

void SessionProcess::OnMessage(const EngineMessage& message) {
  switch (message.kind) {
    case Ulogin:
      return Login(message);
    case Mplayer_end:
      player_.reset();
      return EndSession();
    default:
      return engine_.answers.Put(Mproto);
  }
}

// The engine stands still until the answer is there, so requests that are queued behind the login reach the player.
void SessionProcess::Login(const EngineMessage& request) {
  ServerMessage login(ServerCode::Parrive);
  login.u.player = {.id = request.Number(4),
                    .nickname = request.Text(0),
                    .password = request.Text(1),
                    .parentalPassword = request.Text(2),
                    .machid = request.Number(3)};
  if (!engine_.Send(login)) return engine_.answers.Put(Merror, ts_error::kLoginNotSent);

  // One deadline covers the whole loop, so unrelated answers don't prolong the wait.
  const LineClock::time_point deadline = engine_.AnswerDeadline();
  while (const std::optional<EngineMessage> message = engine_.WaitFor(W2A, deadline)) {
    const std::optional<ServerMessage> answer = engine_.Decode(*message);
    if (!answer) return;
    if (answer->type == ServerCode::Rarrived) return OnArrived(*answer, login.u.player.nickname);
    // A service may name the login as it likes in a refusal. That of an earlier request comes before it.
    const bool is_refused = answer->type == ServerCode::Rerror &&
                            (!engine_.unanswered || ServerCode(answer->u.error.cmd) == ServerCode::Parrive);
    // OnAnswer lowers the unanswered count, so is_refused had to be worked out before it. With one
    // earlier request open, its error brings the count to 0, and the next error is taken as the
    // login's.
    OnAnswer(*answer);
    if (is_refused) return;
  }
}

void SessionProcess::OnArrived(const ServerMessage& answer, std::string_view nickname) {
  if (answer.u.arrive.nick != nickname) return engine_.answers.Put(Mproto);
  engine_.player_id = answer.u.arrive.id;
  engine_.player_nickname = nickname;
  engine_.answers.Put(Alogin);
  link_.Send(EngineMessage(Clogin, nickname));
  player_ = std::make_unique<PlayerProcess>(engine_, notices_.id());
}

}  // namespace games
