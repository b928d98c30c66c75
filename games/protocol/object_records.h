// The objects that the games service keeps. A record travels as its fields in the order that Fields() lists them, with
// nothing between them (see object_codec.h).
#pragma once

#include <array>
#include <cstdint>
#include <tuple>
#include <variant>

#include "games/protocol/fixed_text.h"

namespace games {

// The object types. The numbers are also the indexes of ObjectRecord's alternatives.
enum class dbfile : std::int32_t {
  // The numbers count up from 0 without being written out, so a type inserted in the middle
  // renumbers all that follow. A new type needs the same place here, in ObjectRecord and in the
  // codec's kTypeNames: kClub is 3, ClubRecord is alternative 3, and "club" is name 3. Two types
  // swapped in just one of the lists would still compile.
  kCallback,
  kCensus,
  kChat,
  kClub,
  kClubMember,
  kEcho,
  kEuro96Parameter,
  kGameAttr,
  kGamePlayer,
  kInstance,
  kInstancePlayer,
  kKnDraw,
  kKnEntrant,
  kKnockout,
  kLadder,
  kLaEntrant,
  kLeague,
  kLeEntrant,
  kLogEvent,
  kOffer,
  kParameter,
  kProposal,
  kRGame,
  kPlayer,
  kSpectating,
  kSysVar,
  kUser,
  kRForum,
  kUrPlayer,
  kRClientInf,
  kUser2,
  kLogEvent2,
};

// A player's request to be rung back.
struct CallbackRecord {
  // With id 1, nickname Ann and 30 minutes the record is 12 bytes: 00 00 00 01, then 00 04 41 6E
  // 6E 00, then 00 1E.
  std::int32_t id = 0;
  Nickname nickname{};
  std::int16_t minutes = 0;  // how long the player is available
  // The order in the tie sets the bytes, not the order of the declarations. Since r is auto&, one
  // list serves both the writer, with a const record, and the reader, which fills the members
  // through the references.
  static auto Fields(auto& r) { return std::tie(r.id, r.nickname, r.minutes); }
};

// Has no id and no text, so it is 8 bytes long whatever it holds.
struct CensusRecord {
  std::int32_t firstCount = 0;
  std::int32_t secondCount = 0;
  static auto Fields(auto& r) { return std::tie(r.firstCount, r.secondCount); }
};

// A line that was said in a locker room.
struct ChatRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  Nickname nickname{};
  // Holds 80 characters. A LineText can have 127, and the rest is cut on assignment.
  FixedText<81> text{};
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.nickname, r.text); }
};

struct ClubRecord {
  std::int32_t id = 0;
  LongName name{};
  char kind = 0;
  Nickname owner{};
  FixedText<101> description{};
  Password password{};
  static auto Fields(auto& r) { return std::tie(r.id, r.name, r.kind, r.owner, r.description, r.password); }
};

// Names its club by text and not by the club's id.
struct ClubMemberRecord {
  std::int32_t id = 0;
  LongName club{};
  Nickname nickname{};
  static auto Fields(auto& r) { return std::tie(r.id, r.club, r.nickname); }
};

struct EchoRecord {
  std::int32_t id = 0;
  // Holds 128 characters, one more than a LineText, so even the longest of those fits.
  FixedText<129> text{};
  static auto Fields(auto& r) { return std::tie(r.id, r.text); }
};

// A ParameterRecord with a nickname after it. The first four fields have the same layout in both.
struct Euro96ParameterRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  ParameterText name{};
  ParameterText value{};
  Nickname nickname{};
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.name, r.value, r.nickname); }
};

// Found by its game.
struct GameAttrRecord {
  // Comes first in place of an id, so code for all records can't take the first four bytes for
  // one.
  GameName game{};
  LongName title{};
  std::int32_t minPlayers = 0;
  std::int32_t maxPlayers = 0;
  // Starts as a zero byte, which is neither letter, so it has to be set before the record means
  // anything.
  char joinWhileRunning = 0;  // 'Y' or 'N'
  static auto Fields(auto& r) { return std::tie(r.game, r.title, r.minPlayers, r.maxPlayers, r.joinWhileRunning); }
};

