/*
 * Carries one connection from its start to its hang-up, as a state machine. Connect() settles the
 * provider, then either takes a direct connection as up at once, or compiles the script, makes the
 * controller and starts to dial. From there Tick() drives the call: a step of the script while
 * dialling, otherwise a poll of the hang-up. The running script reports back through the private
 * listener methods, which keep the call log and the attempt count in step with it. A direct
 * connection has a request but neither controller nor script, so both pointers are tested where
 * such a session can arrive.
 */
#include "duvariv/dial/connections/dial_session.h"

#include <utility>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/connections/strings.h"
#include "duvariv/script/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

void Warn(const std::string& message) {
  GetPrompts().Show({.title = LoadString(text::kFailedToConnect), .lines = {message}});
}

}  // namespace

DialSession::DialSession(Configuration& configuration, CallLog& calls, std::function<void(std::string_view)> show,
                         std::function<DWORD()> ticks)
    : configuration_(configuration), calls_(calls), show_(std::move(show)), ticks_(std::move(ticks)) {}

DialSession::~DialSession() { End(); }

void DialSession::Show(unsigned text) { ShowLine(LoadString(text) + "\n"); }

void DialSession::ShowLine(std::string_view text) {
  // An echo may have stopped in the middle of a line. After the echo "CONN", a message is preceded
  // by "\n", so that it starts a line of its own.
  if (std::exchange(is_mid_line_, false)) show_("\n");
  show_(text);
}

void DialSession::ShowEcho(std::string_view text) {
  show_(text);
  is_mid_line_ = !text.ends_with('\n');
}

// ---- Beginning

void DialSession::Connect(Request request, ScriptUser& user) {
  End();
  request_ = std::move(request);
  if (!TakeProvider(user)) return Forget();
  if (request_->connection.is_direct) return ConnectDirectly();
  if (!PrepareDialling(user)) return Forget();
  Redial();
}

// The connection may belong to another provider than the last one.
bool DialSession::TakeProvider(ScriptUser& user) {
  const std::string& name = request_->connection.access_script;
  if (!ReadScriptText(configuration_, name)) {
    Warn(FormatRes(text::kScriptNotReadable, name));
    return false;
  }
  return UseProviderOf(configuration_, user, name);
}

// Without a controller and a script, CanRedial() stays false and StartHangUp() goes straight to
// End().
void DialSession::ConnectDirectly() {
  calls_.PrepareCall(request_->connection.tariff);
  calls_.BeginCall(request_->connection.name, "", CallLog::Dialler::kOther);
  calls_.CallConnected();
  state_ = State::kConnected;
  Show(text::kUsingExistingConnection);
}

bool DialSession::PrepareDialling(ScriptUser& user) {
  ConnectionEntry& connection = request_->connection;
  ScriptFile::Call call{connection.name, connection.is_isdn, request_->settings.retries,
                        request_->settings.ProviderTimeout()};
  // This comes before the compilation because it also puts the text of the modem file into the
  // call, which both runs of Compile() receive.
  const std::optional<unsigned> port = FindUniversalModem(call);
  if (!port) return false;
  const ScriptFile file(configuration_, connection.access_script, user);
  std::optional<CompiledScript> script = file.Compile(RunMode::kDial, call);
  // The second result is thrown away. It is compiled just to refuse a script that has errors in
  // that mode before a call is made.
  if (!script || !file.Compile(RunMode::kAbandon, call)) return false;

  // Written into the request's own entry, to which the controller is given a reference. The entry
  // must therefore be complete before MakeController() and outlive the controller.
  connection.link = script->link;
  const bool names_login = connection.link.authentication != LinkOptions::Authentication::kNone;
  controller_ = configuration_.dialler->MakeController(
      {.owner = request_->owner,
       .connection = connection,
       .listener = *this,
       .login = names_login ? connection.link.user : script->variables.ValueOf("LOGIN"),
       .password = names_login ? connection.link.password : script->variables.ValueOf("PASSWORD"),
       .universal_modem = *port});
  if (!controller_) return false;
  script_ =
      std::make_unique<ScriptRuntime>(std::move(script->statements), script->variables.secrets(),
                                      ScriptRuntime::Surroundings{*controller_, *this, configuration_.tcp_ip, ticks_});
  return true;
}

