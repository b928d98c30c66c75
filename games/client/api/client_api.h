// The communications API as blocking calls for the windows' thread.
//
// An operation makes its request and waits for the answer, which is then the current event. Meanwhile windows are
// painted, but get no other message; closing the main window gives up the connection. Events of other kinds are stored
// until somebody asks for them. A failure is shown to the user and then thrown as a CTSException. A window holds a
// CTSApiLock around its calls.
//
// A polling window takes all events at each tick, under the lock:
//
//   for (mtype kind; (kind = api.GetAPIMessage()) != mtype::kNone;) {
//     if (api.UpdateStatusControl(kind, nickname)) continue;
//     if (IsErrorKind(kind)) { api.ShowErrorMessage(); return LoseConnection(); }
//     if (!Handle(kind)) api.PushAPIMessage();
//   }
#pragma once

#include <bitset>
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "games/client/api/call_watch.h"
#include "games/client/api/event_store.h"
#include "games/client/dialogs/message_style.h"
#include "games/client/exceptions.h"
#include "games/client/objects/chat.h"
#include "games/client/objects/player_details.h"
#include "games/client/objects/user.h"
#include "games/comms/tscapi.h"

class CWnd;

namespace games {

class CTSDialog;
class CTSEventLog;

// Picks the form of a request that returns false, and shows nothing, when the service refuses it. A lost link or a
// time-out is still shown and thrown.
enum Quiet { kQuiet };

// What GetUser reads: an offer event (kOffer to kDeselect), a departure or an arrival.
enum class CTSPLAYER_TYPE { kOffer, kLeft, kArrived };

constexpr bool IsErrorKind(mtype kind) { return kind == mtype::kError || kind == mtype::kServerText; }

class CTSClientApi {
 public:
  // The time-outs are seconds, the interval milliseconds.
  CTSClientApi(int answer_timeout, int lock_timeout, unsigned dialog_timer_interval, int call_timeout);

  // ---- Connecting and logging in

  // Serves all window messages while it waits, so that a button can set `cancel`. A wait of 0 means 90 seconds. Returns
  // the dialler's text. After a failure the line is down.
  std::string Connect(const bool& cancel, unsigned wait);
  // Uses the id, the nickname, both passwords and the client id. Returns false, and shows nothing, when the request
  // could not be made. The client info is sent after the login.
  [[nodiscard]] bool Login(const CTSPlayerDetails& player, const std::optional<CTSClientInfo>& info);
  std::int64_t GetServerTime() const { return tsGetServerTime(); }
  int CheckConnection();  // runs the engine once; 0, or the ts_error of a broken link

  // ---- The service's objects. GetObject gives the answer's record. `name` is for the texts about a failure.

  void CreateObj(const ObjectRecord& record, unsigned name);
  [[nodiscard]] bool CreateObj(const ObjectRecord& record, unsigned name, Quiet);
  void CreateObj(const CTSServerObj& object) { CreateObj(object.GetObject(), object.Name()); }
  void FindObj(const ObjectRecord& key, unsigned name);
  [[nodiscard]] bool FindObj(const ObjectRecord& key, unsigned name, Quiet);
  // The object is the key, and takes what was found.
  void FindObj(CTSServerObj& object);
  [[nodiscard]] bool FindObj(CTSServerObj& object, Quiet);
  void UpdateObj(const CTSServerObj& object);
  void DeleteObj(const CTSServerObj& object);

  [[nodiscard]] std::optional<CTSPlayerDetails> FindPlayer(std::string_view nickname, std::int32_t client_id);
  CTSChatRoom CreateChatRoom(std::string_view owner, std::string_view name, std::int32_t limit, char kind);
  CTSChatRoom FindChatRoom(std::int32_t id);  // Like UpdateClub, for other programs that use this library.
  void CreateClub(std::string_view name, std::string_view owner, std::string_view description,
                  std::string_view password);
  void UpdateClub(std::string_view name, std::string_view owner, std::string_view description,
                  std::string_view password);
  [[nodiscard]] bool CreateGameplayer(std::string_view nickname, std::string_view game);  // quiet
  void DeleteGameplayer(std::string_view nickname, std::string_view game);
  void RegisterGame(std::string_view nickname, std::string_view game);    // a refusal is thrown without a message
  void SaveGameResult(std::int32_t proposal, std::string_view nickname);  // never throws

  // ---- Proposals, locker rooms and chat. The awaited event is the oldest of its kind, so it may be another player's:
  // handle the current event as a polled one, and the own will follow.

  void Challenge(std::int32_t proposal, std::string_view own_nickname);
  void Retract(std::int32_t proposal, std::string_view own_nickname);
  void Accept(std::int32_t proposal, std::string_view challenger);
  void Reject(std::int32_t proposal, std::string_view challenger);
  void SetParam(std::int32_t proposal, std::string_view name, std::string_view value);
  void SendLockerMessage(std::int32_t proposal, std::string_view own_nickname, std::string_view text);
  void SendChatMessage(std::int32_t room, std::string_view text);
  // The kind is one of pager_letter. Returns the service's answer.
  CTSChatMsg SendPagerMessage(std::string_view from, std::string_view to, char kind, std::string_view text);
  void EnterLock(std::int32_t proposal);
  void Cancel();  // withdraws the own proposal
  void ExitLock();
  void EnterChat(std::int32_t room);
  void ExitChat(std::int32_t room);