// A player's registration for a game.
struct GamePlayerRecord {
  std::int32_t id = 0;
  Nickname nickname{};
  GameName game{};
  std::int16_t firstFlag = 0;
  std::int16_t secondFlag = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.nickname, r.game, r.firstFlag, r.secondFlag); }
};

struct InstanceRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  char status = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.status); }
};

// The result of a game, as one of its players reports it.
struct InstancePlayerRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  // Wider than GameName: a GameName fits in here, but on the way back a text is cut to 15
  // characters.
  FixedText<21> game{};
  FixedText<256> result{};
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.game, r.result); }
};

// A match in the draw of a knockout.
struct KnDrawRecord {
  std::int32_t id = 0;
  LongName knockout{};
  std::int16_t round = 0;
  std::int16_t match = 0;
  Nickname firstPlayer{};
  Nickname secondPlayer{};
  // Holds 10 characters, far fewer than the 255 of InstancePlayerRecord's result.
  FixedText<11> result{};
  static auto Fields(auto& r) {
    return std::tie(r.id, r.knockout, r.round, r.match, r.firstPlayer, r.secondPlayer, r.result);
  }
};

// Has the same layout as ClubMemberRecord. The bytes of one decode as the other without an error,
// so the type sent along with them has to be right.
struct KnEntrantRecord {
  std::int32_t id = 0;
  LongName knockout{};
  Nickname nickname{};
  static auto Fields(auto& r) { return std::tie(r.id, r.knockout, r.nickname); }
};

struct KnockoutRecord {
  std::int32_t id = 0;
  LongName name{};
  char kind = 0;
  Nickname owner{};
  GameName game{};
  FixedText<101> description{};
  LongName club{};
  std::int16_t entrants = 0;
  // Has room for 8 characters. The reader is stricter than an assignment: a longer date from the
  // line isn't cut but fails the whole record.
  FixedText<9> date{};
  std::int16_t round = 0;
  static auto Fields(auto& r) {
    return std::tie(r.id, r.name, r.kind, r.owner, r.game, r.description, r.club, r.entrants, r.date, r.round);
  }
};

struct LadderRecord {
  std::int32_t id = 0;
  // Holds 20 characters, while knockouts and leagues have names of up to 40. LaEntrantRecord names
  // its ladder with a LongName, so a ladder's name always fits there.
  FixedText<21> name{};
  char kind = 0;
  Nickname owner{};
  GameName game{};
  FixedText<101> description{};
  LongName club{};
  // Travels as 8 bytes with no count in front, so a change of the size changes the record's
  // layout.
  std::array<std::int16_t, 4> rules{};
  static auto Fields(auto& r) {
    return std::tie(r.id, r.name, r.kind, r.owner, r.game, r.description, r.club, r.rules);
  }
};

struct LaEntrantRecord {
  std::int32_t id = 0;
  LongName ladder{};
  Nickname nickname{};
  std::int16_t rung = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.ladder, r.nickname, r.rung); }
};

struct LeagueRecord {
  std::int32_t id = 0;
  LongName name{};
  char kind = 0;
  Nickname owner{};
  GameName game{};
  FixedText<101> description{};
  LongName club{};
  // The two arrays take 12 and 4 bytes and stand on either side of the date, whose length varies.
  // The place of progress in the bytes is therefore known only after the date has been read.
  std::array<std::int16_t, 6> rules{};
  FixedText<9> date{};
  std::array<std::int16_t, 2> progress{};
  static auto Fields(auto& r) {
    return std::tie(r.id, r.name, r.kind, r.owner, r.game, r.description, r.club, r.rules, r.date, r.progress);
  }
};

struct LeEntrantRecord {
  std::int32_t id = 0;
  LongName league{};
  Nickname nickname{};
  // Five numbers in 10 bytes, the last of the record.
  std::array<std::int16_t, 5> scores{};
  static auto Fields(auto& r) { return std::tie(r.id, r.league, r.nickname, r.scores); }
};

struct LogEventRecord {
  // LogEvent2Record begins with this record, so a field added here moves the fields there as well.
  std::int32_t id = 0;
  Nickname nickname{};
  char kind = 0;
  FixedText<101> text{};
  std::int32_t value = 0;
  FixedText<9> date{};
  static auto Fields(auto& r) { return std::tie(r.id, r.nickname, r.kind, r.text, r.value, r.date); }
};

