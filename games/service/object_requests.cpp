/*
 * Carries out a request to create, find, update or delete one object and answers with the
 * resulting record. AnswerObjectRequest decodes the record with RecordOf, and Perform hands it to
 * the visitor for that request, where the record's type picks the overload. The overloads work on
 * the lobby's parts or on the asker. A refusal leaves as an exception, so no answer is returned.
 * HasPassword decodes a request in the same way but changes nothing.
 */
#include "games/service/object_requests.h"

#include "games/protocol/object_codec.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

// Each of the four requests is a visitor of the record, with one overload for each type that it takes.
struct Request {
  // Catches the record types that a request doesn't take. A plain overload for the exact type is
  // preferred to this template.
  template <class Record>
  ObjectRecord operator()(const Record&) const {
    throw Refusal{reason::kNotOffered};
  }

  Proposal& ProposalOf(int id) const { return lobby.board.Get(asker, id); }
  void RequireOwn(std::string_view nickname) const {
    Require(core::EqualsNoCase(nickname, asker.nickname), reason::kNotYours);
  }
  const GameAttrRecord& GameOf(std::string_view name) const {
    const GameRules* game = lobby.settings.FindGame(name);
    Require(game, reason::kNoSuchGame);
    return game->attributes;
  }
  // GameOf is called just for its refusal of an unknown game. The id and nickname come from the
  // asker, and the two flags go back as they were sent.
  GamePlayerRecord Registration(const GamePlayerRecord& key) const {
    RequireOwn(key.nickname);
    GameOf(key.game);
    return {asker.id, asker.nickname, key.game, key.firstFlag, key.secondFlag};
  }

  Lobby& lobby;
  Visitor& asker;
};

// The using line matters in all four: without it the overloads here would hide the template, and
// std::visit wouldn't compile for the other record types.
struct Create : Request {
  using Request::operator();
  ObjectRecord operator()(const ProposalRecord& record) const { return lobby.board.Create(asker, record); }
  ObjectRecord operator()(const OfferRecord& record) const { return ProposalOf(record.proposalId).AddOffer(asker); }
  ObjectRecord operator()(const RForumRecord& record) const { return lobby.chat_rooms.Create(asker, record); }
  ObjectRecord operator()(const ClubRecord& record) const { return lobby.clubs.Create(asker.nickname, record); }
  ObjectRecord operator()(const ClubMemberRecord& record) const { return lobby.clubs.Join(asker.nickname, record); }
  ObjectRecord operator()(const ChatRecord& record) const {
    return ProposalOf(record.proposalId).RecordChat(asker, record.text);
  }
  ObjectRecord operator()(const GamePlayerRecord& record) const {
    // Comes before the insert, so a refused registration isn't kept.
    const GamePlayerRecord registration = Registration(record);
    asker.games.insert(record.game.Text());
    return registration;
  }
  // The service can't ring anybody, so it tells the operator.
  ObjectRecord operator()(const CallbackRecord& record) const {
    lobby.log(asker.nickname.Text() + " can be rung back for " + std::to_string(record.minutes) + " minutes");
    return CallbackRecord{asker.id, asker.nickname, record.minutes};
  }
};

struct Find : Request {
  using Request::operator();
  ObjectRecord operator()(const ProposalRecord& key) const { return ProposalOf(key.id).Record(asker); }
  ObjectRecord operator()(const OfferRecord& key) const { return ProposalOf(key.proposalId).FindOffer(key.nickname); }
  ObjectRecord operator()(const RForumRecord& key) const { return lobby.chat_rooms.Find(key); }
  ObjectRecord operator()(const ClubRecord& key) const { return lobby.clubs.Find(key); }
  ObjectRecord operator()(const GameAttrRecord& key) const { return GameOf(key.game); }
  ObjectRecord operator()(const ParameterRecord& key) const {
    return ProposalOf(key.proposalId).FindParameter(key.name);
  }
  // Clients put the player's nickname where the record has the game.
  ObjectRecord operator()(const InstancePlayerRecord& key) const {
    return ProposalOf(key.proposalId).FindResult(key.game);
  }
  ObjectRecord operator()(const GamePlayerRecord& key) const {
    // Registrations are kept in the visitor, so players can find just their own.
    Require(asker.games.contains(key.game.View()), reason::kNotFound);
    return Registration(key);
  }
  ObjectRecord operator()(const SysVarRecord& key) const {
    // Only a client that can show its player's own time asks for this. From now on its dates are in UTC.
    if (key.name == std::string_view("UTC_DATES")) {
      // NoticeBoard::Create reads the times of this visitor's proposals by this clock.
      asker.clock = Clock::kUtc;
      return SysVarRecord{key.name, "Y"};
    }
    Require(key.name == std::string_view("USER_FORUM"), reason::kNotFound);
    return SysVarRecord{key.name, "Y"};
  }
};

