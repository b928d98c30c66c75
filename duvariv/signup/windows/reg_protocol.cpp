/*
 * Ties the socket, its timer and the user's dialogs to one SignUpDialogue. What the socket reports
 * goes through Handle into the dialogue, which sends its requests and asks its questions through
 * the overrides of SignUpHost. A question runs a message loop of its own, so events can arrive
 * nested within another; Handle counts them and calls Finished only after the session has closed
 * and the outermost has returned. One timer serves both sides: AwaitServer sets it for the server,
 * and UserTurn sets it for the user while a question is up.
 */
#include "duvariv/signup/windows/reg_protocol.h"

#include "duvariv/messages.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/signup/strings.h"
#include "duvariv/signup/windows/reg_dialogs.h"
#include "duvariv/signup/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr std::uint16_t kUsualPort = 7758;
// The call costs money while nobody is at the other end, or at this one. The user may have much to read.
constexpr std::uint16_t kServerTimeout = 120, kUserTimeout = 20 * 60;

}  // namespace

RegProtocol::StatusBox::StatusBox(RegProtocol& owner)
    : BusyBox(GetMainWindow(), GetMainWindow(), LoadString(text::kStatusBoxTitle), LoadString(text::kWaitingForServer),
              kCancellable, 0),
      protocol(owner) {}

RegProtocol::RegProtocol(TrialAcSetupSheet& wizard)
    : wizard_(wizard), dialogue_(*this, wizard.state().details, wizard.state().configuration.folder()) {}

// ---- The connection

void RegProtocol::Open(const std::string& server) {
  LogPrintId(text::kConnectingToServer, server);
  // The time runs from before the connection is opened, so an attempt that gets no answer ends
  // with kTimer as well.
  AwaitServer();
  OpenSession(SocketTarget::Parse(server, "olr", kUsualPort),
              {.data =
                   [this](std::string& received, std::size_t count) {
                     AwaitServer();
                     Handle([&] { dialogue_.Receive(received, count == 0); });
                   },
               .event = [this](SessionEvent event) { Handle([&] { OnSessionEvent(event); }); },
               .peer_closed = [this](int) { Handle([&] { OnSessionEvent(SessionEvent::kPeerClosing); }); },
               .closed =
                   [this] {
                     // The flag comes before Stop, because the Handle within Stop may be the
                     // outermost and then has to call Finished. That needs an outcome, which Stop
                     // gives to a connection that was lost before it had one. Nothing may follow
                     // here, as the document may be gone.
                     is_closed_ = true;
                     Stop(SignUpOutcome::kInterrupted);
                   }});
}

void RegProtocol::Stop(SignUpOutcome outcome) {
  Handle([&] { dialogue_.End(outcome); });
}

// An event may show a dialog, under which further events arrive. The document lives until the outermost has returned.
void RegProtocol::Handle(const std::function<void()>& event) {
  ++events_under_way_;
  event();
  // If the session closes under a dialog, the count is 2: the inner call brings it to 1 and leaves
  // the end to the outer one, whose stack still uses this object. After Finished no member may be
  // touched.
  if (--events_under_way_ == 0 && is_closed_) Finished();
}

void RegProtocol::OnSessionEvent(SessionEvent event) {
  // Once there is an outcome, a late timer or the server's closing must not bring another.
  if (dialogue_.outcome()) return;
  switch (event) {
    case SessionEvent::kConnected:
      session()->TakeStatusText();
      // Without these events no reply would ever be noticed, so a failure to select them is
      // treated as a failed connection.
      if (session()->SelectEvents(SocketSession::kTransferEvents)) return dialogue_.Start();
      [[fallthrough]];
    case SessionEvent::kFailed:
      LogPrintId(text::kConnectFailed, session()->TakeStatusText());
      break;
    case SessionEvent::kTimer:
      // Silence after the server has spoken is for the dialogue to judge, as a request may be
      // open. If it has never spoken, the attempt just counts as interrupted.
      if (dialogue_.has_heard_server()) return dialogue_.Fail(LoadString(text::kReplyTimedOut));
      LogPrintId(text::kConnectTimedOut);
      break;
    case SessionEvent::kPeerClosing:
      return dialogue_.Fail(LoadString(text::kServerHasClosed));
  }
  dialogue_.End(SignUpOutcome::kInterrupted);
}

void RegProtocol::Send(std::string_view bytes) {
  AwaitServer();
  session()->SendText(bytes);
}

void RegProtocol::AwaitServer() {
  // While a question is up, data that arrives or is sent must not replace the user's longer time
  // with the server's.
  if (!is_user_asked_) StartTimer(kServerTimeout);
}

// The box goes at once: going offline may show one of its own next, and each restores the main window as it found it.
void RegProtocol::OnEnded() {
  session()->Close();
  // Ending the dialog, or cancelling the wizard, lets the calls that wait for them return; until
  // then Handle's count can't fall to zero.
  if (dialog_) dialog_->EndDialog(IDCANCEL);
  if (wizard_.m_hWnd) wizard_.SendMessage(WM_COMMAND, IDCANCEL);  // which keeps what was typed
  status_box_.Finish();
}

void RegProtocol::Finished() {
  LogTimedId(text::kServerConnectionClosed);
  // What outlives the document is handed over before it is closed. The message is posted, not
  // sent, so that the main window doesn't act on it in the middle of this.
  wizard_.state().host_name = dialogue_.host_name();
  ::PostMessage(GetMainWindow(), msg::kSignUpEnded, static_cast<WPARAM>(*dialogue_.outcome()));
  OnSocketClosed();
  OnCloseDocument();
}

// ---- The user

RegProtocol::UserTurn::UserTurn(RegProtocol& protocol)
    : protocol_(protocol), was_user_asked_(std::exchange(protocol.is_user_asked_, true)) {
  protocol.StartTimer(kUserTimeout);
}

RegProtocol::UserTurn::~UserTurn() {
  // The earlier state is put back, not false, because one question may be asked on top of another.
  // Only when the outermost turn ends does AwaitServer start the server's time again.
  protocol_.is_user_asked_ = was_user_asked_;
  protocol_.AwaitServer();
}

void RegProtocol::ShowStatus(std::string_view title, std::string_view text) {
  status_box_.SetFirstLine(title);
  status_box_.SetText(text, true);
}

SignUpOutcome RegProtocol::RunDialog(CDialog& dialog) {
  const UserTurn turn(*this);
  dialog_ = &dialog;
  const std::intptr_t result = dialog.DoModal();
  dialog_ = nullptr;
  // DoModal gives 0 or -1 if the dialog couldn't be shown, which counts as a cancel.
  return result > 0 ? static_cast<SignUpOutcome>(result) : SignUpOutcome::kCancel;
}

SignUpOutcome RegProtocol::ShowMessage(const std::string& text, const MessageChoices& choices) {
  RegMessageDialog dialog(GetMainWindow(), text, choices);
  return RunDialog(dialog);
}

SignUpOutcome RegProtocol::ChooseHostname(const std::vector<HostnameEntry>& entries, std::string& chosen) {
  HostnameChoiceDialog dialog(GetMainWindow(), entries, chosen);
  return RunDialog(dialog);
}

bool RegProtocol::ShowProblems(const std::vector<SignUpProblem>& problems) {
  const UserTurn turn(*this);
  return wizard_.ShowProblems(problems);
}

bool RegProtocol::RedoHostnames() {
  const UserTurn turn(*this);
  return wizard_.RedoHostnames();
}

bool RegProtocol::ConfirmAbandon() {
  const UserTurn turn(*this);
  return duvariv::ConfirmAbandon(GetMainWindow());
}

}  // namespace duvariv
