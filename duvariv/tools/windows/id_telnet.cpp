/*
 * Ties the telnet protocol engine to a socket and a view. Bytes from the host go through
 * OnReadable() into the engine, keys come from the view through Type(), and both paths use
 * Update() to send what the engine has queued and to refresh the view and the title. The view
 * exists only after OnSessionReady(), so Update() does nothing before that. Once the session has
 * closed, has_ended_ is set and the title says so.
 */
#include "duvariv/tools/windows/id_telnet.h"

#include "duvariv/commands.h"
#include "duvariv/net/session/socket_texts.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/tools/windows/strings.h"
#include "duvariv/tools/windows/telnet_dialogs.h"
#include "duvariv/tools/windows/telnet_view.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

IdTelnet::IdTelnet() : protocol_(TelnetOptions::Read(GetConfiguration().settings()), lines()) {}

// Closing the window ends the session too.
IdTelnet::~IdTelnet() {
  // view_ shows that the start was logged, has_ended_ that the end was. Together they keep the end
  // from being logged twice or without a start.
  if (view_ && !has_ended_) LogTimedId(text::kTelnetEnds, host_);
}

const MessageMap& IdTelnet::Messages() {
  static const MessageMap map{ToolDoc::Messages(),
                              {
                                  OnCommandRange(command::kAreYouThere, command::kEraseLine, &IdTelnet::OnSend),
                                  OnUpdateRange(command::kAreYouThere, command::kEraseLine, &IdTelnet::OnUpdateSend),
                                  OnCommandRange(command::kViewScreen, command::kViewHistory, &IdTelnet::OnReview),
                                  OnUpdateRange(command::kViewScreen, command::kViewHistory, &IdTelnet::OnUpdateReview),
                                  OnCommand(command::kTelnetOptions, &IdTelnet::OnOptions),
                                  OnCommand(command::kTelnetDefaults, &IdTelnet::OnDefaults),
                                  OnCommand(command::kTelnetKeyboard, &IdTelnet::OnKeyboard),
                              }};
  return map;
}

// ---- The session

void IdTelnet::StartWithHost(const std::string& host) {
  host_ = host;
  Connect(host, {host, form()->port()}, {.readable = [this] { OnReadable(); }});
  SetTitle(FormatRes(text::kTelnetConnecting, host));
}

void IdTelnet::OnSessionFailed() { SetTitle(LoadString(text::kTelnetNotConnected)); }

void IdTelnet::OnSessionReady() {
  LogTimedId(text::kTelnetStarts, host_);
  auto* view = new TelnetView;
  ShowView(view, "");
  view_ = view;
  // Urgent data stays in the normal stream, so the engine meets the data mark in its place among
  // the other bytes. A failure is only logged, and the session goes on.
  if (setsockopt(session()->socket(), SOL_SOCKET, SO_OOBINLINE, 1) != 0)
    LogTimed(SocketErrorText(text::kSetsockoptFailure, WSAGetLastError()));
  if (!session()->SelectEvents(SocketSession::kTransferEvents)) return session()->Close();
  protocol_.Start();
  Update();
}

void IdTelnet::OnSessionClosed() {
  has_ended_ = true;
  protocol_.End();
  LogTimedId(text::kTelnetEnds, host_);
  Update();
}

// The host wants all that comes before an urgent byte to be skipped. A read ends in front of that byte.
void IdTelnet::OnReadable() {
  constexpr std::size_t kReadSize = 4096, kMostUnread = 1 << 20;
  char buffer[kReadSize];
  std::string_view bytes(buffer, session()->Receive(buffer, sizeof buffer));
  if (bytes.empty()) return;
  if (HasUrgentData(session()->socket())) protocol_.DiscardUntilDataMark();

  // Ask() may open a dialog, and while that runs the window can be closed and this object
  // destroyed. The check after it must therefore test self before any member.
  const Lifetime::Poster self = lifetime_.poster();
  while (!bytes.empty()) {
    // Receive() uses up bytes and may return early with a question; the rest is handled in the
    // next round, under the emulation chosen. Output taken here while more than 1,048,576 is
    // pending is thrown away.
    const TelnetProtocol::Question question = protocol_.Receive(bytes);
    // A host that asks on without reading would fill the memory with answers.
    if (session() && session()->pending_output() > kMostUnread) protocol_.TakeOutput();
    Update();
    const std::optional<EmulationSetting> chosen = Ask(question);
    if (!self.IsAlive() || has_ended_) return;
    if (!chosen) continue;
    TelnetOptions options = protocol_.options();
    options.emulation = *chosen;
    protocol_.SetOptions(options);
  }
  Flash();
}

