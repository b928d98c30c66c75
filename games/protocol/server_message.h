// The messages between a client and the games server. Each travels whole in one A2W or W2A engine message:
//
//   code (1 byte), then the fields of the code's layout (see server_message.cpp and field_codec.h)
//
// The client sends the codes that begin with P. The server answers with R; L are the notices of a locker room, F those
// of a chat room.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "games/protocol/engine_message.h"
#include "games/protocol/object_records.h"

namespace games {

enum class ServerCode : std::uint8_t {
  Parrive,
  Pcreate,
  Pupdate,
  Pfind,
  Pdelete,
  Popen,
  Pread,
  Pclose,
  Pcancel,
  Poffer,
  Pretract,
  Paccept,
  Preject,
  Plockin,
  Plockout,
  Pmessage,
  Psetparam,
  Pjoin,
  Pspectate,
  Pstart,
  Pplay,
  Pwatch,
  Pleave,
  Rarrived,
  Rcreate,
  Rupdate,
  Rfind,
  Rdelete,
  Ropen,
  Rread,
  Rclose,
  Roffer,
  Rretract,
  Rlockin,
  Rlockout,
  Raccept,
  Rreject,
  Rerror,
  Rmessage,
  Rleft,
  Rwatch,
  Rdisconnect,
  Lnewplayer,
  Lselect,
  Ldeselect,
  Lsetparam,
  Larrived,
  Lcancel,
  Lleft,
  Lstart,
  Lendplay,
  Lmessage,
  Rwithdrawn,
  Rnotify,
  Rretraction,
  Lplay,
  Rspectate,
  Rspectator,
  Rnotspectator,
  Pforumin,
  Rforumin,
  Farrived,
  Pforumout,
  Rforumout,
  Fleft,
  Pforumchat,
  Rforumchat,
  PmessageEx,
  RmessageEx,
  Rresultstr,
};

// The most bytes of records that one message carries.
inline constexpr std::size_t kMaxServerData = 1536;

// The type says which member of u counts.
struct ServerMessage {
  ServerCode type = ServerCode::Parrive;
  struct Members {
    PlayerRecord player;
    struct {
      FixedText<41> object;  // the name of the type
      std::string data;      // one record
    } obj;
    struct {
      std::int32_t fid = 0, seq = 0, size = 0;
      LineText name, filter;
    } open;
    struct {
      std::int32_t fid = 0, offset = 0, count = 0;  // offset and count: only in the request
      std::string data;                             // whole records
    } io;
    std::int32_t fid = 0;
    std::int32_t id = 0;
    struct {
      std::int32_t pid = 0;
      Nickname nick;
      LineText reason;
    } choice;
    struct {
      Nickname nick;
      LineText text;
    } msg;
    struct {
      Nickname fromnick, tonick;
      char msgtype = 0;
      LineText text;
    } msgEx;
    struct {
      std::int32_t pid = 0;
      ParameterText name, value;
    } param;
    struct {
      std::int32_t offer = 0, matchid = 0;
      LineText reason;
    } match;
    struct {
      std::int32_t id = 0;
      Nickname nick;
      LineText reason;
    } leave;
    struct {
      std::int32_t id = 0, status = 0;
      Nickname nick;
    } arrive;
    struct {
      char cmd = 0;  // the code of the refused request
      LineText reason;
    } error;
    struct {
      std::int32_t id = 0;
      Nickname from, to;
      LineText text;
    } chat;
  } u;

  explicit ServerMessage(ServerCode code) : type(code) {}
};

// Fails only when the data is longer than kMaxServerData.
[[nodiscard]] std::optional<std::string> EncodeServerMessage(const ServerMessage& message);
// Fails unless the bytes are exactly one message.
[[nodiscard]] std::optional<ServerMessage> DecodeServerMessage(std::string_view bytes);

// The same, in and out of an engine message of the kind A2W or W2A.
[[nodiscard]] std::optional<EngineMessage> PackRecord(MessageKind carrier, const ServerMessage& message);
[[nodiscard]] std::optional<ServerMessage> UnpackRecord(const EngineMessage& carrier);

}  // namespace games