// A player's challenge on a proposal.
struct OfferRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  Nickname nickname{};
  char kind = 0;
  // Starts as a zero byte, which is none of the three, and the codec passes on any value
  // unchecked.
  char status = 0;  // 'P' pending, 'A' accepted, 'R' rejected
  char presence = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.nickname, r.kind, r.status, r.presence); }
};

// A parameter of a proposal's game.
struct ParameterRecord {
  std::int32_t id = 0;
  std::int32_t proposalId = 0;
  ParameterText name{};
  // Values travel as text, numbers too, and have at most 15 characters.
  ParameterText value{};
  static auto Fields(auto& r) { return std::tie(r.id, r.proposalId, r.name, r.value); }
};

// A game that a player proposes on the notice board.
struct ProposalRecord {
  std::int32_t id = 0;
  Nickname proposer{};
  GameName game{};
  LongName club{};
  Nickname opponent{};
  std::int16_t places = 0;  // how many more players it can take
  // The codec doesn't check that the lowest is below the highest, or that places isn't negative.
  std::int16_t lowestSkill = 0;
  std::int16_t highestSkill = 0;
  // The three texts are fields of their own, each with its own length and zero. An empty one still
  // takes 3 bytes.
  LongName serverText{};
  LongName secondServerText{};
  LongName thirdServerText{};
  // Holds 17 characters.
  FixedText<18> time{};
  char status = 0;
  char presence = 0;           // the proposer's
  char type = 0;               // the game kind for tsPlay and tsJoin
  std::int16_t playValue = 0;  // for tsStartplay
  std::int16_t spareValue = 0;
  char spareLetter = 0;
  static auto Fields(auto& r) {
    return std::tie(r.id, r.proposer, r.game, r.club, r.opponent, r.places, r.lowestSkill, r.highestSkill, r.serverText,
                    r.secondServerText, r.thirdServerText, r.time, r.status, r.presence, r.type, r.playValue,
                    r.spareValue, r.spareLetter);
  }
};

struct RGameRecord {
  std::int32_t id = 0;
  LongName title{};
  GameName game{};
  FixedText<11> version{};
  char firstFlag = 0;
  char secondFlag = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.title, r.game, r.version, r.firstFlag, r.secondFlag); }
};

// What the service knows of a player. A player also logs in with it.
struct PlayerRecord {
  // With all texts empty the record takes 53 bytes: 8 for the two numbers, 3 for the single
  // letters and 3 for each of the 14 texts. With all of them full it takes 596, which is well
  // within one multiplexer payload.
  std::int32_t id = 0;
  Nickname nickname{};
  Password password{};
  Password parentalPassword{};
  char suspect = 0;
  char blacklisted = 0;
  FixedText<29> firstname{};
  FixedText<57> lastname{};
  FixedText<36> address1{};
  FixedText<36> address2{};
  FixedText<36> address3{};
  FixedText<36> address4{};
  FixedText<9> postcode{};
  FixedText<201> cv{};
  FixedText<16> callbacknumber{};
  // Neither letter until it is set, since it starts as a zero byte.
  char sendmarketing = 0;  // 'Y' or 'N'
  FixedText<21> phone{};
  FixedText<41> email{};
  std::int32_t machid = 0;
  static auto Fields(auto& r) {
    return std::tie(r.id, r.nickname, r.password, r.parentalPassword, r.suspect, r.blacklisted, r.firstname, r.lastname,
                    r.address1, r.address2, r.address3, r.address4, r.postcode, r.cv, r.callbacknumber, r.sendmarketing,
                    r.phone, r.email, r.machid);
  }
};

struct SpectatingRecord {
  // The game takes the place of an id here, as in GameAttrRecord.
  GameName game{};
  std::int32_t count = 0;
  static auto Fields(auto& r) { return std::tie(r.game, r.count); }
};

// Has no id either. Both fields are texts of up to 40 characters.
struct SysVarRecord {
  FixedText<41> name{};
  FixedText<41> value{};
  static auto Fields(auto& r) { return std::tie(r.name, r.value); }
};

