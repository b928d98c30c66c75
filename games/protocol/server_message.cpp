/*
 * Turns a server message into bytes and back, by way of a table that gives each code a layout.
 * Carry lists the fields of each layout once and both directions run through it, so they agree on
 * the order. Encoding puts the code in front and lets a FieldWriter add the fields; decoding takes
 * the code off first, because it picks the layout for the FieldReader. PackRecord and UnpackRecord
 * wrap the two for an engine message and add a length that is compared on arrival.
 */
#include "games/protocol/server_message.h"

#include <algorithm>
#include <utility>

#include "games/protocol/field_codec.h"

namespace games {
namespace {

// A layout stands for a list of fields, which Carry spells out. A request and its answer can share
// a member of u and still differ: after fid, kOpenRequest takes name and filter, kOpenAnswer seq
// and size.
enum Layout {
  kPlayer,
  kObj,
  kOpenRequest,
  kOpenAnswer,
  kCloseAnswer,
  kReadRequest,
  kReadAnswer,
  kFid,
  kId,
  kChoice,
  kShortChoice,
  kMsg,
  kMsgEx,
  kParam,
  kMatchOffer,
  kMatchPair,
  kMatchPlay,
  kMatchEnd,
  kLeave,
  kArrive,
  kError,
  kChat,
  kEmpty
};

using enum ServerCode;

// LayoutOf uses the code's number as the index, so each row must stand at the place its code has
// in ServerCode: Popen is 5 and has the sixth row.
constexpr std::pair<ServerCode, Layout> kLayouts[] = {
    {Parrive, kPlayer},
    {Pcreate, kObj},
    {Pupdate, kObj},
    {Pfind, kObj},
    {Pdelete, kObj},
    {Popen, kOpenRequest},
    {Pread, kReadRequest},
    {Pclose, kFid},
    {Pcancel, kId},
    {Poffer, kId},
    {Pretract, kId},
    {Paccept, kChoice},
    {Preject, kChoice},
    {Plockin, kId},
    {Plockout, kId},
    {Pmessage, kMsg},
    {Psetparam, kParam},
    {Pjoin, kMatchPair},
    {Pspectate, kId},
    {Pstart, kMatchOffer},
    {Pplay, kMatchPair},
    {Pwatch, kEmpty},
    {Pleave, kLeave},
    {Rarrived, kArrive},
    {Rcreate, kObj},
    {Rupdate, kObj},
    {Rfind, kObj},
    {Rdelete, kObj},
    {Ropen, kOpenAnswer},
    {Rread, kReadAnswer},
    {Rclose, kCloseAnswer},
    {Roffer, kShortChoice},
    {Rretract, kId},
    {Rlockin, kId},
    {Rlockout, kId},
    {Raccept, kChoice},
    {Rreject, kChoice},
    {Rerror, kError},
    {Rmessage, kMsg},
    {Rleft, kLeave},
    {Rwatch, kEmpty},
    {Rdisconnect, kLeave},
    {Lnewplayer, kArrive},
    {Lselect, kChoice},
    {Ldeselect, kChoice},
    {Lsetparam, kParam},
    {Larrived, kArrive},
    {Lcancel, kId},
    {Lleft, kLeave},
    {Lstart, kMatchPair},
    {Lendplay, kMatchEnd},
    {Lmessage, kMsg},
    {Rwithdrawn, kId},
    {Rnotify, kEmpty},
    {Rretraction, kShortChoice},
    {Lplay, kMatchPlay},
    {Rspectate, kId},
    {Rspectator, kShortChoice},
    {Rnotspectator, kShortChoice},
    {Pforumin, kId},
    {Rforumin, kId},
    {Farrived, kArrive},
    {Pforumout, kId},
    {Rforumout, kId},
    {Fleft, kLeave},
    {Pforumchat, kChat},
    {Rforumchat, kChat},
    {PmessageEx, kMsgEx},
    {RmessageEx, kMsgEx},
    {Rresultstr, kMsg},
};
// A row out of order, or a new code before Rresultstr without its row, stops the build. The count
// holds only while Rresultstr is the last code.
static_assert(std::ranges::is_sorted(kLayouts) && std::size(kLayouts) == std::size_t(Rresultstr) + 1);

// The code may come straight from a received byte, so a value past the table, such as 200, must be
// caught before it is used as an index. It counts as having no fields.
Layout LayoutOf(ServerCode code) {
  return std::size_t(code) < std::size(kLayouts) ? kLayouts[std::size_t(code)].second : kEmpty;
}

// Hands the message's fields, in the order in which they travel, to a FieldWriter or a FieldReader.
void Carry(auto& message, auto& fields) {
  // The message is const when encoding and writable when decoding; auto lets one switch serve
  // both. Members outside the layout aren't touched, so after an Rclose is decoded, size is still
  // 0.
  auto& u = message.u;
  switch (LayoutOf(message.type)) {
    case kPlayer:
      return fields(u.player);
    case kObj:
      return fields(u.obj.object, u.obj.data);
    case kOpenRequest:
      return fields(u.open.fid, u.open.name, u.open.filter);
    case kOpenAnswer:
      return fields(u.open.fid, u.open.seq, u.open.size);
    case kCloseAnswer:
      return fields(u.open.fid, u.open.seq);
    case kReadRequest:
      return fields(u.io.fid, u.io.offset, u.io.count);
    case kReadAnswer:
      return fields(u.io.fid, u.io.data);
    case kFid:
      return fields(u.fid);
    case kId:
      return fields(u.id);
    case kChoice:
      return fields(u.choice.pid, u.choice.nick, u.choice.reason);
    case kShortChoice:
      return fields(u.choice.pid, u.choice.nick);
    case kMsg:
      return fields(u.msg.nick, u.msg.text);
    case kMsgEx:
      return fields(u.msgEx.fromnick, u.msgEx.tonick, u.msgEx.msgtype, u.msgEx.text);
    case kParam:
      return fields(u.param.pid, u.param.name, u.param.value);
    case kMatchOffer:
      return fields(u.match.offer);
    case kMatchPair:
      return fields(u.match.offer, u.match.matchid);
    case kMatchPlay:
      return fields(u.match.offer, u.match.matchid, u.match.reason);
    case kMatchEnd:
      return fields(u.match.matchid, u.match.reason);
    case kLeave:
      return fields(u.leave.id, u.leave.nick, u.leave.reason);
    case kArrive:
      return fields(u.arrive.id, u.arrive.status, u.arrive.nick);
    case kError:
      return fields(u.error.cmd, u.error.reason);
    case kChat:
      return fields(u.chat.id, u.chat.from, u.chat.to, u.chat.text);
    case kEmpty:
      return;
  }
}

}  // namespace

std::optional<std::string> EncodeServerMessage(const ServerMessage& message) {
  std::string bytes(1, char(message.type));
  FieldWriter writer(bytes, kMaxServerData);
  Carry(message, writer);
  if (!writer.ok()) return std::nullopt;
  return bytes;
}

std::optional<ServerMessage> DecodeServerMessage(std::string_view bytes) {
  if (bytes.empty()) return std::nullopt;
  ServerMessage message{ServerCode(bytes[0])};
  FieldReader reader(bytes.substr(1), kMaxServerData);
  Carry(message, reader);
  // Bytes left over are refused too, so a code without fields, such as Rwatch, must come as a
  // single byte.
  if (!reader.ok() || !reader.rest().empty()) return std::nullopt;
  return message;
}

std::optional<EngineMessage> PackRecord(MessageKind carrier, const ServerMessage& message) {
  std::optional<std::string> bytes = EncodeServerMessage(message);
  if (!bytes) return std::nullopt;
  // The length goes along as a field of its own; for an Rwatch it is 1.
  return EngineMessage(carrier, *bytes, std::int32_t(bytes->size()));
}

std::optional<ServerMessage> UnpackRecord(const EngineMessage& carrier) {
  const std::string& bytes = carrier.Text(0);
  // The text must have the length that PackRecord noted, or it isn't decoded at all.
  if (carrier.Number(1) != std::int32_t(bytes.size())) return std::nullopt;
  return DecodeServerMessage(bytes);
}

}  // namespace games
