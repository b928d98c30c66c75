/*
 * Pins the byte formats of engine messages, server messages and object records. Expected bytes are
 * written out by hand and compared with the encoders' results, then decoded again. Other cases
 * feed in short, long or inconsistent input, which must be refused or reported. The literals need
 * the s suffix, because a plain literal would end at its first zero byte.
 */
#include <gtest/gtest.h>

#include "games/protocol/block.h"
#include "games/protocol/engine_message.h"
#include "games/protocol/message_catalogue.h"
#include "games/protocol/object_codec.h"
#include "games/protocol/server_message.h"

namespace games {
namespace {

using namespace std::string_literals;

// The header is six bytes: kind, from and to. In the first case -2 fills four bytes and -3 only
// two, so both widths are tested with a sign.
TEST(EngineMessages, TravelAsHeaderAndBigEndianFields) {
  EngineMessage play(MessageKind::Cplay, 0x01020304, -2, -3, 1);
  play.from = 3;
  play.to = -1;
  for (const auto& [message, bytes] : {
           // Three texts are given, but the kind has four, so the last two zero bytes are the
           // length of the empty one that was added. The length 2 is spelled \002 because \228
           // would be read as \22 and an 8.
           std::pair{play, "\x0A\x2C\0\3\xFF\xFF\1\2\3\4\xFF\xFF\xFF\xFE\xFF\xFD\0\1"s},
           std::pair{EngineMessage(MessageKind::Clogin_begin, "", "", "28"), "\x05\xDF\0\0\0\0\0\0\0\0\0\00228\0\0"s},
           std::pair{EngineMessage(MessageKind::PloadChunk, 1, "a\0b"s, 3),
                     "\x0B\xBD\0\0\0\0\0\0\0\1\0\3a\0b\0\0\0\3"s},
           std::pair{EngineMessage(MessageKind::Msetup_cancel), "\x14\x0D\0\0\0\0"s},
       }) {
    ErrorList errors;
    Block block(errors);
    WriteMessage(block, message);
    EXPECT_EQ(block.written(), bytes);
    EXPECT_EQ(ReadMessage(block), message);
    EXPECT_FALSE(errors.HasError());
  }
}

// 0x0FA0 is no kind, so the message becomes Munknown. In the second case the text claims 5 bytes
// and 3 follow; the kind is kept, and the error list shows the failure.
TEST(EngineMessages, AnUnknownKindOrAShortBodyIsReported) {
  for (const auto& [bytes, kind] : {std::pair{"\x0F\xA0\0\0\0\0"s, MessageKind::Munknown},
                                    std::pair{"\x05\xDE\0\0\0\0\0\5abc"s, MessageKind::Pdisconnect}}) {
    ErrorList errors;
    Block block(errors);
    block.Write(bytes);
    EXPECT_EQ(ReadMessage(block).kind, kind);
    EXPECT_TRUE(errors.HasError());
  }
}

// Unlike in a Block, a text's length here counts its closing zero byte: "abc" has length 4, and an
// empty text takes three bytes, \0\1\0.
TEST(ServerMessages, AreEncodedAsTheServiceExpects) {
  ServerMessage offer(ServerCode::Poffer), message(ServerCode::Pmessage), read(ServerCode::Pread);
  ServerMessage answer(ServerCode::Rread), end(ServerCode::Lendplay), page(ServerCode::PmessageEx);
  offer.u.id = 7;
  message.u.msg.nick = "abc";
  read.u.io = {1, 76, 1536, ""};
  answer.u.io = {1, 0, 0, "xy"};
  // The 9 does not travel: only the 2 and the text appear in the expected bytes.
  end.u.match = {9, 2, "r"};
  page.u.msgEx = {"a", "b", 'N', "c"};
  for (const auto& [sent, bytes] : {
           std::pair{offer, "\x09\0\0\0\7"s},
           std::pair{message, "\x0F\0\4abc\0\0\1\0"s},
           std::pair{read, "\6\0\0\0\1\0\0\0\x4C\0\0\6\0"s},
           std::pair{answer, "\x1D\0\0\0\1\0\0\0\2\0xy"s},
           std::pair{end, "\x32\0\0\0\2\0\2r\0"s},
           std::pair{page, "\x43\0\2a\0\0\2b\0N\0\2c\0"s},
       }) {
    EXPECT_EQ(EncodeServerMessage(sent), bytes);
    // The bytes are compared instead of the messages, since a value that isn't sent, such as the 9
    // above, can't come back.
    EXPECT_EQ(EncodeServerMessage(DecodeServerMessage(bytes).value()), bytes);
  }
}

TEST(ServerMessages, EveryCodeDecodesOnlyAtItsExactLength) {
  // The loop goes one past Rresultstr, and that code must also encode and decode.
  for (int code = 0; code <= int(ServerCode::Rresultstr) + 1; ++code) {
    const std::string bytes = EncodeServerMessage(ServerMessage(ServerCode(code))).value();
    EXPECT_TRUE(DecodeServerMessage(bytes)) << code;
    EXPECT_FALSE(DecodeServerMessage(bytes + '\0')) << code;
    // Each shorter prefix is tried, from no bytes at all to one byte missing.
    for (std::size_t size = 0; size < bytes.size(); ++size)
      EXPECT_FALSE(DecodeServerMessage(bytes.substr(0, size))) << code;
  }
}

TEST(ServerMessages, LengthsAreChecked) {
  // The nick is sent without a closing zero, and its length is a single character after the
  // literal's last \0, so it must stay small.
  const auto offer_by = [](const std::string& nick) { return "\x1F\0\0\0\1\0"s + char(nick.size()) + nick; };
  // The last byte counted by the length is dropped as the terminator, whatever it is: "abcd" gives
  // "abc". That is why a length of 0 is refused below, and why 21 bytes hold at most 20
  // characters.
  EXPECT_EQ(DecodeServerMessage(offer_by("abcd")).value().u.choice.nick, "abc");
  EXPECT_TRUE(DecodeServerMessage(offer_by(std::string(21, 'x'))));
  EXPECT_FALSE(DecodeServerMessage(offer_by(std::string(22, 'x'))));
  EXPECT_FALSE(DecodeServerMessage(offer_by("")));
  // A length of all ones must be refused, not used as a size.
  EXPECT_FALSE(DecodeServerMessage("\x1D\0\0\0\1\xFF\xFF\xFF\xFF\0"s));
  EXPECT_FALSE(DecodeServerMessage("\x1D\0\0\0\1\0\0\6\1\0"s + std::string(kMaxServerData + 1, 'x')));
  // These five bytes are the valid offer of the test above; the 500 beside them is what makes the
  // record fail.
  EXPECT_FALSE(UnpackRecord(EngineMessage(MessageKind::W2A, "\x09\0\0\0\7"s, 500)));

  // Data of exactly the limit passes through a record in both directions. One byte more makes the
  // encoding fail; it is not cut.
  ServerMessage create(ServerCode::Pcreate);
  create.u.obj.data.assign(kMaxServerData, 'x');
  EXPECT_TRUE(UnpackRecord(PackRecord(MessageKind::A2W, create).value()));
  create.u.obj.data += 'x';
  EXPECT_FALSE(EncodeServerMessage(create));
}

// A user record of this content takes 12 bytes: 4 for the number, 2 for the length, 4 for "abc"
// with its zero, and 2 letters.
TEST(ObjectRecords, AreTakenOneByOneAndNeverInPart) {
  const std::string user = "\0\0\0\5\0\4abc\0OR"s;
  EXPECT_EQ(EncodeObjectRecord(UserRecord{5, "abc", 'O', 'R'}), user);

  const std::string bytes = user + user.substr(0, user.size() - 1);
  std::string_view rest = bytes;
  EXPECT_EQ(std::get<UserRecord>(DecodeObjectRecord(dbfile::kUser, rest).value()).status, 'R');
  // The second record lacks its last byte. The failed call must leave all 11 bytes in rest, so
  // that a reader can try again when more has come.
  EXPECT_FALSE(DecodeObjectRecord(dbfile::kUser, rest));
  EXPECT_EQ(rest.size(), user.size() - 1);
}

// A field that is missing from Fields(), or has the wrong width, changes one of the two sizes.
TEST(ObjectRecords, HaveTheLayoutsOfTheService) {
  // The first size is sizeof the record, the second that of its encoding with default fields. For
  // the user record that is 4 + 3 + 1 + 1 = 9, as an empty text takes 3 bytes.
  struct Case {
    std::string_view name;
    ObjectRecord record;
    std::size_t in_memory, empty_on_the_line;
  };
  for (const auto& [name, record, in_memory, empty_on_the_line] : std::initializer_list<Case>{
           {"callback", CallbackRecord{}, 28, 9},
           {"census", CensusRecord{}, 8, 8},
           {"chat", ChatRecord{}, 112, 14},
           {"club", ClubRecord{}, 180, 17},
           {"clubmember", ClubMemberRecord{}, 68, 10},
           {"echo", EchoRecord{}, 136, 7},
           {"euro96parameter", Euro96ParameterRecord{}, 64, 17},
           {"gameattr", GameAttrRecord{}, 72, 15},
           {"gameplayer", GamePlayerRecord{}, 48, 14},
           {"instance", InstanceRecord{}, 12, 9},
           {"instanceplayer", InstancePlayerRecord{}, 288, 14},
           {"kndraw", KnDrawRecord{}, 104, 20},
           {"knentrant", KnEntrantRecord{}, 68, 10},
           {"knockout", KnockoutRecord{}, 240, 27},
           {"ladder", LadderRecord{}, 216, 28},
           {"laentrant", LaEntrantRecord{}, 68, 12},
           {"league", LeagueRecord{}, 252, 39},
           {"leentrant", LeEntrantRecord{}, 76, 20},
           {"logevent", LogEventRecord{}, 144, 18},
           {"offer", OfferRecord{}, 32, 14},
           {"parameter", ParameterRecord{}, 40, 14},
           {"proposal", ProposalRecord{}, 260, 42},
           {"rgame", RGameRecord{}, 76, 15},
           {"player", PlayerRecord{}, 568, 53},
           {"spectating", SpectatingRecord{}, 20, 7},
           {"sysvar", SysVarRecord{}, 82, 6},
           {"user", UserRecord{}, 28, 9},
           {"rforum", RForumRecord{}, 76, 19},
           {"urplayer", UrPlayerRecord{}, 832, 68},
           {"rclientinf", RClientInfRecord{}, 284, 19},
           {"user2", User2Record{}, 76, 16},
           {"logevent2", LogEvent2Record{}, 212, 21},
       }) {
    EXPECT_EQ(FindObjectTypeByName(name), TypeOf(record)) << name;
    EXPECT_EQ(std::visit([](const auto& r) { return sizeof r; }, record), in_memory) << name;
    const std::string bytes = EncodeObjectRecord(record);
    EXPECT_EQ(bytes.size(), empty_on_the_line) << name;
    std::string_view rest = bytes;
    EXPECT_EQ(TypeOf(DecodeObjectRecord(TypeOf(record), rest).value()), TypeOf(record)) << name;
  }
  // Names must match in case: "player" is in the table above.
  EXPECT_FALSE(FindObjectTypeByName("Player"));
}

}  // namespace
}  // namespace games