  // ---- Games

  void StartGame();
  void JoinGame(tsGameKind kind);
  void PlayGame(tsGameKind kind);
  void StartPlay(int value, bool probe);
  void EndPlay(bool handshake);

  // ---- Events

  // Makes the oldest event current that this round has not seen, or returns kNone, which ends the round. Taking the API
  // lock starts a new round too.
  mtype GetAPIMessage();
  // Stores the events that have arrived, which acknowledges them: the service hangs up on a client that leaves it
  // without an answer for 21 seconds. It needs no lock, and leaves the line alone while it is a game's.
  void ServeLine();
  void PushAPIMessage() { store_.Put(current_); }  // puts the current event back in its place
  // Passes offers, selections and pages on to the main window. Returns whether the event is dealt with.
  bool UpdateStatusControl(mtype kind, std::string_view own_nickname);
  void ExpectEvent(mtype kind);  // waits for the oldest event of that kind
  unsigned ResetMessageQueue();  // returns how many events were stored
  unsigned ResetBrowsers();      // returns how many handles were in use

  const tsEvent& event() const { return current_.event; }
  // The record of the current event. Throws when it has none.
  const ObjectRecord& GetObject() const;
  void GetUser(CTSPLAYER_TYPE how, CTSUser& user) const;  // sets the nickname, and the proposal id or the id
  CTSChatMsg GetChatMsg(ChatKind how) const;
  CTSPagerMsg GetPagerMsg() const;

  // ---- Messages to the user

  static std::string GetApiErrorString(int code);
  static int ShowMessage(std::string_view text, MessageStyle style = MessageStyle::kPlain,
                         std::string* input = nullptr);
  void ShowErrorMessage();  // the error of the current event; a lost link only once for each connection
  void ShowTimeoutMessage();
  static void ShowCCFailMessage();

  // ---- The event log. Without one nothing is logged.

  void EnableDebugging(CTSEventLog* log) { log_ = log; }
  void LogError(std::string_view text, std::string_view where);
  void LogError(const CTSDialog* dialog, std::string_view text);
  void LogEvent(const CTSDialog* dialog, std::string_view text);
  void LogMessage(mtype kind);
  void LogApiError(std::string_view operation, int code);

  unsigned dialog_timer_interval() const { return dialog_timer_interval_; }
  bool busy() const { return busy_; }
  const std::string& lock_holder() const { return lock_holder_; }
  // For whoever needs the API next: what the player does from now on must find that done.
  void KeepPlayerWaiting() { player_waits_ = true; }
  const std::bitset<kBrowseHandles>& browse_slots() const { return browse_slots_; }
  std::vector<mtype> StoredKinds() const { return store_.Kinds(); }

 private:
  friend class CTSApiLock;
  friend class CTSBrowser;
  enum class Outcome { kArrived, kError, kTimedOut, kCancelled };
  struct Request;

  int Call(const std::function<int()>& call);
  void CreateTimeoutThread();
  void DestroyTimeoutThread();
  void Run(const Request& request, const std::function<int()>& call);
  bool RequestObject(mtype answer, const ObjectRecord& record, unsigned name, bool quiet);

  std::optional<EventStore::Entry> Receive();
  bool PopAPIMessage(const EventStore::Wanted& wanted);
  Outcome Await(const EventStore::Wanted& wanted, std::chrono::seconds limit, const bool* cancel = nullptr);
  void ThrowUnlessArrived(Outcome outcome);
  void ServePlayer();
  void DropEvents(mtype first, mtype last);
  bool IsLinkBroken() const;
  void ShowConnectError(const tsEvent& error);

  const std::chrono::seconds answer_timeout_, lock_timeout_, call_timeout_;
  const unsigned dialog_timer_interval_;
  CallWatch watch_;
  CTSEventLog* log_ = nullptr;
  std::string call_text_;  // what is being done, in the words of the time-out message
  bool link_error_shown_ = false;
  mtype awaited_ = mtype::kNone;  // by ExpectEvent
  bool playing_ = false;

  bool busy_ = false;
  std::string lock_holder_;
  HWND lock_window_ = 0;
  bool player_waits_ = true;  // What the player does is served once the request has ended.
  std::chrono::steady_clock::time_point lock_start_;
  std::bitset<kBrowseHandles> browse_slots_;

  EventStore store_;
  EventStore::Entry current_;
  std::uint64_t seen_ = 0;  // the serial of the last event that this round of GetAPIMessage gave
  int fresh_ = 0;           // how many events this round has received
  bool round_failed_ = false;
};

}  // namespace games
