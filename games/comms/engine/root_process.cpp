#include "games/comms/engine/root_process.h"

#include "games/comms/engine/chap.h"

namespace games {

using enum MessageKind;

void RootProcess::Handle(const EngineMessage& message) {
  switch (message.kind) {
    case Uconnect:
      if (const int error = Connect(); error != ts_error::kOk) engine_.answers.Put(Merror, error);
      return;
    case Plogin_ack:
      return OnLoginAck(message);
    case Plogin_nak:
      return engine_.answers.Put(message);
    case Pdisconnect:
      return engine_.ReportDisconnect(message);
    case Minit_end:
    case Udisconnect:
      return Disconnect();
    default:
      return engine_.answers.Put(Mproto);
  }
}

int RootProcess::Connect() {
  const LineSettings& settings = engine_.line_settings;
  if (const int error = engine_.line.Connect(engine_.line_settings, engine_.errors); error != ts_error::kOk)
    return engine_.Is(TS_ABORT) ? ts_error::kAborted : error;
  LinkChannel& link = *engine_.line.channel();
  link.SetDefaultReceiver(this);
  if (!settings.chap_name.empty() && !settings.chap_secret.empty()) {
    if (const int error = RunChapExchange(engine_, settings.chap_name, settings.chap_secret); error != ts_error::kOk)
      return error;
  }
  link.Put(EngineMessage(Clogin_begin, "", "", engine_.service.service, ""));
  return ts_error::kOk;
}

// The acknowledgement is passed on only after the greeting, so that a service that falls silent or hangs up before then
// gives the caller a failed connect.
void RootProcess::OnLoginAck(const EngineMessage& message) {
  engine_.line.head()->Ioctl(IoctlCode::kLoggedIn);
  init_ = std::make_unique<InitProcess>(engine_, notices_.id());
  if (init_->Greet())
    engine_.answers.Put(message);
  else
    engine_.answers.Put(Merror, engine_.WaitError());
}

void RootProcess::Disconnect() {
  init_.reset();
  const bool in_order = engine_.line.channel() && !engine_.Is(TS_LINK_LOST);
  if (in_order) engine_.line.channel()->Put(EngineMessage(Cdisconnect));
  engine_.answers.Put(Adisconnect);
  // This comes last: a dialler may show a message box, during which the caller can do anything.
  engine_.line.Release(in_order ? CLine::Ending::kWhenAllIsSent : CLine::Ending::kAtOnce);
}

}  // namespace games
