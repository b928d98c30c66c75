/*
 * Answers a client's requests to open, read and close a list. Open matches the path against the
 * directory table, lets a Query collect the records from the lobby as encoded strings, and stores
 * them under the handle that the client chose. Read then serves slices of that stored copy and
 * never asks the lobby again, so a handle must be opened before it is read. Close forgets the copy
 * and gives back its sequence number.
 */
#include "games/service/listings.h"

#include "games/protocol/directories.h"
#include "games/protocol/object_codec.h"
#include "games/service/names.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

constexpr int kHandles = 20;

using Records = std::vector<std::string>;

template <class Range>
Records Encoded(const Range& records) {
  Records encoded;
  for (const auto& record : records) encoded.push_back(EncodeObjectRecord(record));
  return encoded;
}

// Lives only while Open runs: it holds references and views of text that it doesn't own, so it
// must not outlast them. The records it returns own their text.
struct Query {
  Records Run(browser kind) const;

  UserRecord UserOf(const Visitor& visitor) const;
  std::vector<Visitor*> Who() const;
  Records Users(const std::vector<Visitor*>& visitors) const;
  Records UsersWithPlaces() const;
  Records Playing() const;
  Records Selected() const;
  Records Census() const;
  Records Members() const;
  Records Parameters() const;
  Records Chat() const;
  // Text that is no number becomes id 0, which no proposal has, so it is refused like an unknown
  // id.
  Proposal& Named() const { return lobby.board.Get(asker, IdOf(name)); }

  Lobby& lobby;
  const Visitor& asker;
  std::string_view name, filter;
};

Records Query::Run(browser kind) const {
  switch (kind) {
    case browser::kWho:
      return Users(Who());
    case browser::kWhoEx:
      return UsersWithPlaces();
    case browser::kPlaying:
      return Playing();
    case browser::kRoom:
      return Users(Named().room());
    case browser::kSelected:
      return Selected();
    case browser::kCensus:
      return Census();
    case browser::kForum:
    case browser::kRegistryForum:
      return Encoded(lobby.chat_rooms.List(filter));
    case browser::kForumWho:
      return Users(lobby.chat_rooms.VisitorsOf(IdOf(name)));
    case browser::kClub:
      return Encoded(lobby.clubs.List(filter));
    case browser::kClubMember:
      return Members();
    case browser::kParameter:
      return Parameters();
    case browser::kOffer:
      return Encoded(Named().Offers());
    case browser::kProposal:
      return Encoded(lobby.board.List(asker, filter));
    case browser::kChat:
      return Chat();
    default:
      return {};
  }
}

UserRecord Query::UserOf(const Visitor& visitor) const {
  const Proposal* room = lobby.board.FindRoomOf(visitor);
  return {visitor.id, visitor.nickname, visitor.Presence(),
          room ? room->StatusOf(visitor.nickname) : Proposal::kLooking};
}

std::vector<Visitor*> Query::Who() const {
  if (name.empty()) return lobby.roster.All();
  if (Visitor* visitor = lobby.roster.Find(name)) return {visitor};
  // A nickname that isn't on line gives an empty list, not a refusal.
  return {};
}

Records Query::Users(const std::vector<Visitor*>& visitors) const {
  Records records;
  for (const Visitor* visitor : visitors) records.push_back(EncodeObjectRecord(UserOf(*visitor)));
  return records;
}

Records Query::UsersWithPlaces() const {
  Records records;
  for (const Visitor* visitor : Who()) {
    User2Record user{UserOf(*visitor)};
    // A locker room goes before a chat room when a visitor has both; with neither, the place keeps
    // its defaults.
    if (const Proposal* room = lobby.board.FindRoomOf(*visitor))
      user = {user.user, visitor->locker_room, room->details().game};
    else if (visitor->chat_room)
      user = {user.user, visitor->chat_room, lobby.chat_rooms.Find({.id = visitor->chat_room}).name};
    records.push_back(EncodeObjectRecord(user));
  }
  return records;
}

Records Query::Playing() const {
  std::vector<Visitor*> visitors = name.empty() ? lobby.roster.All() : Named().room();
  std::erase_if(visitors, [](const Visitor* visitor) { return !visitor->playing; });
  return Users(visitors);
}

Records Query::Selected() const {
  std::vector<UserRecord> users;
  for (const OfferRecord& offer : Named().Offers())
    if (offer.status == Proposal::kAccepted) users.push_back({offer.id, offer.nickname, offer.presence, offer.status});
  return Encoded(users);
}

