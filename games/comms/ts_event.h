// What the communications API answers with: result codes, and the events that tsRecv hands out.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "games/protocol/object_records.h"

namespace games {

// Results of the exports, and the codes of error events.
namespace ts_error {
enum : int {
  kOk = 0,
  kProtocol = -1,
  kIo = -2,  // also: the link was lost or aborted while connecting
  kHungUp = -3,
  kBadInput = -4,
  kBadOutput = -5,
  kTimedOut = -6,
  kFailed = -7,  // not started, in the wrong mode, or the line could not be set up
  kBadHandle = -8,
  kInUse = -9,
  kBusy = -10,  // an answer is still awaited on the handle
  kNotInUse = -11,
  kBadBrowser = -12,
  kBadArgument = -13,
  kChangeFolderFailed = -14,
  kSpawnFailed = -15,
  kCommandTooLong = -16,
  kNotFound = -17,
  kNoMemory = -18,
  kLockFailed = -19,
  kAborted = -20,
  kLoginFailed = -30,
  kBadNickname = -31,
  kBadPassword = -32,
  kNotRegistered = -33,
  kAlreadyLoggedIn = -34,
  kRegistrationFailed = -35,
  kLoginNotSent = -36,
  kGameDataFailed = -40,
  kPlayRefused = -41,
  kProbeUnanswered = -42,
  kCreateFailed = -50,
  kFindFailed = -51,
  kUpdateFailed = -52,
  kDeleteFailed = -53,
  kConnectFailed = -60,
  kServiceFailed = -61,
  kLineBusy = -62,
  kNoCarrier = -63,
  kNoDialTone = -64,
  kModemFailed = -65,
  kLinkLost = -66,
  kPortInUse = -67,
  kWrongDialler = -68,
  kUnreachable = -69,
  kNotAuthenticated = -70,
};
}  // namespace ts_error

// Results of tsTick, beside ts_error::kLockFailed.
namespace ts_tick {
enum : int { kFine = 0, kLinkLost = 1, kAborted = 2, kServiceFailed = 4 };
}  // namespace ts_tick

// The kinds of event, each with the fields of tsEvent that it fills.
enum class mtype : std::uint32_t {
  kNone = 0,
  kError = 1,   // error
  kOpen = 2,    // handle, sequence, size
  kNext = 3,    // handle, record (none at the end of the list)
  kClose = 4,   // handle, sequence
  kCreate = 5,  // name (of the object type), record; as do the next three
  kFind = 6,
  kUpdate = 7,
  kDelete = 8,
  kData = 10,        // data, destination, source
  kClunk = 11,       // source: a game frame without data
  kOffer = 12,       // id (of the proposal), nickname
  kRetract = 13,     // id
  kRetraction = 14,  // id, nickname; as do the next four
  kAccept = 15,
  kSelect = 16,
  kReject = 17,
  kDeselect = 18,
  kLockin = 19,  // id
  kLockout = 20,
  kLeft = 21,     // id, nickname, text (the reason)
  kArrived = 22,  // id, status, nickname
  kWithdrawn = 23,
  kCancel = 24,
  kMessage = 25,   // nickname, text
  kSetparam = 26,  // name, text (the value)
  kStart = 27,
  kPlay = 28,  // play mode has begun
  kEndplay = 29,
  kForumin = 30,       // id (of the chat room)
  kForumout = 31,      // id
  kForumArrived = 32,  // id, status (the player's id), nickname
  kForumLeft = 33,     // id, nickname, text (the reason)
  kForumChat = 34,     // id, nickname, addressee, text
  kPager = 35,         // nickname, addressee, letter, text
  kResultText = 36,    // nickname, text
  kConnected = 37,     // text (the dialler's connect text)
  kLogin = 38,
  kServerText = 39,  // text
};

// The kind letters of tsMessageEx and of pager events.
namespace pager_letter {
inline constexpr char kNickname = 'N';
inline constexpr char kClub = 'C';
inline constexpr char kDisable = 'D';  // do not disturb
inline constexpr char kEnable = 'E';
}  // namespace pager_letter

// An event owns its texts and its record, so it can be copied and kept. Fields that its kind doesn't fill are empty.
struct tsEvent {
  mtype kind = mtype::kNone;
  int error = ts_error::kOk;

  std::int32_t handle = 0;
  std::int32_t sequence = 0;
  std::int32_t size = 0;
  std::optional<ObjectRecord> record{};

  std::int32_t id = 0;
  std::int32_t status = 0;
  std::string nickname{};
  std::string addressee{};
  std::string name{};
  std::string text{};
  char letter = 0;

  std::vector<std::uint8_t> data{};
  std::int16_t destination = 0;
  std::int16_t source = 0;

  // The record if there is one of that type, else null.
  template <class Record>
  const Record* As() const {
    return record ? std::get_if<Record>(&*record) : nullptr;
  }
};

}  // namespace games