struct Update : Request {
  using Request::operator();
  ObjectRecord operator()(const PlayerRecord& record) const { return lobby.players.Update(asker.nickname, record); }
  ObjectRecord operator()(const ClubRecord& record) const { return lobby.clubs.Update(asker.nickname, record); }
  // Of the record sent, just the id and the status count; changes to other fields are ignored.
  ObjectRecord operator()(const ProposalRecord& record) const {
    ProposalOf(record.id).SetStatus(asker, record.status);
    return ProposalOf(record.id).Record(asker);
  }
  ObjectRecord operator()(const OfferRecord& record) const {
    return ProposalOf(record.proposalId).DecideOffer(asker, record.nickname, record.status);
  }
  ObjectRecord operator()(const ParameterRecord& record) const {
    return ProposalOf(record.proposalId).ChangeParameter(asker, record.name, record.value);
  }
  ObjectRecord operator()(const InstancePlayerRecord& record) const {
    const InstancePlayerRecord stored = ProposalOf(record.proposalId).StoreResult(asker, record);
    // Logged after storing, so a result that is refused leaves no line.
    lobby.log(asker.nickname.Text() + " reports for game " + std::to_string(stored.proposalId) + ": " +
              stored.result.Text());
    return stored;
  }
  // Nothing here depends on the kind of client, so it isn't kept.
  ObjectRecord operator()(RClientInfRecord record) const {
    RequireOwn(record.nickname);
    record.id = asker.id;
    return record;
  }
};

struct Delete : Request {
  using Request::operator();
  ObjectRecord operator()(const ClubMemberRecord& key) const { return lobby.clubs.Leave(asker.nickname, key); }
  ObjectRecord operator()(const OfferRecord& key) const {
    // RemoveOffer takes just the asker, so without this check a key with another nickname would
    // remove the asker's own offer.
    RequireOwn(key.nickname);
    return ProposalOf(key.proposalId).RemoveOffer(asker);
  }
  ObjectRecord operator()(const GamePlayerRecord& key) const {
    RequireOwn(key.nickname);
    asker.games.erase(key.game.Text());
    return key;
  }
  ObjectRecord operator()(const ProposalRecord& key) const {
    // SetStatus is told who asks and comes first: if it refuses, Withdraw isn't reached. Nothing
    // is erased from the board here, so the reference still holds for Record.
    Proposal& proposal = ProposalOf(key.id);
    proposal.SetStatus(asker, Proposal::kWithdrawn);
    proposal.Withdraw();
    return proposal.Record(asker);
  }
};

ObjectRecord Perform(Lobby& lobby, Visitor* visitor, ServerCode code, const ObjectRecord& record) {
  // Creating and finding a player work without a login, so they are handled before the visitor is
  // required. Updating a player needs a login, and deleting one ends in the template's refusal
  // even with it.
  if (const auto* player = std::get_if<PlayerRecord>(&record)) {
    if (code == ServerCode::Pcreate) return lobby.players.Create(*player);
    if (code == ServerCode::Pfind) return lobby.players.Find(*player);
  }
  Require(visitor, reason::kLogInFirst);
  const Request request{lobby, *visitor};
  switch (code) {
    case ServerCode::Pcreate:
      return std::visit(Create{request}, record);
    case ServerCode::Pfind:
      return std::visit(Find{request}, record);
    case ServerCode::Pupdate:
      return std::visit(Update{request}, record);
    // Any code but the first three is treated as a delete, so callers must pass one of the four.
    default:
      return std::visit(Delete{request}, record);
  }
}

// Decoding moves bytes past what it has read. Anything left over makes the request invalid, as do
// an unknown type and data that can't be decoded.
std::optional<ObjectRecord> RecordOf(const ServerMessage& request) {
  const std::optional<dbfile> type = FindObjectTypeByName(request.u.obj.object);
  std::string_view bytes = request.u.obj.data;
  const std::optional<ObjectRecord> record = type ? DecodeObjectRecord(*type, bytes) : std::nullopt;
  return bytes.empty() ? record : std::nullopt;
}

}  // namespace

bool HasPassword(const ServerMessage& request) {
  if (request.type == ServerCode::Parrive) return !request.u.player.password.empty();
  // Relies on the four requests having consecutive codes, from Pcreate to Pdelete.
  if (request.type < ServerCode::Pcreate || request.type > ServerCode::Pdelete) return false;
  const std::optional<ObjectRecord> record = RecordOf(request);
  // A request that can't be decoded counts as one without a password; refusing it is left to
  // AnswerObjectRequest.
  const auto* player = record ? std::get_if<PlayerRecord>(&*record) : nullptr;
  return player && !(player->password.empty() && player->parentalPassword.empty());
}

ServerMessage AnswerObjectRequest(Lobby& lobby, Visitor* visitor, const ServerMessage& request) {
  const std::optional<ObjectRecord> record = RecordOf(request);
  Require(record.has_value(), reason::kNotUnderstood);

  // The four answers are numbered in the order of the four requests.
  ServerMessage answer(ServerCode(int(ServerCode::Rcreate) + int(request.type) - int(ServerCode::Pcreate)));
  answer.u.obj = {request.u.obj.object, EncodeObjectRecord(Perform(lobby, visitor, request.type, *record))};
  return answer;
}

}  // namespace games::service