Records Query::Census() const {
  return {EncodeObjectRecord(CensusRecord{int(lobby.roster.All().size()),
                                          int(std::ranges::count(lobby.roster.All(), true, &Visitor::playing))})};
}

Records Query::Members() const {
  // The club can stand in the path or in the filter; the path wins.
  const std::string_view club = name.empty() ? filter : name;
  std::vector<ClubMemberRecord> members;
  for (const std::string& nickname : lobby.clubs.MembersOf(club))
    members.push_back({lobby.players.IdOf(nickname), club, nickname});
  return Encoded(members);
}

Records Query::Parameters() const {
  if (name == "proposal") return Encoded(lobby.board.Get(asker, IdOf(filter)).parameters());
  const std::vector<std::string> fields = SplitAtCommas(filter);
  Require(name == "game" && fields.size() == 2, reason::kNotUnderstood);
  const GameRules* game = lobby.settings.FindGame(fields.front());
  const GameRules::Parameter* parameter = game ? game->FindParameter(fields.back()) : nullptr;
  // An unknown game leaves the parameter null as well, so both mistakes get the same refusal.
  Require(parameter, reason::kBadParameter);
  std::vector<ParameterRecord> choices;
  for (const ParameterText& value : parameter->values) choices.push_back({0, 0, parameter->name, value});
  return Encoded(choices);
}

Records Query::Chat() const {
  const std::vector<std::string> fields = SplitAtCommas(filter);
  Require(fields.size() == 2, reason::kNotUnderstood);
  Records lines = Encoded(lobby.board.Get(asker, IdOf(fields.front())).chat());
  // With the filter "12,50" this keeps the first 50 lines of proposal 12. Without the minimum, a
  // shorter chat would be padded with empty records.
  lines.resize(std::min(lines.size(), std::size_t(IdOf(fields.back()))));
  return lines;
}

}  // namespace

ServerMessage Listings::Open(Lobby& lobby, const Visitor& asker, const ServerMessage& request) {
  const int handle = request.u.open.fid;
  Require(handle >= 0 && handle < kHandles, reason::kNotUnderstood);
  const std::string_view path = request.u.open.name;
  // The character after the match must be a slash or the end, or "whoex" would be taken for "who".
  const auto directory = std::ranges::find_if(kDirectories, [path](const Directory& known) {
    return path.starts_with(known.path) && (path.size() == known.path.size() || path[known.path.size()] == '/');
  });
  Require(directory != kDirectories.end(), reason::kNotOffered);

  // For "who/ann" the name starts at 4 and is "ann". For plain "who" the minimum gives 3, the end,
  // and so an empty name; substr would throw at 4.
  const Query query{lobby, asker, path.substr(std::min(path.size(), directory->path.size() + 1)),
                    request.u.open.filter};
  // The place in the table is the browser value, so the table must keep the order of that enum. A
  // refusal in here leaves the list that the handle had before.
  Records records = query.Run(browser(directory - kDirectories.begin()));
  ServerMessage answer(ServerCode::Ropen);
  answer.u.open = {handle, ++last_sequence_, int(records.size())};
  // The answer has counted the records before they are moved away here. A handle that is open
  // already gets the new list in place of the old.
  open_[handle] = {last_sequence_, directory->offset_step, std::move(records)};
  return answer;
}

ServerMessage Listings::Read(const ServerMessage& request) const {
  const auto& [handle, offset, count, unused] = request.u.io;
  Require(open_.contains(handle) && offset >= 0 && count >= 0, reason::kNotUnderstood);
  const Listing& listing = open_.at(handle);
  const std::size_t room = std::min(std::size_t(count), kMaxServerData);
  ServerMessage answer(ServerCode::Rread);
  answer.u.io.fid = handle;
  std::string& data = answer.u.io.data;
  // With a step of 100, offset 200 starts at record 2, and one past the end gives no data. Records
  // are never split: the loop stops before the first that doesn't fit. The step must not be 0.
  for (auto index = std::size_t(offset / listing.offset_step);
       index < listing.records.size() && data.size() + listing.records[index].size() <= room; ++index)
    data += listing.records[index];
  return answer;
}

// A handle that isn't open is answered too, since a client closes one whose opening was refused.
ServerMessage Listings::Close(int handle) {
  const auto listing = open_.extract(handle);
  ServerMessage answer(ServerCode::Rclose);
  // Sequences start at 1, so 0 tells that nothing was open.
  answer.u.open = {handle, listing ? listing.mapped().sequence : 0};
  return answer;
}

}  // namespace games::service
