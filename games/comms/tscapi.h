// The games network's communications API (the shared library tscapi).
//
//   tsStart, a binding call, tsDuvariv  ->  poll tsRecv until kConnected or kError
//   tsLogin                             ->  kLogin, or kServerText with the service's reason
//   requests                            ->  their answers, and what other players do, as events
//   tsDisconnect, tsStop
//
// A request returns as soon as it is queued. The library has no thread of its own once it is connected: it works only
// inside tsRecv and tsTick, so the caller must keep polling. The exports may be called from any thread.
//
// Results are those of ts_error. Unless it says otherwise, a request gives kFailed when the library is not started or
// is in play mode, and kLockFailed when it can't take the library's lock. Texts are cut to what the service carries.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "games/comms/ts_event.h"
#include "games/protocol/object_records.h"

namespace games {

inline constexpr int kBrowseHandles = 20;
inline constexpr std::size_t kMaxGameData = 2048;

// A proposal's type letter.
using tsGameKind = std::int16_t;

// A modem line. It is dialled through TAPI when the registry's "UseTAPI" says so.
struct tsSerialLine {
  std::string device{};    // the modem's hardware id; if it is empty, port and option are used
  std::uint16_t port = 0;  // counted from 0
  std::uint32_t speed = 0;
  std::uint16_t option = 0;
  std::string spare{};
  std::string initString{};
  std::string hangUpString{};
  std::string dialPrefix{};  // with the modem's dial command
  std::string phoneNumber{};
};

// What becomes of a dial-up connection when the games line ends. Any other letter closes it.
namespace close_policy {
inline constexpr char kAsk = 'A';
inline constexpr char kLeave = 'L';
inline constexpr char kClose = 'D';
}  // namespace close_policy

// A TCP connection.
struct tsSocketLine {
  std::string dialUpEntry{};  // dialled first; empty for a direct link
  std::string host{};
  std::string port{};
  std::string phoneNumber{};
  char closePolicy = close_policy::kClose;
};

// Called inside tsRecv or tsTick. The bytes are valid during the call.
using tsChunkCallback = void (*)(std::int32_t value, const char* bytes, std::int32_t count);
using tsFileCallback = void (*)(std::int32_t value, const char* name, const char* bytes, std::int32_t count);

extern "C" {

int tsStart();
// Also ends a connection, or an attempt to make one.
int tsStop();
// Runs the engine once. The result is one of ts_tick.
int tsTick();
// Runs the engine and hands out at most one event. A failed link gives kError at every call until tsDisconnect.
mtype tsRecv(tsEvent* event);

// ---- The line. These calls only store settings; what is wrong with them shows when connecting.

int tsBindSerial(const tsSerialLine& line);
int tsBindSocket(const tsSocketLine& line);
// An empty text keeps the setting as it is. Also sets the login script for a terminal server.
int tsService(std::string_view host, std::string_view port, std::string_view service, std::string_view noticeHost,
              std::string_view noticePort);
// Replaces the login script of a modem line: up to four prompts to wait for, and the replies to the first three.
int tsLoginScript(std::span<const std::string> prompts, std::span<const std::string> replies);
int tsSetChapParameters(std::string_view name, std::string_view secret);

// ---- Going online.

// Starts to connect. The outcome is kConnected, or kError (perhaps beside a kServerText).
int tsDuvariv();
// Ends the connection or the attempt, in any mode, and drops all events and readers.
int tsDisconnect();
// Ends whatever the library is waiting for; until the next tsDuvariv no message moves. Non-zero on success.
int tsAbort();
// Uses the id, the nickname, both passwords and the machine id.
int tsLogin(const PlayerRecord& player);
// Always fails: players are registered with tsCreateObj.
int tsRegister();
// Seconds since 1970, as the service sent them when it was connected.
std::int32_t tsGetServerTime();

// ---- The service's objects. They can be asked for before the player has logged in.

// A record that is not of the named type gives kCreateFailed, kFindFailed, kUpdateFailed or kDeleteFailed.
int tsCreateObj(dbfile type, const ObjectRecord& record);
int tsFindObj(dbfile type, const ObjectRecord& record);
int tsUpdateObj(dbfile type, const ObjectRecord& record);
int tsDeleteObj(dbfile type, const ObjectRecord& record);

// Opens a list under a handle of the caller's choice, below kBrowseHandles. Answer: kOpen.
int tsFileOpen(browser kind, int handle, std::string_view name, std::string_view filter);
// Answer: kNext. After the one without a record the list closes itself, and kClose follows.
int tsFileNext(int handle);
int tsFileClose(int handle);
// Closes also while an answer is awaited.
int tsForceFileClose(int handle);
// Frees the handle without telling the service.
int tsReaderClose(int handle);

// ---- Proposals, the locker room and chat.

int tsOffer(std::int32_t proposal);
int tsRetract(std::int32_t proposal);
int tsAccept(std::int32_t proposal, std::string_view nickname);
int tsReject(std::int32_t proposal, std::string_view nickname);
int tsLockin(std::int32_t proposal);
int tsLockout();
int tsCancel();
int tsMessage(std::string_view nickname, std::string_view text);
// The kind is one of pager_letter.
int tsMessageEx(std::string_view sender, std::string_view addressee, char kind, std::string_view text);
int tsSetparam(std::string_view name, std::string_view value);
int tsStartgame();
int tsForumin(std::int32_t forum);
int tsForumout(std::int32_t forum);
int tsForumchat(std::int32_t forum, std::string_view addressee, std::string_view text);

// ---- Play mode. It begins with the event kPlay and ends with tsEndplay; meanwhile tsRecv gives only game frames. The
// caller plays with tsSendData and tsRecv, or leaves the line to a game with tsStartplay.

int tsPlay(tsGameKind kind);
int tsJoin(tsGameKind kind);
// Switches the line to game data and leaves it to the game. With probe it first asks the service for the player's
// seat. This takes some seconds.
int tsStartplay(int value, bool probe);
// Takes the line back. With handshake the service is asked to end the play. Answer: kEndplay.
int tsEndplay(bool handshake);
int tsSendData(const void* data, int length, int destination);
// Sends a game frame without data.
int tsClunk();
// The process that has taken the line, or 0 while it is the caller's or there is none.
int tsGetCommsOwner();
// The result that the last game left.
int tsGetResult(std::string& result);
// Bit 0 of the mode: packets are sent without numbers and acknowledgements.
int tsSetDataMode(int mode);
int tsSetRemoteDataMode(int mode);
// How many packets may await their acknowledgement.
int tsSetCredit(int credit);
int tsSetRemoteCredit(int credit);

// ---- Content and forms. The requests give kProtocol unless the service is connected.

int tsRegisterHTML(tsChunkCallback chunkCallback, tsFileCallback fileCallback);
int tsLoadChunk(std::int32_t value, const char* bytes, std::int32_t count);
int tsRequestChunk(std::string_view name, std::int32_t value);
int tsAbortChunk(std::int32_t id);
int tsSubmitForm(std::int32_t id, std::string_view action, std::string_view fields);
int tsAbortForm(std::int32_t id);

}  // extern "C"

}  // namespace games
