/*
 * Turns the bytes of one line into messages and game frames for the listener, and what is to be
 * sent into bytes of the output. Receive takes handshakes out first, in any stage; the stage then
 * decides whether a packet belongs to the multiplexer or to play. Send only queues, so the owner
 * has to call Work, which moves the stage on by time and feeds the multiplexer as its credit
 * allows. Messages sent during play collect in held_ and become waiting_ when the multiplexer
 * restarts.
 */
#include "games/service/client_link.h"

#include <utility>

namespace games::service {
namespace {

using namespace std::chrono_literals;
using outside::GameFrame;

// A probe and its answer have four bytes: 2, one of these, and a 16-bit value.
constexpr char kProbeMark = 2;
enum Probe : char { kEndProbe = 1, kEndAnswer = 2, kStartProbe = 3, kStartAnswer = 4 };
constexpr std::size_t kProbeSize = 4;

// The client needs 3 s to settle after the end answer, and then drops packets for 2 s after the last handshake.
constexpr auto kClientSettles = 3s, kRepetition = 1s;
// Half a second more than the client's 2 s, so that the first packets after the restart aren't
// dropped.
constexpr auto kClientIsDeaf = 2500ms;
constexpr auto kEndPatience = 30s;

// A client that leaves this much unread is given up.
constexpr std::size_t kMostUnread = 4 << 20;

}  // namespace

void ClientLink::Receive(std::string_view bytes, Time now) {
  std::deque<std::string> packets;
  deframer_.Feed(bytes, packets);
  for (const std::string& packet : packets) {
    if (const std::optional<Handshake> handshake = HandshakeOf(packet)) {
      OnHandshake(*handshake, now);
    } else if (RunsMultiplexer()) {
      mux_.Receive(packet);
      ReadRecords();
    } else {
      OnPlayPacket(packet, now);
    }
  }
}

void ClientLink::ReadRecords() {
  while (mux_.HasRecord()) {
    const std::string record = mux_.TakeRecord();
    if (stage_ == Stage::kAnnounced) {
      // A link frame can't be taken for one, since its first two bytes would be too great a length.
      if (std::optional<GameFrame> frame = GameFrame::Decode(record)) {
        // Frames for the service itself are swallowed, as the listener is promised that it never
        // gets a probe.
        if (frame->destination != GameFrame::kService) listener_.OnGameFrame(std::move(*frame));
        continue;
      }
    }
    // The framer gets just as much as it needs next, so one record can yield several messages and
    // a message can span records. The flag is read again for each piece, because the listener may
    // hang up while it handles a message.
    for (std::string_view rest = record; !rest.empty() && !framer_.damaged() && !hanging_up_;) {
      const std::string_view piece = rest.substr(0, framer_.needed());
      rest.remove_prefix(piece.size());
      framer_.Feed(piece);
      if (const std::optional<EngineMessage> message = framer_.Take()) listener_.OnMessage(*message);
    }
  }
}

void ClientLink::OnHandshake(Handshake handshake, Time now) {
  if (handshake == Handshake::kStartPlay && (stage_ == Stage::kAnnounced || stage_ == Stage::kPlaying)) {
    stage_ = Stage::kPlaying;
    Write(HandshakePacket(Handshake::kStartAgreed));
  } else if (handshake == Handshake::kEndPlay && IsInPlay()) {
    Write(HandshakePacket(Handshake::kEndAgreed));
    LeaveGame(Stage::kQuiet, now + Pause(kClientIsDeaf));
  } else if (handshake == Handshake::kEndPlay) {
    Write(HandshakePacket(Handshake::kEndAgreed));  // the first answer was lost
  } else if (handshake == Handshake::kEndAgreed && (stage_ == Stage::kEnding || stage_ == Stage::kQuiet)) {
    // A repeated answer in kQuiet counts too: the client is deaf from its last handshake on, so
    // the wait starts anew.
    LeaveGame(Stage::kQuiet, now + Pause(kClientIsDeaf));
  }
}

void ClientLink::OnPlayPacket(std::string_view packet, Time now) {
  std::optional<GameFrame> frame = GameFrame::Decode(packet);
  if (!frame || stage_ == Stage::kQuiet) return;
  const std::string& payload = frame->payload;
  if (frame->destination != GameFrame::kService) {
    if (stage_ == Stage::kPlaying) listener_.OnGameFrame(std::move(*frame));
  } else if (payload.size() == kProbeSize && payload[0] == kProbeMark && payload[1] == kStartProbe) {
    AnswerProbe(kStartAnswer, seat_);
  } else if (payload.size() == kProbeSize && payload[0] == kProbeMark && payload[1] == kEndProbe) {
    AnswerProbe(kEndAnswer, 0);
    give_up_ = now + kEndPatience;
    LeaveGame(Stage::kEnding, now + Pause(kClientSettles));
  }
}

void ClientLink::AnswerProbe(char answer, int value) {
  // The value goes low byte first: the start answer for seat 1 is 2, 4, 1, 0.
  Write(GameFrame{GameFrame::kService, GameFrame::kService, {kProbeMark, answer, char(value), char(value >> 8)}}
            .Encode());
}

void ClientLink::LeaveGame(Stage next, Time due) {
  const bool was_in_game = stage_ == Stage::kAnnounced || stage_ == Stage::kPlaying;
  stage_ = next;
  due_ = due;
  // The listener is called last, when the new stage and time are already set. Going on from
  // kEnding to kQuiet doesn't report the same game again.
  if (was_in_game) listener_.OnGameLeft();
}

void ClientLink::WorkEndOfPlay(Time now) {
  if (stage_ == Stage::kEnding && now >= due_) {
    Write(HandshakePacket(Handshake::kEndPlay));
    due_ = now + Pause(kRepetition);
    // The request is repeated until the client agrees. The link fails once 30 s have passed since
    // the latest end probe.
    failed_ |= now > give_up_;
  } else if (stage_ == Stage::kQuiet && now >= due_) {
    stage_ = Stage::kMessages;
    mux_.Restart();
    waiting_ = std::exchange(held_, {});
  }
}

void ClientLink::Work(Time now) {
  WorkEndOfPlay(now);
  if (!RunsMultiplexer()) return;
  failed_ |= !mux_.CheckTimeOuts(now);
  while (!waiting_.empty() && mux_.HasCredit()) mux_.Send(waiting_.Pop());
  mux_.Transmit(now, [this](std::string_view packet) {
    Write(packet);
    return true;
  });
}

std::optional<ClientLink::Time> ClientLink::NextDue() const {
  if (RunsMultiplexer()) return mux_.NextTimeOut();
  // While playing, nothing is timed. In kEnding and kQuiet, due_ is the next moment at which
  // WorkEndOfPlay has something to do.
  return stage_ == Stage::kPlaying ? std::nullopt : std::optional(due_);
}

void ClientLink::Send(const EngineMessage& message) {
  if (!hanging_up_) (IsInPlay() ? held_ : waiting_).Push(framer_.Frame(message));
}

void ClientLink::BeginPlay(int seat) {
  // This has to come before the change of stage. Afterwards Send would put Pnowplay into held_,
  // where it would wait for the end of the very play it announces.
  Send(EngineMessage(MessageKind::Pnowplay));
  stage_ = Stage::kAnnounced;
  seat_ = seat;
}

void ClientLink::SendGameFrame(const GameFrame& frame) {
  const std::string bytes = frame.Encode();
  if (stage_ == Stage::kPlaying)
    Write(bytes);
  else if (stage_ == Stage::kAnnounced && bytes.size() <= Multiplexer::kMostPayload)
    waiting_.Push(bytes);
}

bool ClientLink::IsOver() const {
  // The limit covers both queues and the output together. A link that hangs up in play is over at
  // once; otherwise it first has to deliver what is waiting and see it acknowledged.
  return failed_ || framer_.damaged() || waiting_.bytes() + held_.bytes() + output_.size() > kMostUnread ||
         (hanging_up_ && (IsInPlay() || (waiting_.empty() && mux_.IsDrained())));
}

}  // namespace games::service