std::optional<EmulationSetting> IdTelnet::Ask(TelnetProtocol::Question question) {
  if (question == TelnetProtocol::Question::kUnexpectedCommand) {
    if (AlertAskId(*frame(), text::kUnexpectedCommand, AlertRequest(text::kCommandQuestion)) == IDYES)
      return EmulationSetting::kNvt;
  } else if (question == TelnetProtocol::Question::kUnexpectedEscape) {
    const int answer =
        AlertChoiceId(*frame(), MB_ICONQUESTION, false, text::kUnexpectedEscape, AlertRequest(text::kEscapeQuestion),
                      text::kVt100Button, text::kVt52Button, text::kContinueButton);
    if (answer == kAlertFirst) return EmulationSetting::kVt100;
    if (answer == kAlertSecond) return EmulationSetting::kVt52;
  }
  return std::nullopt;
}

void IdTelnet::Type(std::string_view keys) {
  for (const char key : keys)
    if (!protocol_.SendKey(key)) return MessageBeep();
  Update();
}

void IdTelnet::Update() {
  if (!view_) return;
  view_->OnSessionChanged();
  // The output is taken even without a session, so that it cannot pile up in the engine; it is
  // then dropped.
  if (const std::string output = protocol_.TakeOutput(); session()) session()->SendText(output);
  if (protocol_.TakeBell()) MessageBeep();
  if (const std::string title = host_ + TitleSuffix(); title != GetTitle()) {
    SetTitle(title);
    view_->SetTitle(LoadString(text::kTelnetTitle) + title);
  }
}

std::string IdTelnet::TitleSuffix() const {
  constexpr const char* kNames[] = {"", " (ANSI)", " (VT52)", " (VT100)"};
  const bool is_ascii = protocol_.options().emulation == EmulationSetting::kAscii;
  // The ASCII setting wins over the engine's current emulation. At index 3 an ended session is
  // titled with the host, " (VT100)" and the closed suffix, which also takes the place of the
  // review suffix.
  const std::string name = is_ascii ? " (ASCII)" : kNames[static_cast<int>(protocol_.emulation())];
  if (has_ended_) return name + LoadString(text::kClosedSuffix);
  return protocol_.IsReviewing() ? name + LoadString(text::kReviewSuffix) : name;
}

// ---- Commands

void IdTelnet::OnSend(UINT command) {
  // Indexed by the distance from kAreYouThere, so the four command ids must be consecutive and in
  // this order.
  constexpr telnet::Command kCommands[] = {telnet::kAreYouThere, telnet::kInterruptProcess, telnet::kAbortOutput,
                                           telnet::kEraseLine};
  protocol_.SendCommand(kCommands[command - command::kAreYouThere]);
  Update();
}

void IdTelnet::OnReview(UINT command) {
  protocol_.SetReview(command == command::kViewHistory);
  Update();
}

void IdTelnet::OnUpdateReview(CCmdUI& ui) {
  // An item is disabled while its own view is shown. During a review IsReviewing() is true, which
  // equals the test for kViewHistory, so that item is off and kViewScreen is on.
  const bool is_shown = protocol_.IsReviewing() == (ui.m_nID == command::kViewHistory);
  ui.Enable(protocol_.screen() && !has_ended_ && !is_shown);
}

void IdTelnet::OnOptions() {
  const Lifetime::Poster self = lifetime_.poster();
  TelnetOptions options = protocol_.options();
  // The dialog edits a copy, so Cancel changes nothing. This object may be gone when it returns,
  // hence self is tested before has_ended_.
  if (!RunTelnetOptions(*frame(), text::kSessionOptions, options) || !self.IsAlive() || has_ended_) return;
  protocol_.SetOptions(options);
  Update();
}

void IdTelnet::OnDefaults() {
  ProfileFile& settings = GetConfiguration().settings();
  TelnetOptions options = TelnetOptions::Read(settings);
  // Only the stored settings change; the running session keeps the options it has.
  if (!RunTelnetOptions(*frame(), text::kSessionDefaults, options)) return;
  options.Write(settings);
  settings.Save();
}

void IdTelnet::OnKeyboard() {
  ProfileFile& settings = GetConfiguration().settings();
  TelnetKeyboard keyboard = TelnetKeyboard::Read(settings);
  // The view reads the keyboard settings at each key press, so a change counts from the next key.
  if (!RunTelnetKeyboard(*frame(), keyboard)) return;
  keyboard.Write(settings);
  settings.Save();
}

}  // namespace duvariv