// The number of its port; 0 for any other modem, and none when the call can't be made.
std::optional<unsigned> DialSession::FindUniversalModem(ScriptFile::Call& call) {
  const std::optional<ModemDevice> device = configuration_.dialler->EntryDevice(request_->owner, request_->connection);
  if (!device) return std::nullopt;
  if (!device->name.starts_with("Larkmoor ")) return 0;
  const std::string& port = device->port;
  call.modem_file = ReadScriptText(configuration_, kModemFileName);
  // One digit from 1 to 9 is accepted: "com3" gives 3, while "COM0" and "COM10" end in the message
  // about a bad port.
  const bool is_port = port.size() == 4 && StartsWithNoCase(port, "COM") && IsDigit(port[3]) && port[3] != '0';
  if (is_port && call.modem_file) return static_cast<unsigned>(port[3] - '0');
  Warn(FormatRes(text::kUniversalModemFailed,
                 is_port ? FormatRes(text::kModemFileNotFound, kModemFileName) : FormatRes(text::kBadModemPort, port)));
  return std::nullopt;
}

void DialSession::Redial() {
  controller_->Reset();
  StartScript(text::kStartingToDial);
}

void DialSession::StartScript(unsigned message) {
  state_ = State::kDialling;
  attempt_ = 1;
  failure_ = 0;
  has_shown_failure_ = false;
  calls_.PrepareCall(request_->connection.tariff);
  if (script_->IsEmpty())
    calls_.BeginCall(request_->connection.name, "-", CallLog::Dialler::kOwn);
  else
    Show(message);
  // The dialler may show an alert, under which the timer goes on.
  const bool was_ticking = std::exchange(is_ticking_, true);
  script_->StartScript(request_->traces);
  // Puts back the former value instead of false: when Tick() starts the redial, the flag is
  // already set and must stay so until that Tick() ends.
  is_ticking_ = was_ticking;
}

// ---- Under way

void DialSession::Tick() {
  // The flag keeps a timer message that arrives under an alert from entering the script a second
  // time. Such a call returns without clearing the flag, which belongs to the outer one.
  if (!IsBusy() || std::exchange(is_ticking_, true)) return;
  ScriptFlags ignored;
  if (state_ == State::kDialling) {
    StepScript();
  } else if (controller_->PollHangUp(ignored)) {
    calls_.EndCall();
    if (state_ == State::kRedialling) {
      controller_->EnterCallPhase();
      StartScript(text::kRediallingNow);
    } else {
      Show(text::kHangUpCompleted);
      Forget();
    }
  }
  is_ticking_ = false;
}

void DialSession::StepScript() {
  if (script_->IsRunning()) {
    script_->ReadLine();
    if (!script_->Step()) return;
    if (script_->flags.failed) {
      // The hang-up may take several ticks, each of which can come through here again, so the
      // message is shown once per attempt. The script goes on only when the call is gone.
      if (!std::exchange(has_shown_failure_, true)) Show(text::kFailedToConnect);
      script_->ClosePort();
      if (ScriptFlags ignored; !controller_->PollHangUp(ignored)) return;
    }
    script_->NextStatement(text::kFailedToConnect);
  }
  // The state is tested first, since RedialNow() also stops the script, and that must not be taken
  // for its end.
  if (state_ == State::kDialling && !script_->IsRunning()) OnScriptEnded();
}

void DialSession::OnNewAttempt() {
  calls_.EndCall();
  calls_.PrepareCall(request_->connection.tariff);
  ++attempt_;
  has_shown_failure_ = false;
}

void DialSession::OnTooManyRetries() { failure_ = text::kTooManyRetries; }

void DialSession::OnScriptEnded() {
  if (!script_->flags.failed) {
    Show(text::kConnectedNow);
    if (controller_->OnConnected()) {
      state_ = State::kConnected;
      return;
    }
  }
  // A reason noted by OnTooManyRetries() is more exact and stays. The general one also covers a
  // script that ended well but whose link OnConnected() has rejected.
  if (!failure_) failure_ = text::kFailedToConnect;
  StartHangUp();
}

// ---- Ending

void DialSession::RedialNow() {
  // Only marks the session: the following ticks poll the hang-up and start the script anew once
  // the line is free.
  if (state_ != State::kDialling) return;
  script_->Stop();
  state_ = State::kRedialling;
}

void DialSession::StartHangUp() {
  if (!controller_) return End();
  if (std::exchange(state_, State::kHangingUp) == State::kHangingUp) return;
  script_->Stop();
  controller_->EnterCallPhase();
  Show(text::kStartToHangUp);
  ScriptFlags ignored;
  controller_->PollHangUp(ignored);  // before anything that may take its time, since the call costs money
  calls_.EndCall();
}

void DialSession::End() {
  if (script_) script_->Stop();
  if (controller_) controller_->HangUp();
  if (request_) calls_.EndCall();
  failure_ = 0;
  Forget();
}

// The script refers to the controller, and the controller to the request's connection, so they go
// in this order. failure_ stays, to be read once the session is idle; End() clears it.
void DialSession::Forget() {
  state_ = State::kIdle;
  script_.reset();
  controller_.reset();
  request_.reset();
}

}  // namespace duvariv
