// The operations.
#include "games/client/api/client_api.h"
#include "games/client/api/wait_cursor.h"
#include "games/client/objects/club.h"
#include "games/client/objects/game_objects.h"
#include "games/client/texts.h"
#include "outside/languages/english/client.h"

namespace games {

// Describes one operation on the line for Run: what to say when the call is refused, and up to two
// events to wait for, in this order.
struct CTSClientApi::Request {
  struct Step {
    unsigned call_text = 0;
    // kNone waits for nothing and ends the steps. The call text of the first step is used even
    // then, for the call itself.
    mtype answer = mtype::kNone;
  };
  std::string_view name;  // for the log
  unsigned failure_text;  // 0: the text of the error's code
  Step first, second;
  // Covers only Run. SendLockerMessage turns it off, but still gets a cursor from RequestObject
  // while its record is created.
  bool wait_cursor = true;
};

namespace {

constexpr unsigned kDefaultConnectWait = 90;

CTSOffer MakeOffer(std::int32_t proposal, std::string_view nickname, char status) {
  CTSOffer offer;
  offer.proposal_id = proposal;
  offer.nickname = nickname;
  offer.kind = CTSOffer::kToPlay;
  offer.status = status;
  return offer;
}

// The kind is part of the record in an update too, so UpdateClub sends kNormal like CreateClub.
ClubRecord MakeClub(std::string_view name, std::string_view owner, std::string_view description,
                    std::string_view password) {
  return {.name = name, .kind = CTSClub::kNormal, .owner = owner, .description = description, .password = password};
}

// What RequestObject needs for one kind of request. Both texts have a place for the name of the
// object.
struct ObjectVerb {
  int (*call)(dbfile, const ObjectRecord&);
  const char* log_name;
  unsigned call_text, failure_text;
};

// Whatever is not one of the three named kinds becomes a deletion. So a new kind of request needs
// its own case here before anyone passes it to RequestObject.
ObjectVerb VerbFor(mtype answer) {
  switch (answer) {
    case mtype::kCreate:
      return {tsCreateObj, "CreateObj", text::kCallCreate, text::kCreateFailed};
    case mtype::kFind:
      return {tsFindObj, "FindObj", text::kCallFind, text::kFindFailed};
    case mtype::kUpdate:
      return {tsUpdateObj, "UpdateObj", text::kCallUpdate, text::kUpdateFailed};
    default:
      return {tsDeleteObj, "DeleteObj", text::kCallRemove, text::kRemoveFailed};
  }
}

}  // namespace

// When this returns, all awaited events have arrived and the last one is current. A refused call,
// an error event or a time-out leaves by an exception, so the code after a Run may rely on its
// success.
void CTSClientApi::Run(const Request& request, const std::function<int()>& call) {
  std::optional<WaitCursor> cursor;
  if (request.wait_cursor) cursor.emplace();
  // Must be set before the call: if the call itself hangs, DestroyTimeoutThread shows the time-out
  // message with this text.
  call_text_ = ClientText(request.first.call_text);
  if (const int code = Call(call); code != ts_error::kOk) {
    LogApiError(request.name, code);
    if (request.failure_text)
      ShowMessage(ClientText(request.failure_text));
    else
      ShowMessage(GetApiErrorString(code), MessageStyle::kNotice);
    ThrowFailException();
  }
  // The events may arrive in the other order. Accept waits for kAccept and then kSelect; a kSelect
  // that comes first is put into the store, where the second wait finds it at once.
  for (const Request::Step& step : {request.first, request.second}) {
    if (step.answer == mtype::kNone) break;
    call_text_ = ClientText(step.call_text);
    ExpectEvent(step.answer);
  }
}

// ---- Connecting and logging in

std::string CTSClientApi::Connect(const bool& cancel, unsigned wait) {
  // A new connection may report its own loss once more.
  link_error_shown_ = false;
  // Await looks into the store first, so a kConnected left from an earlier connection would end
  // the wait before the line is up.
  ResetMessageQueue();
  call_text_ = ClientText(text::kCallConnect);
  if (const int code = Call(tsDuvariv); code != ts_error::kOk) {
    LogApiError("Connect", code);
    ShowMessage(ClientText(text::kConnectNotStarted));
    ThrowFailException();
  }
  // With `cancel` given, Await serves all window messages in each round and then looks at the
  // flag.
  const Outcome outcome = Await([](const tsEvent& event) { return event.kind == mtype::kConnected; },
                                std::chrono::seconds(wait ? wait : kDefaultConnectWait), &cancel);
  // The flag is read once more, because the connection can be found without another look at it. A
  // cancelled connection is given up even if it has come about.
  if (outcome == Outcome::kArrived && !cancel) return event().text;

  tsDisconnect();
  // The cancelling goes first, whatever else has happened. kCancelled also comes without the flag,
  // when serving the window messages tells the wait to stop. A time-out leaves through
  // ThrowUnlessArrived with its own exception, and the other cases reach the throw at the end.
  if (cancel || outcome == Outcome::kCancelled)
    ShowMessage(ClientText(text::kConnectCancelled), MessageStyle::kNotice);
  else if (outcome == Outcome::kTimedOut)
    ThrowUnlessArrived(outcome);
  else
    ShowConnectError(event());
  ThrowFailException();
}

bool CTSClientApi::Login(const CTSPlayerDetails& player, const std::optional<CTSClientInfo>& info) {
  const WaitCursor cursor;
  call_text_ = ClientText(text::kCallLogin);
  const PlayerRecord record{.id = player.id,
                            .nickname = player.nickname,
                            .password = player.password,
                            .parentalPassword = player.parental_password,
                            .machid = player.client_id};
  // False stands only for a request that was not accepted. If the service turns the login down by
  // an event, ExpectEvent shows that and throws.
  if (const int code = Call([&] { return tsLogin(record); }); code != ts_error::kOk) {
    LogApiError("Login", code);
    return false;
  }
  ExpectEvent(mtype::kLogin);
  // The player is logged in by now, but a failure here is still thrown.
  if (info) UpdateObj(*info);
  return true;
}

// ---- Objects

bool CTSClientApi::RequestObject(mtype answer, const ObjectRecord& record, unsigned name, bool quiet) {
  const WaitCursor cursor;
  const ObjectVerb verb = VerbFor(answer);
  // Await would take a stored kFind from an earlier request as the answer to this one, and the
  // caller would read the wrong record.
  DropEvents(mtype::kCreate, mtype::kDelete);  // answers that came after their time-out
  call_text_ = ClientText(verb.call_text, ClientText(name));
  // `quiet` has no effect here: a request that can't even be made is shown and thrown in both
  // forms.
  if (const int code = Call([&] { return verb.call(TypeOf(record), record); }); code != ts_error::kOk) {
    LogApiError(verb.log_name, code);
    ShowMessage(ClientText(verb.failure_text, ClientText(name)));
    ThrowFailException();
  }
  // Not ExpectEvent, which would throw before `quiet` could be considered.
  const Outcome outcome = Await([=](const tsEvent& event) { return event.kind == answer; }, answer_timeout_);
  // The error stays the current event, so the caller can still read the reason, as RegisterGame
  // does. A time-out is a different outcome and goes on to be thrown.
  if (quiet && outcome == Outcome::kError && !IsLinkBroken()) return false;
  ThrowUnlessArrived(outcome);
  return true;
}

void CTSClientApi::CreateObj(const ObjectRecord& record, unsigned name) {
  // The result can be ignored: without `quiet` the request either returns true or throws.
  RequestObject(mtype::kCreate, record, name, false);
}

bool CTSClientApi::CreateObj(const ObjectRecord& record, unsigned name, Quiet) {
  return RequestObject(mtype::kCreate, record, name, true);
}

void CTSClientApi::FindObj(const ObjectRecord& key, unsigned name) { RequestObject(mtype::kFind, key, name, false); }

bool CTSClientApi::FindObj(const ObjectRecord& key, unsigned name, Quiet) {
  return RequestObject(mtype::kFind, key, name, true);
}

void CTSClientApi::FindObj(CTSServerObj& object) {
  FindObj(object.GetObject(), object.Name());
  object.Assign(GetObject());
}

bool CTSClientApi::FindObj(CTSServerObj& object, Quiet) {
  // GetObject may only be called after a success. A refusal leaves an error event as the current
  // one, and GetObject shows a message and throws when the event has no record.
  return FindObj(object.GetObject(), object.Name(), kQuiet) && object.Assign(GetObject());
}

void CTSClientApi::UpdateObj(const CTSServerObj& object) {
  RequestObject(mtype::kUpdate, object.GetObject(), object.Name(), false);
}

void CTSClientApi::DeleteObj(const CTSServerObj& object) {
  RequestObject(mtype::kDelete, object.GetObject(), object.Name(), false);
}

std::optional<CTSPlayerDetails> CTSClientApi::FindPlayer(std::string_view nickname, std::int32_t client_id) {
  CTSPlayerDetails player;
  // Empty when the service refuses the search, which includes a player it can't find. A lost link
  // or a time-out is thrown.
  if (!FindObj(PlayerRecord{.nickname = nickname, .machid = client_id}, CTSPlayerDetails::kName, kQuiet)) return {};
  player.Assign(GetObject());
  return player;
}

CTSChatRoom CTSClientApi::CreateChatRoom(std::string_view owner, std::string_view name, std::int32_t limit, char kind) {
  CreateObj(RForumRecord{.name = name, .owner = owner, .kind = kind, .visitorLimit = limit}, CTSChatRoom::kName);
  CTSChatRoom room;
  // The room is filled from the service's answer and not from the arguments.
  room.Assign(GetObject());
  return room;
}

CTSChatRoom CTSClientApi::FindChatRoom(std::int32_t id) {
  CTSChatRoom room;
  // The id is the only part of the key that is set here; FindObj then fills the same object with
  // the answer.
  room.id = id;
  FindObj(room);
  return room;
}

void CTSClientApi::CreateClub(std::string_view name, std::string_view owner, std::string_view description,
                              std::string_view password) {
  CreateObj(MakeClub(name, owner, description, password), CTSClub::kName);
}

void CTSClientApi::UpdateClub(std::string_view name, std::string_view owner, std::string_view description,
                              std::string_view password) {
  // Goes to RequestObject directly, because UpdateObj takes only a CTSServerObj and this is a bare
  // record.
  RequestObject(mtype::kUpdate, MakeClub(name, owner, description, password), CTSClub::kName, false);
}

bool CTSClientApi::CreateGameplayer(std::string_view nickname, std::string_view game) {
  return CreateObj(GamePlayerRecord{.nickname = nickname, .game = game, .firstFlag = 1, .secondFlag = 1},
                   CTSGamePlayer::kName, kQuiet);
}

void CTSClientApi::DeleteGameplayer(std::string_view nickname, std::string_view game) {
  CTSGamePlayer registration;
  registration.nickname = nickname;
  registration.game = game;
  DeleteObj(registration);
}

void CTSClientApi::RegisterGame(std::string_view nickname, std::string_view game) {
  if (CreateGameplayer(nickname, game)) {
    // An answer alone is not enough: it must hold a registration, and for this game. Otherwise it
    // counts as a failure.
    const GamePlayerRecord* answer = event().As<GamePlayerRecord>();
    if (answer && answer->game == game) return;
  } else if (event().kind == mtype::kServerText && event().text.starts_with("This player is already listed")) {
    return;
  }
  ThrowFailException();
}

void CTSClientApi::SaveGameResult(std::int32_t proposal, std::string_view nickname) {
  CTSGameResult result;
  // Without a result there is nothing to save, and the service isn't asked.
  if (tsGetResult(result.result) != ts_error::kOk || result.result.empty()) return;
  result.proposal_id = proposal;
  result.nickname = nickname;
  try {
    UpdateObj(result);
  } catch (const CTSException&) {
    // The user has been told, and the game is over all the same.
  }
}

// ---- Proposals, locker rooms and chat

void CTSClientApi::Challenge(std::int32_t proposal, std::string_view own_nickname) {
  // The record comes first: if it can't be created, this throws and no offer goes out on the line.
  // Accept, Reject and Retract keep the same order.
  CreateObj(MakeOffer(proposal, own_nickname, user_status::kPending));
  Run({"Challenge", text::kChallengeFailed, {text::kCallChallenge, mtype::kOffer}}, [&] { return tsOffer(proposal); });
}

void CTSClientApi::Accept(std::int32_t proposal, std::string_view challenger) {
  UpdateObj(MakeOffer(proposal, challenger, user_status::kAccepted));
  Run({"Accept", text::kAcceptFailed, {text::kCallAccept, mtype::kAccept}, {text::kCallSelect, mtype::kSelect}},
      [&] { return tsAccept(proposal, challenger); });
}

void CTSClientApi::Reject(std::int32_t proposal, std::string_view challenger) {
  UpdateObj(MakeOffer(proposal, challenger, user_status::kRejected));
  Run({"Reject", text::kRejectFailed, {text::kCallReject, mtype::kReject}, {text::kCallDeselect, mtype::kDeselect}},
      [&] { return tsReject(proposal, challenger); });
}

void CTSClientApi::Retract(std::int32_t proposal, std::string_view own_nickname) {
  DeleteObj(MakeOffer(proposal, own_nickname, 0));
  Run({"Retract",
       text::kRetractFailed,
       {text::kCallWithdrawChallenge, mtype::kRetract},
       {text::kCallRetract, mtype::kRetraction}},
      [&] { return tsRetract(proposal); });
}

void CTSClientApi::SetParam(std::int32_t proposal, std::string_view name, std::string_view value) {
  // The value is first saved with the proposal and then announced on the line. If the saving
  // fails, the announcement is not made.
  RequestObject(mtype::kUpdate, ParameterRecord{.proposalId = proposal, .name = name, .value = value},
                CTSGameParam::kName, false);
  Run({"SetParam", text::kSetParamFailed, {text::kCallSetParam, mtype::kSetparam}},
      [&] { return tsSetparam(name, value); });
}

void CTSClientApi::SendLockerMessage(std::int32_t proposal, std::string_view own_nickname, std::string_view line) {
  CreateObj(ChatRecord{.proposalId = proposal, .nickname = own_nickname, .text = line}, CTSChatMsg::kName);
  Run({"SendLockerMessage", text::kLockerMessageFailed, {text::kCallLockerMessage, mtype::kMessage}, {}, false},
      [&] { return tsMessage(own_nickname, line); });
}

void CTSClientApi::SendChatMessage(std::int32_t room, std::string_view line) {
  Run({"SendChatMessage", text::kChatMessageFailed, {text::kCallChatMessage, mtype::kForumChat}, {}, false},
      [&] { return tsForumchat(room, "", line); });
}

CTSChatMsg CTSClientApi::SendPagerMessage(std::string_view from, std::string_view to, char kind,
                                          std::string_view page) {
  // A range of one kind. The answer to an earlier page that came too late would otherwise be
  // returned for this one.
  DropEvents(mtype::kResultText, mtype::kResultText);
  Run({"SendPagerMessage", text::kPagerMessageFailed, {text::kCallPagerMessage, mtype::kResultText}, {}, false},
      [&] { return tsMessageEx(from, to, kind, page); });
  // Reads the event that Run has left current, so nothing that receives events may come in
  // between. For this kind only the nickname and the text are filled in.
  return GetChatMsg(ChatKind::kMessage);
}

void CTSClientApi::EnterLock(std::int32_t proposal) {
  DropEvents(mtype::kOffer, mtype::kForumChat);  // what is left of the last room
  // With 0 as the failure text, a refused call is explained by the text of its code.
  Run({"EnterLock", 0, {text::kCallEnterLocker, mtype::kLockin}, {text::kCallArriveLocker, mtype::kArrived}},
      [&] { return tsLockin(proposal); });
}

void CTSClientApi::Cancel() {
  Run({"Cancel",
       text::kCancelProposalFailed,
       {text::kCallWithdrawProposal, mtype::kWithdrawn},
       {text::kCallCancelProposal, mtype::kCancel}},
      tsCancel);
}

void CTSClientApi::ExitLock() {
  Run({"ExitLock",
       text::kExitLockerFailed,
       {text::kCallExitLocker, mtype::kLockout},
       {text::kCallLeaveLocker, mtype::kLeft}},
      tsLockout);
}

void CTSClientApi::EnterChat(std::int32_t room) {
  // Must come before the request, or events of the new room could be dropped too.
  DropEvents(mtype::kOffer, mtype::kForumChat);
  Run({"EnterChat",
       text::kEnterChatFailed,
       {text::kCallEnterChat, mtype::kForumin},
       {text::kCallArriveChat, mtype::kForumArrived}},
      [&] { return tsForumin(room); });
}

void CTSClientApi::ExitChat(std::int32_t room) {
  // The departure is awaited first here, and last in ExitLock. This decides which event is current
  // afterwards: kForumout here, kLeft there.
  Run({"ExitChat",
       text::kExitChatFailed,
       {text::kCallLeaveChat, mtype::kForumLeft},
       {text::kCallExitChat, mtype::kForumout}},
      [&] { return tsForumout(room); });
}

// ---- Games

void CTSClientApi::StartGame() {
  Run({"StartGame", text::kStartGameFailed, {text::kCallStartGame, mtype::kStart}}, tsStartgame);
}

void CTSClientApi::JoinGame(tsGameKind kind) {
  // A stored kEndplay would end the wait in EndPlay at once, while the new game is still on.
  // Receive causes such an event when it gives up a game that nobody awaits any more.
  DropEvents(mtype::kEndplay, mtype::kEndplay);  // of a game whose start came after its time-out
  // ExpectEvent notes that kPlay is awaited; without that, Receive would end the game instead of
  // reporting it. Once it has arrived, ServeLine leaves the line alone.
  Run({"JoinGame", text::kJoinGameFailed, {text::kCallJoinGame, mtype::kPlay}}, [&] { return tsJoin(kind); });
}

void CTSClientApi::PlayGame(tsGameKind kind) {
  Run({"PlayGame", text::kPlayGameFailed, {text::kCallPlayGame, mtype::kPlay}}, [&] { return tsPlay(kind); });
}

void CTSClientApi::StartPlay(int value, bool probe) {
  // There is no event to wait for, so this returns as soon as the call has succeeded.
  Run({"StartPlay", text::kStartPlayFailed, {text::kCallStartPlay}}, [&] { return tsStartplay(value, probe); });
}

void CTSClientApi::EndPlay(bool handshake) {
  // When kEndplay is received, the line is no longer the game's and ServeLine works again.
  Run({"EndPlay", text::kApiLinkLost, {text::kCallEndPlay, mtype::kEndplay}}, [&] { return tsEndplay(handshake); });
}

}  // namespace games
