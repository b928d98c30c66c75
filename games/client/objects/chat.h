// Chat rooms, their lines, and pages.
#pragma once

#include "games/client/objects/server_object.h"
#include "outside/languages/english/client.h"

namespace games {

struct CTSChatRoom : ServerObjectOf<CTSChatRoom, RForumRecord> {
  static constexpr unsigned kName = text::kObjectChatRoom;
  static constexpr char kTemporary = 'T', kUser = 'U';

  std::int32_t id = 0;
  std::string name;
  std::string owner;
  char kind = kTemporary;
  std::int32_t visitor_limit = 0;
  std::int32_t visitors = 0;

  static auto Members(auto& o) { return std::tie(o.id, o.name, o.owner, o.kind, o.visitor_limit, o.visitors); }
};

enum class ChatKind {
  kNone,
  kMessage,   // a line of a locker room, or the answer to a page
  kRoomLine,  // a line of a chat room
};

struct CTSChatMsg : ServerObjectOf<CTSChatMsg, ChatRecord> {
  static constexpr unsigned kName = text::kObjectChatMessage;

  ChatKind kind = ChatKind::kNone;  // not in the record
  std::int32_t id = 0;              // of a room's line: the room
  std::int32_t proposal_id = 0;
  std::string nickname;
  std::string text;
  std::string addressee;  // not in the record

  static auto Members(auto& o) { return std::tie(o.id, o.proposal_id, o.nickname, o.text); }
};

struct CTSPagerMsg {
  std::string sender;
  std::string addressee;
  char kind = 0;  // one of pager_letter
  std::string text;
};

// How many users are online, and how many of them play.
struct CTSCensus : ServerObjectOf<CTSCensus, CensusRecord> {
  static constexpr unsigned kName = text::kObjectPlayerCount;

  std::int32_t first_count = 0, second_count = 0;

  static auto Members(auto& o) { return std::tie(o.first_count, o.second_count); }
};

}  // namespace games
