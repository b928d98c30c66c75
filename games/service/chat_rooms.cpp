/*
 * Keeps the rooms in a map by id and moves visitors between them. A visitor is in one room at
 * most, and this is recorded twice, in the room's list and in the visitor's chat_room, so Enter
 * and Remove change both together. Requests make their checks with Require before they change
 * anything. The lists hold plain pointers, so LogOut has to come before a visitor is destroyed.
 */
#include "games/service/chat_rooms.h"

#include <utility>

#include "games/service/names.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

constexpr char kOfficial = 'P', kPlayers = 'T', kModerated = 'U';
constexpr std::string_view kOfficialRoom = "The Lounge";
constexpr int kOfficialLimit = 100, kLeastLimit = 2, kMostLimit = 25;
constexpr std::size_t kMostRooms = 1000;
constexpr int kMostOfOnePlayer = 10;

bool Matches(std::string_view text, std::string_view wanted) {
  // An empty field or kAnything accepts every text. Otherwise the wanted text may stand anywhere
  // in it, in upper or lower case.
  return wanted.empty() || wanted == kAnything || !std::ranges::search(text, wanted, {}, ToLower, ToLower).empty();
}

}  // namespace

RForumRecord ChatRooms::Room::Record() const {
  RForumRecord record = details;
  record.visitors = int(visitors.size());
  return record;
}

void ChatRooms::Room::Tell(const ServerMessage& message) const {
  for (const Visitor* visitor : visitors) visitor->Send(message);
}

ChatRooms::ChatRooms() {
  // The first id is 1, which leaves 0 free to mean "in no room" and, in a key, "search by name".
  const int id = ++last_id_;
  rooms_[id].details = {id, kOfficialRoom, kServiceName, kOfficial, kOfficialLimit};
}

const ChatRooms::Room* ChatRooms::Locate(const RForumRecord& key) const {
  // A key with an id is looked up by that alone, and its name is ignored.
  for (const auto& [id, room] : rooms_)
    if (key.id ? key.id == id : IsSameName(key.name, room.details.name)) return &room;
  return nullptr;
}

RForumRecord ChatRooms::Create(const Visitor& owner, const RForumRecord& details) {
  Require(IsValidName(details.name), reason::kBadName);
  Require(!Locate({.name = details.name}), reason::kNameTaken);
  Require(details.visitorLimit >= kLeastLimit && details.visitorLimit <= kMostLimit, reason::kBadVisitorLimit);
  const auto is_owners = [&](const auto& entry) { return entry.second.details.owner == owner.nickname; };
  Require(std::ranges::count_if(rooms_, is_owners) < kMostOfOnePlayer, reason::kTooManyOfYours);
  Require(rooms_.size() < kMostRooms, reason::kFull);
  const int id = ++last_id_;
  // Of the kinds asked for only 'U' is kept. Any other, even 'P', becomes 'T', so a player can't
  // open a room that Remove would spare when it is empty.
  const char kind = details.kind == kModerated ? kModerated : kPlayers;
  return rooms_[id].details = {id, details.name, owner.nickname, kind, details.visitorLimit};
}

RForumRecord ChatRooms::Find(const RForumRecord& key) const {
  const Room* room = Locate(key);
  Require(room, reason::kNoSuchChatRoom);
  return room->Record();
}

std::vector<RForumRecord> ChatRooms::List(std::string_view filter) const {
  enum Field { kKind, kName, kModerator, kFields };
  std::vector<std::string> wanted = SplitAtCommas(filter);
  // Missing fields accept everything and surplus ones are cut off: "T,chess" finds players' rooms
  // with "chess" in the name, whoever owns them.
  wanted.resize(kFields, std::string(kAnything));
  std::vector<RForumRecord> found;
  for (const auto& [id, room] : rooms_) {
    // Rooms of kind 'U' are found as 'T', but their records keep the 'U'.
    const std::string kind(1, room.details.kind == kOfficial ? kOfficial : kPlayers);
    if (Matches(kind, wanted[kKind]) && Matches(room.details.name, wanted[kName]) &&
        Matches(room.details.owner, wanted[kModerator]))
      found.push_back(room.Record());
  }
  return found;
}

std::vector<Visitor*> ChatRooms::VisitorsOf(int id) const {
  return rooms_.contains(id) ? rooms_.at(id).visitors : std::vector<Visitor*>{};
}

void ChatRooms::Enter(Visitor& visitor, int id) {
  Require(rooms_.contains(id), reason::kNoSuchChatRoom);
  Room& room = rooms_.at(id);
  // For a visitor who is already inside, the limit and the move are skipped, but the messages
  // below are sent again.
  if (visitor.chat_room != id) {
    // This comes before Remove, so that a visitor whom a full room turns away stays in the old
    // one.
    Require(std::ssize(room.visitors) < room.details.visitorLimit, reason::kChatRoomFull);
    // This may erase the room that is left. The reference to the new one stays valid, as erasing
    // from a map doesn't move its other entries.
    Remove(visitor);
    room.visitors.push_back(&visitor);
    visitor.chat_room = id;
  }
  visitor.Send(MessageWithId(ServerCode::Rforumin, id));
  room.Tell(visitor.Arrival(ServerCode::Farrived, id));
}

void ChatRooms::Leave(Visitor& visitor, int id) {
  Require(id && visitor.chat_room == id, reason::kNotInChatRoom);
  Remove(visitor);
  // Remove has already taken the visitor off the list, so the room's message didn't reach them.
  visitor.Send(visitor.Departure(ServerCode::Fleft, id));
  visitor.Send(MessageWithId(ServerCode::Rforumout, id));
}

// Tells only those who stay.
void ChatRooms::Remove(Visitor& visitor) {
  const int id = std::exchange(visitor.chat_room, 0);
  if (!id) return;
  Room& room = rooms_.at(id);
  std::erase(room.visitors, &visitor);
  room.Tell(visitor.Departure(ServerCode::Fleft, id));
  // This has to be the last step, since room refers to the entry that is erased.
  if (room.visitors.empty() && room.details.kind != kOfficial) rooms_.erase(id);
}

void ChatRooms::Chat(const Visitor& visitor, const ServerMessage& request) {
  const int id = request.u.chat.id;
  Require(id && visitor.chat_room == id, reason::kNotInChatRoom);
  ServerMessage line(ServerCode::Rforumchat);
  line.u.chat = {id, visitor.nickname, request.u.chat.to, request.u.chat.text};
  rooms_.at(id).Tell(line);
}

void ChatRooms::LogOut(Visitor& visitor) {
  Remove(visitor);
  // Rooms that were opened and never entered.
  std::erase_if(rooms_, [&](const auto& entry) {
    return entry.second.visitors.empty() && entry.second.details.owner == visitor.nickname;
  });
}

}  // namespace games::service