// A player as the lists of a room show one.
struct UserRecord {
  // User2Record starts with these fields, so a change here alters both layouts.
  std::int32_t id = 0;
  Nickname nickname{};
  char presence = 0;
  char status = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.nickname, r.presence, r.status); }
};

// A chat room.
struct RForumRecord {
  std::int32_t id = 0;
  LongName name{};
  Nickname owner{};
  char kind = 0;
  std::int32_t visitorLimit = 0;
  std::int32_t visitors = 0;
  static auto Fields(auto& r) { return std::tie(r.id, r.name, r.owner, r.kind, r.visitorLimit, r.visitors); }
};

struct UrPlayerRecord {
  // A record inside a record travels as its bare fields, with no length or mark around it. The
  // bytes therefore begin exactly like a PlayerRecord, and only the type tells a reader that more
  // follows.
  PlayerRecord player{};
  FixedText<65> chapIdentity{};
  // A text of at most one character, not a char: it takes 3 bytes when empty and 4 when set,
  // against 1 for the flags of PlayerRecord.
  FixedText<2> flag{};
  FixedText<33> settings{};
  FixedText<33> clientType{};
  FixedText<128> spare{};
  static auto Fields(auto& r) { return std::tie(r.player, r.chapIdentity, r.flag, r.settings, r.clientType, r.spare); }
};

// What a client says about itself after the login.
struct RClientInfRecord {
  std::int32_t id = 0;
  Nickname nickname{};
  // From here on the fields have the same widths as in UrPlayerRecord, so they can be copied
  // across without a cut, but the flag is missing.
  FixedText<65> chapIdentity{};
  FixedText<33> settings{};
  FixedText<33> clientType{};
  FixedText<128> spare{};
  static auto Fields(auto& r) { return std::tie(r.id, r.nickname, r.chapIdentity, r.settings, r.clientType, r.spare); }
};

// Extends UserRecord at its end. A reader that takes only a UserRecord from these bytes succeeds
// and leaves the place unread.
struct User2Record {
  UserRecord user{};
  std::int32_t placeId = 0;
  LongName place{};
  static auto Fields(auto& r) { return std::tie(r.user, r.placeId, r.place); }
};

// Extends LogEventRecord in the same way, with one text.
struct LogEvent2Record {
  LogEventRecord event{};
  FixedText<65> chapIdentity{};
  static auto Fields(auto& r) { return std::tie(r.event, r.chapIdentity); }
};

using ObjectRecord =
    std::variant<CallbackRecord, CensusRecord, ChatRecord, ClubRecord, ClubMemberRecord, EchoRecord,
                 Euro96ParameterRecord, GameAttrRecord, GamePlayerRecord, InstanceRecord, InstancePlayerRecord,
                 KnDrawRecord, KnEntrantRecord, KnockoutRecord, LadderRecord, LaEntrantRecord, LeagueRecord,
                 LeEntrantRecord, LogEventRecord, OfferRecord, ParameterRecord, ProposalRecord, RGameRecord,
                 PlayerRecord, SpectatingRecord, SysVarRecord, UserRecord, RForumRecord, UrPlayerRecord,
                 RClientInfRecord, User2Record, LogEvent2Record>;

// The bytes of a record don't say what it is, so a sender takes the type from here to pass it
// along. The cast is right only while both lists keep the same order.
inline dbfile TypeOf(const ObjectRecord& record) { return dbfile(record.index()); }

// The lists that the service can be asked for.
enum class browser : std::int32_t {
  // These numbers are separate from those of dbfile: kCensus is 4 here and 1 there. Never cast one
  // to the other.
  kPlaying,  // of UserRecord, as are the next three
  kRoom,
  kSelected,
  kWho,
  kCensus,
  kForum,     // of RForumRecord
  kForumWho,  // of UserRecord
  kClub,
  kClubMember,
  kParameter,
  kKnockout,
  kKnDraw,
  kLadder,
  kLaEntrant,
  kLeague,
  kLeEntrant,
  kOffer,
  kProposal,
  kChat,
  kRegistryForum,  // of RForumRecord
  // Its records have a longer layout than those of kWho, so the two lists can't be read with the
  // same type.
  kWhoEx,          // of User2Record
};

}  // namespace games
