/*
 * Runs one time check at a time, which lasts as long as session_ exists. StartTimeCheck opens the
 * socket, the connected event starts the timer, and the ticks send requests until a reply brings a
 * final verdict or the requests run out. Replies, ticks and socket events arrive as callbacks, and
 * whichever of them ends the check does so through StopTimeChecks.
 */
#include "duvariv/net/time/time_client.h"

#include "duvariv/net/session/socket_texts.h"
#include "duvariv/net/time/strings.h"
#include "duvariv/net/time/time_answer.h"
#include "platform/base/resources.h"

namespace duvariv {

using namespace core;

namespace {

constexpr std::uint16_t kTimePort = 37, kRetrySeconds = 15;
constexpr int kRequests = 12;

}  // namespace

// Without a server this returns early, and a check under way goes on. One wanted at once replaces
// the running check and gets all its requests anew.
void TimeClient::StartTimeCheck(Options options) {
  if (options.server.empty()) return reporter_.LogText(LoadString(text::kNoTimeServer), NetHost::Stamp::kNone);
  if (IsBusy() && !options.at_once) return;
  StopTimeChecks();
  options_ = std::move(options);
  awaits_reply_ = false;
  requests_left_ = kRequests;
  session_ =
      std::make_unique<SocketSession>(SocketTarget::Parse(options_.server, "time", kTimePort, SocketTarget::Kind::kUdp),
                                      SocketHandlers{.readable = [this] { OnTimeReply(); },
                                                     .event = [this](SessionEvent event) { OnTimeEvent(event); }});
  session_->Open();
}

// The handlers call this from within the session's own callbacks, so they must not touch session_
// afterwards.
void TimeClient::StopTimeChecks() {
  timer_.Stop();
  session_.reset();
}

void TimeClient::OnTimeEvent(SessionEvent event) {
  if (event != SessionEvent::kConnected || !session_->SelectEvents(FD_READ)) {
    reporter_.LogText(session_->TakeStatusText());
    return StopTimeChecks();
  }
  // Takes the text and drops it, so a successful start leaves nothing in the log.
  session_->TakeStatusText();
  // With at_once, requests go out at 0, 15 and so on to 165 seconds, and the tick at 180 gives up.
  // Without it, all is 15 seconds later.
  timer_.Start(kRetrySeconds, [this] { OnTimeTick(); });
  if (options_.at_once) SendRequest();
}

void TimeClient::SendRequest() {
  --requests_left_;
  awaits_reply_ = true;
  request_tick_ = GetTickCount();
  const char request = 0;
  // A failed send is only logged, as the next tick tries again.
  if (send(session_->socket(), &request, sizeof request) < 0 && WSAGetLastError() != WSAEWOULDBLOCK)
    reporter_.LogText(SocketErrorText(text::kTimeWriteError, WSAGetLastError()), NetHost::Stamp::kNone);
}

void TimeClient::OnTimeTick() {
  // Silent on the first tick of a check that didn't start at once, and after a reply that came too
  // slowly to count.
  if (awaits_reply_) reporter_.LogText(LoadString(text::kTimeRetrying), NetHost::Stamp::kNone);
  if (requests_left_ > 0) return SendRequest();
  reporter_.Log(text::kTimeNotSynchronized);
  // The check ends before the warning, so IsBusy is already false when the host gets it.
  StopTimeChecks();
  reporter_.host().Warn({.title = LoadString(text::kTimeNotSet), .lines = {LoadString(text::kTimeServerSilent)}});
}

void TimeClient::OnTimeReply() {
  // Larger than the four bytes expected, so that a longer datagram shows up as such and isn't cut
  // to a valid length.
  char answer[16];
  const int count = recv(session_->socket(), answer, sizeof answer);
  const int error = count < 0 ? WSAGetLastError() : 0;
  // Without data the flag stays set. A second answer to the same request finds it cleared and is
  // dropped.
  if (error == WSAEWOULDBLOCK || !std::exchange(awaits_reply_, false)) return;
  // An error is passed on as an empty datagram, so it takes the same branch as a wrong length.
  const std::optional<TimeValue> time = DecodeTimeAnswer({answer, error ? 0 : static_cast<std::size_t>(count)});
  if (!time) {
    const bool is_unreachable = error != 0 && error != WSAEMSGSIZE;
    reporter_.LogText(is_unreachable ? SocketErrorText(text::kTimeServerSilent, error)
                                     : LoadString(text::kTimeLengthError));
    return StopTimeChecks();
  }
  // The ticks are unsigned, so the difference holds when the counter wraps.
  const TimeVerdict verdict = CheckClock(GetClock(), *time, GetTickCount() - request_tick_, options_.set_clock);
  for (const std::string& line : verdict.log) reporter_.LogText(line);
  if (verdict.alert != 0)
    reporter_.host().Warn({.title = LoadString(text::kCheckClock), .lines = {LoadString(verdict.alert)}});
  if (verdict.is_final) StopTimeChecks();
}

}  // namespace duvariv
