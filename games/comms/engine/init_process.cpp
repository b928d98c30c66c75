/*
 * Greets the service by waiting for Phello, answering with Chello and having a new session confirm
 * the service.
 */
#include "games/comms/engine/init_process.h"

namespace games {

bool InitProcess::Greet() {
  if (engine_.WaitFor(MessageKind::Phello, engine_.AnswerDeadline())) {
    link_.Send(EngineMessage(MessageKind::Chello, engine_.service.notice_host, engine_.service.notice_port));
    session_ = std::make_unique<SessionProcess>(engine_, notices_.id());
    if (session_->ConfirmService()) return true;
  }
  End();
  return false;
}

void InitProcess::Handle(const EngineMessage& message) {
  if (message.kind == MessageKind::Msession_end) End();
}

void InitProcess::End() {
  // The session must go before its owner reports the end: on Minit_end root destroys this object.
  session_.reset();
  notices_.SendTo(EngineMessage(MessageKind::Minit_end), root_port_);
  notices_.Close();
  link_.Close();
}

}  // namespace games
