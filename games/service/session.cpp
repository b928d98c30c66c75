#include "games/service/session.h"

#include "core/base/md5.h"
#include "core/kit/randomness.h"
#include "games/service/object_requests.h"
#include "games/service/pager.h"
#include "games/service/refusal.h"
#include "platform/base/clock.h"

namespace games::service {
namespace {

constexpr std::string_view kChapAccepted = "HELLO", kChapRefused = "REFUSED";
constexpr std::string_view kGreeting = "Welcome to Tessaril";
constexpr int kServiceAvailable = 1;
constexpr std::size_t kChallengeSize = 16;
constexpr std::size_t kMostHeld = 1000;

template <class Bytes>
std::string_view AsText(const Bytes& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

void Session::TakeTurn() {
  has_turn_ = true;
  std::deque<EngineMessage> held = std::exchange(held_, {});
  for (; !held.empty() && !link_.IsHangingUp(); held.pop_front()) OnMessage(held.front());
  has_turn_ = false;
}

void Session::OnMessage(const EngineMessage& message) {
  if (WaitsForTurn()) return held_.size() < kMostHeld ? held_.push_back(message) : link_.HangUp();
  const auto is = [&](MessageKind kind, Stage stage) { return message.kind == kind && stage_ == stage; };
  if (is(MessageKind::CPFSCHAPLogin2, Stage::kNew)) {
    Challenge(message.Text(0));
  } else if (is(MessageKind::CPFSCHAPResponse2, Stage::kChallenged)) {
    CheckResponse(message.Text(0));
  } else if (is(MessageKind::Clogin_begin, Stage::kNew) || is(MessageKind::Clogin_begin, Stage::kAuthenticated)) {
    Greet();
  } else if (is(MessageKind::Chello, Stage::kGreeted)) {
    stage_ = Stage::kServing;
    link_.Send(EngineMessage(MessageKind::Pservice, kServiceAvailable));
  } else if (stage_ == Stage::kServing && message.kind != MessageKind::Cdisconnect) {
    Serve(message);
  } else {
    LogOut();
    link_.HangUp();
  }
}

// An unknown name is challenged too, so that names can't be probed.
void Session::Challenge(const std::string& name) {
  std::array<std::uint8_t, kChallengeSize> bytes;
  core::FillWithRandomness(bytes);
  chap_name_ = name;
  challenge_ = AsText(bytes);
  stage_ = Stage::kChallenged;
  link_.Send(EngineMessage(MessageKind::APFSCHAPChallenge2, challenge_));
}

void Session::CheckResponse(std::string_view response) {
  const auto account = lobby_.settings.chap_secrets.find(chap_name_);
  if (account != lobby_.settings.chap_secrets.end() && !account->second.empty()) {
    core::Md5Digest digest;
    digest.Update(challenge_.front() + account->second + challenge_);
    if (SecretsEqual(AsText(digest.Final()), response)) {
      stage_ = Stage::kAuthenticated;
      return link_.Send(EngineMessage(MessageKind::APFSCHAPResult, kChapAccepted));
    }
  }
  link_.Send(EngineMessage(MessageKind::APFSCHAPResult, kChapRefused));
  link_.HangUp();
}

void Session::Greet() {
  if (lobby_.settings.chap_required && stage_ != Stage::kAuthenticated) {
    // Clients show this text, but not that of Plogin_nak.
    link_.Send(EngineMessage(MessageKind::Pdisconnect, reason::kChapFirst));
    return link_.HangUp();
  }
  stage_ = Stage::kGreeted;
  link_.Send(EngineMessage(MessageKind::Plogin_ack, 0, std::int32_t(GetSystemSeconds())));
  link_.Send(EngineMessage(MessageKind::Phello, kGreeting));
}

void Session::Serve(const EngineMessage& message) {
  enum PlayField { kProposal, kMatch, kGameKind, kJoinFlag };
  ServerMessage error(ServerCode::Rerror);
  try {
    switch (message.kind) {
      case MessageKind::A2W: {
        const std::optional<ServerMessage> request = UnpackRecord(message);
        Require(request.has_value(), reason::kNotUnderstood);
        error.u.error.cmd = char(request->type);
        if (HasPassword(*request) && !std::exchange(has_turn_, false)) {
          turn_ = lobby_.next_turn++;
          return held_.push_back(message);
        }
        return Answer(*request);
      }
      case MessageKind::Cplay:
        error.u.error.cmd = char(ServerCode::Pplay);
        return lobby_.board.Get(LoggedIn(), message.Number(kProposal))
            .Play(LoggedIn(), message.Number(kJoinFlag) ? Proposal::Entry::kJoin : Proposal::Entry::kPlay);
      // These have no answer.
      case MessageKind::Clogin:
      case MessageKind::CabortChunk:
      case MessageKind::CabortForm:
        return;
      default:
        throw Refusal{reason::kNotOffered};
    }
  } catch (const Refusal& refusal) {
    error.u.error.reason = refusal.reason;
    Send(link_, error);
  }
}

void Session::Answer(const ServerMessage& request) {
  switch (request.type) {
    case ServerCode::Parrive:
      return LogIn(request.u.player);
    case ServerCode::Pleave:
      return LogOut();
    case ServerCode::Pcreate:
    case ServerCode::Pupdate:
    case ServerCode::Pfind:
    case ServerCode::Pdelete:
      return Send(link_, AnswerObjectRequest(lobby_, visitor_ ? &*visitor_ : nullptr, request));
    case ServerCode::Pclose:
      return Send(link_, listings_.Close(request.u.fid));
    default:
      return AnswerVisitor(LoggedIn(), request);
  }
}

void Session::AnswerVisitor(Visitor& visitor, const ServerMessage& request) {
  const ServerMessage::Members& u = request.u;
  const auto proposal = [&](int id) -> Proposal& { return lobby_.board.Get(visitor, id); };
  switch (request.type) {
    case ServerCode::Popen:
      return visitor.Send(listings_.Open(lobby_, visitor, request));
    case ServerCode::Pread:
      return visitor.Send(listings_.Read(request));
    case ServerCode::PmessageEx:
      return Page(lobby_, visitor, request);
    case ServerCode::Pforumin:
      return lobby_.chat_rooms.Enter(visitor, u.id);
    case ServerCode::Pforumout:
      return lobby_.chat_rooms.Leave(visitor, u.id);
    case ServerCode::Pforumchat:
      return lobby_.chat_rooms.Chat(visitor, request);
    case ServerCode::Plockin:
      return proposal(u.id).Enter(visitor);
    case ServerCode::Plockout:
      return lobby_.board.Leave(visitor, u.id);
    case ServerCode::Poffer:
      return proposal(u.id).Offer(visitor);
    case ServerCode::Pretract:
      return proposal(u.id).Retract(visitor);
    case ServerCode::Paccept:
      return proposal(u.choice.pid).Decide(visitor, u.choice.nick, Proposal::kAccepted);
    case ServerCode::Preject:
      return proposal(u.choice.pid).Decide(visitor, u.choice.nick, Proposal::kRejected);
    case ServerCode::Pmessage:
      return lobby_.board.RoomOf(visitor).Say(visitor, u.msg.text);
    case ServerCode::Psetparam:
      return proposal(u.param.pid).SetParameter(visitor, u.param.name, u.param.value);
    case ServerCode::Pcancel:
      return proposal(u.id).Cancel(visitor);
    case ServerCode::Pstart:
      return proposal(u.match.offer).Start(visitor);
    default:
      throw Refusal{reason::kNotOffered};
  }
}

void Session::LogIn(const PlayerRecord& login) {
  Require(!visitor_, reason::kAlreadyLoggedIn);
  const PlayerRecord& player = lobby_.players.LogIn(login.nickname, login.password);
  // The older login gives way, since its line may be dead without the service knowing.
  if (Visitor* older = lobby_.roster.Find(player.nickname)) {
    lobby_.LogOut(*older);
    ServerMessage notice(ServerCode::Rerror);
    notice.u.error.reason = reason::kLoggedInElsewhere;
    older->Send(notice);
    older->link.HangUp();
  }
  lobby_.LogIn(visitor_.emplace(Visitor{link_, player.id, player.nickname}));
  visitor_->Send(visitor_->Arrival(ServerCode::Rarrived, player.id));
}

void Session::LogOut() {
  if (visitor_) lobby_.LogOut(*visitor_);
  visitor_.reset();
}

Visitor& Session::LoggedIn() {
  Require(visitor_.has_value(), reason::kLogInFirst);
  return *visitor_;
}

void Session::OnGameFrame(outside::GameFrame frame) {
  if (visitor_ && visitor_->playing) lobby_.board.RoomOf(*visitor_).Route(*visitor_, std::move(frame));
}

void Session::OnGameLeft() {
  if (visitor_ && visitor_->playing) lobby_.board.RoomOf(*visitor_).ReturnFromGame(*visitor_);
}

}  // namespace games::service
