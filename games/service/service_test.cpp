// The real service, spoken to message by message.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "core/base/md5.h"
#include "games/service/refusal.h"
#include "games/service/service_settings.h"
#include "games/service/testing/lossy_relay.h"
#include "games/service/testing/test_player.h"
#include "games/service/testing/test_service.h"
#include "games/service/visitor.h"
#include "testkit/time_zone.h"

namespace games::service {
namespace {

using enum ServerCode;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Await passes over other messages until the wanted one comes, so notices that are still unread
// don't disturb this. They are lost to later checks, though.
std::string RefusalOf(TestPlayer& player, const ServerMessage& request) {
  player.Send(request);
  return player.Await(Rerror).u.error.reason.Text();
}

ServerMessage Object(ServerCode code, const ObjectRecord& record) { return TestPlayer::ObjectRequest(code, record); }

// For two players of any skill from 1 to 10. The proposer takes one of the places at once, so the
// record that comes back has one left.
ProposalRecord Sample(std::string_view time = "NOW") {
  return {.game = "SAMPLE", .places = 2, .lowestSkill = 1, .highestSkill = 10, .time = time};
}

// The answers that come before that of a request made now.
std::vector<ServerCode> Heard(TestPlayer& player) {
  // The answer to this request marks the end of the list. A check with ElementsAre or IsEmpty
  // therefore also proves that nothing more had been sent by then. No other find may be unanswered
  // at this point, or its Rfind would end the list too early.
  player.Send(Object(Pfind, SysVarRecord{"USER_FORUM"}));
  std::vector<ServerCode> codes;
  for (ServerCode code; (code = player.Next().type) != Rfind;) codes.push_back(code);
  return codes;
}

// Goes through a whole CHAP login and returns the service's verdict, "HELLO" on success. The
// digest covers the first byte of the challenge, then the secret, then the whole challenge with
// that first byte in it again. The digest is sent as raw bytes, built from a range because it may
// contain zeros.
std::string ChapResult(TestPlayer& caller, std::string_view name, const std::string& secret) {
  caller.Send(EngineMessage(MessageKind::CPFSCHAPLogin2, name));
  const std::string challenge = caller.Expect(MessageKind::APFSCHAPChallenge2).Text(0);
  core::Md5Digest digest;
  digest.Update(challenge.front() + secret + challenge);
  const auto response = digest.Final();
  caller.Send(EngineMessage(MessageKind::CPFSCHAPResponse2, std::string(response.begin(), response.end())));
  return caller.Expect(MessageKind::APFSCHAPResult).Text(0);
}

TEST(Service, ReadsAccentsInBothWaysThatEditorsWriteThem) {
  // The same letter, once as its single Windows-1252 byte and once as the two bytes of UTF-8. Both
  // have to end up as the single byte.
  for (const char* green : {"gr\xFCn", "gr\xC3\xBCn"}) {
    const ServiceSettings settings = ServiceSettings::Parse(std::string("[GAME X]\nParameter=Farbe,") + green + "\n");
    EXPECT_EQ(settings.FindGame("X")->parameters.at(0).values.at(0).View(), "gr\xFCn");
  }
}

TEST(Service, LetsInOnlyWhoKnowsTheChapSecret) {
  TestService service("ChapRequired=YES");
  // A stranger gets a challenge just as a known name does, so only the result tells the caller
  // that it failed.
  for (const auto& [name, secret] : {std::pair{TestService::kChapName, "wrong"}, std::pair{"stranger", ""}}) {
    TestPlayer caller(service.port());
    EXPECT_NE(ChapResult(caller, name, secret), "HELLO");
    EXPECT_FALSE(caller.NextMessage()) << "it hangs up";
  }
  // A caller that begins to log in without CHAP is told why it is cut off. One that skips even the
  // beginning is cut off without a word.
  TestPlayer without(service.port());
  without.Send(EngineMessage(MessageKind::Clogin_begin));
  EXPECT_EQ(without.Expect(MessageKind::Pdisconnect).Text(0), reason::kChapFirst);
  TestPlayer skipping(service.port());
  skipping.Send(TestPlayer::LoginRequest("RED", "SECRET"));
  EXPECT_FALSE(skipping.NextMessage());

  TestPlayer caller(service.port());
  EXPECT_EQ(ChapResult(caller, TestService::kChapName, TestService::kChapSecret), "HELLO");
  caller.Greet();
}

TEST(Service, KeepsPlayersAndShowsTheirDetailsOnlyForTheirPassword) {
  TestService service;
  {
    TestPlayer caller(service.port());
    caller.Greet();
    // Creating a player takes no login, as new players have none yet. Updating one and entering a
    // chat room do, as the last two refusals of this block show.
    caller.Create(PlayerRecord{.nickname = "Red",
                               .password = "hush99",
                               .parentalPassword = "mumdad",
                               .lastname = "Ruby",
                               .cv = "Likes stones"});
    // "Red" is taken, and nicknames are compared without regard to case.
    EXPECT_EQ(RefusalOf(caller, Object(Pcreate, PlayerRecord{.nickname = "RED", .password = "x"})),
              reason::kNicknameTaken);
    EXPECT_EQ(RefusalOf(caller, Object(Pcreate, PlayerRecord{.nickname = "A,{c2}", .password = "x"})),
              reason::kBadNickname);
    EXPECT_EQ(RefusalOf(caller, Object(Pupdate, PlayerRecord{.nickname = "RED", .password = "x"})),
              reason::kLogInFirst);
    EXPECT_EQ(RefusalOf(caller, TestPlayer::Request(Pforumin, 1)), reason::kLogInFirst);
  }
  // Passwords match in any case, so a stored or logged copy might be in capitals. Both spellings
  // are looked for.
  for (const char* secret : {"hush99", "HUSH99", "mumdad", "MUMDAD"})
    EXPECT_THAT(service.folder().Read("players") + service.Log(), Not(HasSubstr(secret)));
  struct stat file {};
  stat(service.folder().Path("players").c_str(), &file);
  // The mask picks out the permissions of the group and of all others, none of which may be set.
  EXPECT_EQ(file.st_mode & 077, 0u);

  // From here on the details can come only from the file.
  service.Restart();
  TestPlayer caller(service.port());
  caller.Greet();
  // Without the right password, a record holds just the id, the nickname and the cv. Comparing the
  // encoded records checks that the other fields are blank too, including any that are added
  // later.
  for (const char* password : {"", "wrong"})
    EXPECT_EQ(EncodeObjectRecord(caller.Find(PlayerRecord{.nickname = "red", .password = password})),
              EncodeObjectRecord(PlayerRecord{.id = 1, .nickname = "RED", .cv = "Likes stones"}));
  const PlayerRecord own = caller.Find(PlayerRecord{.nickname = "red", .password = "Hush99"});
  EXPECT_EQ(own.lastname.View(), "Ruby");
  // The password comes back in the spelling of this request and not in "hush99", with which the
  // player was created.
  EXPECT_EQ(own.password.View(), "Hush99");
  EXPECT_EQ(RefusalOf(caller, TestPlayer::LoginRequest("RED", "WRONG")), reason::kBadLogin);
  caller.Send(TestPlayer::LoginRequest("RED", "HUSH99"));
  EXPECT_EQ(caller.Expect(Rarrived).u.arrive.id, 1);

  TestPlayer blue(service.port(), "BLUE");
  // BLUE tries both ways to reach the details of RED: by the nickname, and by the id under its own
  // nickname.
  for (const PlayerRecord& theft : {PlayerRecord{.nickname = "RED"}, PlayerRecord{.id = 1, .nickname = "BLUE"}})
    EXPECT_EQ(RefusalOf(blue, Object(Pupdate, theft)), reason::kNotYours);
  caller.Update(PlayerRecord{.nickname = "RED", .password = "newer", .lastname = "Garnet"});
  EXPECT_EQ(blue.Find(PlayerRecord{.nickname = "RED", .password = "NEWER"}).lastname.View(), "Garnet");
}

TEST(Service, KeepsNoPlayerThatItCouldNotSaveAndLeavesADamagedFileAlone) {
  TestService service;
  TestPlayer red(service.port(), "RED");
  // A folder now has the name under which the service writes its new file, so saving fails from
  // here on.
  std::filesystem::create_directory(service.folder().Path("players.new"));
  EXPECT_EQ(RefusalOf(red, Object(Pcreate, PlayerRecord{.nickname = "BLUE", .password = "x"})), reason::kNotSaved);
  // The refused player must not live on in memory either, where it would be found until the next
  // restart. The same holds for the refused cv below.
  EXPECT_EQ(RefusalOf(red, Object(Pfind, PlayerRecord{.nickname = "BLUE"})), reason::kNoSuchPlayer);
  EXPECT_EQ(RefusalOf(red, Object(Pupdate, PlayerRecord{.nickname = "RED", .cv = "new"})), reason::kNotSaved);
  EXPECT_TRUE(red.Find(PlayerRecord{.nickname = "RED"}).cv.empty());

  std::string cut = service.folder().Read("players");
  // One missing byte at the end is enough to count as damage. The service then has to refuse to
  // start, because starting with fewer players and saving them would overwrite what is left.
  cut.pop_back();
  service.folder().Write("players", cut);
  EXPECT_THROW(service.Restart(), std::runtime_error);
  EXPECT_EQ(service.folder().Read("players"), cut);
}

TEST(Service, ASecondLoginEndsTheFirst) {
  TestService service;
  TestPlayer first(service.port(), "RED"), blue(service.port(), "BLUE");
  // RED enters a chat room first, so that the end of this session also has to clear its place
  // there.
  first.Send(Pforumin, TestService::kOfficialChatRoom);
  first.Await(Farrived);
  TestPlayer second(service.port(), "RED");
  EXPECT_EQ(first.Expect(Rerror).u.error.reason.View(), reason::kLoggedInElsewhere);
  EXPECT_FALSE(first.NextMessage());
  // The second session does not take over the place in the chat room, yet RED is still listed once
  // as logged in.
  EXPECT_THAT(blue.List<UserRecord>(browser::kForumWho, "1"), IsEmpty());
  EXPECT_EQ(blue.List<UserRecord>(browser::kWho, "red").size(), 1u);
}

TEST(Service, LetsPlayersInThoughOthersOnlyHoldTheLine) {
  constexpr rlim_t kSockets = 1100;
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  // Raises the limit as far as the hard limit permits and never lowers it: 1024 with a hard limit
  // of 4096 becomes 1100.
  files.rlim_cur = std::max(files.rlim_cur, std::min(files.rlim_max, kSockets));
  setrlimit(RLIMIT_NOFILE, &files);
  TestService service;
  TestPlayer red(service.port(), "RED");
  // RED and 999 of these fill the 1000 connections that the server takes. The last idle caller and
  // then BLUE each push out the one that has waited longest. RED came before them all, but is
  // logged in and so keeps its place.
  std::vector<SOCKET> idle(1000);
  for (SOCKET& socket : idle) {
    socket = CreateSocket(SOCK_STREAM);
    ASSERT_EQ(connect(socket, {INADDR_LOOPBACK, service.port()}), 0);
  }
  TestPlayer blue(service.port(), "BLUE");
  EXPECT_EQ(red.List<UserRecord>(browser::kWho, "BLUE").size(), 1u);
  for (const SOCKET socket : idle) closesocket(socket);
}

TEST(Service, ManyPasswordsHoldUpNobodyElse) {
  TestService service;
  // A deque leaves its elements where they are when it grows, which a vector would not.
  std::deque<TestPlayer> callers;
  const auto name = [](std::size_t i) { return "CALLER" + std::to_string(i); };
  for (std::size_t i = 0; i < 5; ++i) {
    callers.emplace_back(service.port()).Greet();
    callers.back().Create(PlayerRecord{.nickname = name(i), .password = TestPlayer::kPassword});
  }
  TestPlayer red(service.port(), "RED");
  callers[0].Find(PlayerRecord{.nickname = "RED"});  // The service may still be about to read from whom it heard last.
  // Until Wake, the requests pile up, so the service finds five logins and the request of RED
  // waiting together.
  service.Silence();
  for (std::size_t i = 0; i < callers.size(); ++i)
    callers[i].Send(TestPlayer::LoginRequest(name(i), TestPlayer::kPassword));
  red.Send(Object(Pcreate, CallbackRecord{.minutes = 5}));
  service.Wake();
  for (TestPlayer& caller : callers) caller.Await(Rarrived);
  red.Await(Rcreate);
  // The service checks one password in each round, and does its other work in the same round. RED
  // is therefore served before the second caller, whose number is 1. If the line about RED were
  // missing, find would return npos, the largest value, and the check would fail.
  EXPECT_LT(service.Log().find("RED can be rung back"), service.Log().find("CALLER1 has logged in"));
}

class TwoPlayers : public testing::Test {
 protected:
  // Declared before the players, since they connect to its port when they are built, and so
  // destroyed after them.
  TestService service;
  TestPlayer red{service.port(), "RED"}, blue{service.port(), "BLUE"};
};

TEST_F(TwoPlayers, ChatInARoomThatEndsWithItsLastVisitor) {
  // RED names BLUE as the owner, but the service enters the sender. The filters below find the
  // room under "red" and not under "BLUE".
  const int room = red.Create(RForumRecord{.name = "Caf\xE9", .owner = "BLUE", .kind = 'P', .visitorLimit = 2}).id;
  red.Send(Pforumin, room);
  EXPECT_THAT(Heard(red), ElementsAre(Rforumin, Farrived));
  EXPECT_EQ(RefusalOf(blue, TestPlayer::Request(Pforumchat, room, "psst")), reason::kNotInChatRoom);
  {
    // GREEN lives in a block of its own, so that its connection ends there and RED sees it leave
    // without a Pforumout.
    TestPlayer green(service.port(), "GREEN");
    green.Send(Pforumin, room);
    EXPECT_EQ(red.Expect(Farrived).u.arrive.status, green.id());
    // The limit of two is reached with RED and GREEN.
    EXPECT_EQ(RefusalOf(blue, TestPlayer::Request(Pforumin, room)), reason::kChatRoomFull);
    ServerMessage line = TestPlayer::Request(Pforumchat, room, "hello");
    // The service replaces the forged name by that of the sender.
    line.u.chat.from = "BLUE";
    green.Send(line);
    EXPECT_EQ(red.Expect(Rforumchat).u.chat.from.View(), "GREEN");
  }
  EXPECT_EQ(red.Expect(Fleft).u.leave.nick.View(), "GREEN");

  // The first filter finds the official chat room as well. The third has a part of the name, with
  // the accented letter as a capital, so a match ignores case beyond ASCII too.
  for (const auto& [filter, count] : {std::pair{"*,*,*", 2u}, {"P,*,*", 1u}, {"T,af\xC9,red", 1u}, {"T,*,BLUE", 0u}})
    EXPECT_EQ(blue.List<RForumRecord>(browser::kRegistryForum, "", filter).size(), count) << filter;
  red.Send(Pforumout, room);
  EXPECT_THAT(Heard(red), ElementsAre(Fleft, Rforumout));
  EXPECT_EQ(RefusalOf(blue, TestPlayer::Request(Pforumin, room)), reason::kNoSuchChatRoom);
}

TEST_F(TwoPlayers, ChatArrivesOnceAndInOrderOverALossyLine) {
  LossyRelay relay(service.port(), 3);
  TestPlayer green(relay.port(), "GREEN");
  green.Send(Pforumin, TestService::kOfficialChatRoom);
  constexpr int kLines = 300;
  for (int line = 0; line < kLines; ++line)
    green.Send(Pforumchat, TestService::kOfficialChatRoom, std::to_string(line));
  for (int line = 0; line < kLines; ++line) ASSERT_EQ(green.Await(Rforumchat).u.chat.text.View(), std::to_string(line));
  // A line that was sent again must not arrive twice, so nothing may follow the last one.
  EXPECT_THAT(Heard(green), IsEmpty());
  // Without a loss the test would have shown nothing.
  EXPECT_GT(relay.lost(), 0);
}

TEST_F(TwoPlayers, PagesAreCounted) {
  const auto page = [](TestPlayer& sender, char kind, std::string_view addressee) {
    ServerMessage request(PmessageEx);
    request.u.msgEx = {"FORGED", addressee, kind, "hello"};
    sender.Send(request);
    return sender.Await(Rresultstr).u.msg.text.Text();
  };
  red.Create(PlayerRecord{.nickname = "AWAY", .password = "x"});
  // The first number counts those whom the page reached, the second those who are not logged in,
  // like AWAY.
  EXPECT_EQ(page(red, 'N', "blue"), "1,0,0,0,0");
  EXPECT_EQ(blue.Expect(RmessageEx).u.msgEx.fromnick.View(), "RED");
  EXPECT_EQ(page(red, 'N', "AWAY"), "0,1,0,0,0");
  // Between its 'D' and its 'E' BLUE hears no pages. The page to the club in between counts AWAY
  // in the second place and BLUE in the last, and reaches nobody.
  EXPECT_EQ(page(blue, 'D', ""), "0,0,0,0,1");
  EXPECT_EQ(page(red, 'C', TestService::kClub), "0,1,0,0,1");
  EXPECT_THAT(Heard(blue), IsEmpty());
  EXPECT_EQ(page(blue, 'E', ""), "0,0,0,0,0");

  red.Create(ClubRecord{.name = "Gr\xFCne Steine"});
  // Players may enter themselves into this club, but not others, as the refusal for AWAY shows.
  blue.Create(ClubMemberRecord{0, "Gr\xFCne Steine", "BLUE"});
  EXPECT_EQ(RefusalOf(blue, Object(Pcreate, ClubMemberRecord{0, "Gr\xFCne Steine", "AWAY"})), reason::kNotYours);
  EXPECT_EQ(page(red, 'C', "GR\xDCNE STEINE"), "1,0,0,0,0");
  // BLUE is in the club that everybody here shares and in the new one, AWAY only in the former.
  EXPECT_EQ(red.List<ClubRecord>(browser::kClub, "", "BLUE,Member").size(), 2u);
  EXPECT_EQ(red.List<ClubRecord>(browser::kClub, "", "AWAY,Member").size(), 1u);
}

TEST_F(TwoPlayers, AgreeOnAGame) {
  const ProposalRecord proposal = red.Create(Sample());
  const int id = proposal.id;
  EXPECT_EQ(std::tuple(proposal.proposer.Text(), proposal.status, proposal.places), std::tuple("RED", 'L', 1));
  blue.Send(Plockin, id);
  EXPECT_THAT(Heard(blue), ElementsAre(Rlockin, Larrived));
  // BLUE marks its own offer as accepted, which must have no effect. It then offers once more in
  // the other way that clients have, and RED still hears of it only once.
  blue.Create(OfferRecord{0, id, "BLUE", 'P', 'A'});
  blue.Send(Poffer, id);
  EXPECT_THAT(Heard(blue), ElementsAre(Roffer));
  EXPECT_THAT(Heard(red), ElementsAre(Roffer)) << "also to an absent proposer";

  red.Send(Plockin, id);
  // The offer of BLUE is still pending, so RED is the only player that counts, and SAMPLE needs
  // two.
  EXPECT_EQ(RefusalOf(red, TestPlayer::Request(Pstart, id)), reason::kTooFewPlayers);
  // RED accepts in both ways too, and BLUE is told once.
  red.Update(OfferRecord{0, id, "BLUE", 'P', 'A'});
  red.Send(Paccept, id, "BLUE");
  EXPECT_THAT(Heard(red), ElementsAre(Raccept, Lselect));
  EXPECT_THAT(Heard(blue), ElementsAre(Larrived, Lselect));
  EXPECT_EQ(blue.Find(ProposalRecord{.id = id}).places, 0);

  TestPlayer green(service.port(), "GREEN");
  green.Send(Poffer, id);
  red.Await(Roffer);
  // RED and BLUE hold both places, so GREEN can challenge but cannot be accepted.
  EXPECT_EQ(RefusalOf(red, TestPlayer::Request(Paccept, id, "GREEN")), reason::kNoPlaces);
  red.Send(Preject, id, "GREEN");
  EXPECT_THAT(Heard(red), ElementsAre(Rreject, Ldeselect));
  EXPECT_THAT(Heard(green), ElementsAre(Roffer, Ldeselect)) << "a challenger hears it anywhere";
  green.Send(Pretract, id);
  EXPECT_THAT(Heard(green), ElementsAre(Rretract, Rretraction));

  EXPECT_EQ(blue.List<ParameterRecord>(browser::kParameter, "game", "SAMPLE,Rounds").size(), 2u);
  // A value has to be one of those in the rules of the game, here "3" or "5". One that merely
  // begins like a valid value is refused.
  EXPECT_EQ(RefusalOf(red, Object(Pupdate, ParameterRecord{0, id, "Rounds", "5 --evil"})), reason::kBadParameter);
  red.Update(ParameterRecord{0, id, "Rounds", "5"});
  EXPECT_EQ(blue.List<ParameterRecord>(browser::kParameter, "proposal", std::to_string(id)).at(0).value.View(), "5");
  for (const char* text : {"one", "two", "three"}) blue.Create(ChatRecord{0, id, "RED", text});
  // The number after the id limits the list to the newest two lines, the newest first. The sender
  // is BLUE in spite of the "RED" in the record.
  const auto history = red.List<ChatRecord>(browser::kChat, "", std::to_string(id) + ",2");
  ASSERT_EQ(history.size(), 2u);
  EXPECT_EQ(history[0].nickname.Text() + history[0].text.Text(), "BLUEthree");

  // GREEN challenges again and is in the locker room, but stays undecided. Start therefore has to
  // reject the offer itself, and leaves GREEN without a seat.
  green.Send(Plockin, id);
  green.Send(Poffer, id);
  green.Await(Roffer);
  red.Send(Pstart, id);
  red.Await(Lstart);
  blue.Await(Lstart);
  EXPECT_THAT(Heard(green), ElementsAre(Ldeselect)) << "the game has begun without GREEN";
  // SAMPLE does not let players join a running game, so having no seat is final.
  green.Send(EngineMessage(MessageKind::Cplay, id, id, 0, 1));
  EXPECT_EQ(green.Expect(Rerror).u.error.reason.View(), reason::kNoSeat);
}

TEST_F(TwoPlayers, AChallengerInAnotherLockerRoomIsNotShownInThisOne) {
  const int own = blue.Create(Sample()).id, id = red.Create(Sample()).id;
  blue.Send(Poffer, id);
  // RED sees the challenger as being in a locker room only if it is this one. Elsewhere BLUE
  // counts as merely online.
  const auto shown = [&] { return red.List<OfferRecord>(browser::kOffer, std::to_string(id)).at(0).presence; };
  blue.Send(Plockin, own);
  blue.Await(Larrived);
  EXPECT_EQ(shown(), presence::kOnline);
  blue.Send(Plockout, own);
  blue.Send(Plockin, id);
  blue.Await(Larrived);
  EXPECT_EQ(shown(), presence::kLockerRoom);
}

TEST_F(TwoPlayers, OnlyTheProposerDecides) {
  const int id = red.Create(Sample()).id;
  // BLUE is in the locker room and has challenged, so the only thing that it lacks is being the
  // proposer.
  blue.Send(Plockin, id);
  blue.Send(Poffer, id);
  ServerMessage parameter(Psetparam);
  parameter.u.param = {id, "Rounds", "5"};
  for (const ServerMessage& request :
       {TestPlayer::Request(Paccept, id, "BLUE"), TestPlayer::Request(Preject, id, "BLUE"),
        TestPlayer::Request(Pstart, id), TestPlayer::Request(Pcancel, id), parameter,
        Object(Pupdate, OfferRecord{0, id, "BLUE", 'P', 'A'}), Object(Pupdate, ParameterRecord{0, id, "Rounds", "5"}),
        Object(Pupdate, ProposalRecord{.id = id, .status = 'W'}), Object(Pdelete, ProposalRecord{.id = id})})
    EXPECT_EQ(RefusalOf(blue, request), reason::kProposerOnly) << int(request.type);

  red.Send(Plockin, id);
  // The update withdraws the proposal. The Pcancel after it must not announce that again, so both
  // players hear a single Rwithdrawn.
  red.Update(ProposalRecord{.id = id, .status = 'W'});
  red.Send(Pcancel, id);
  red.Send(Plockout, id);
  EXPECT_THAT(Heard(red), ElementsAre(Rwithdrawn, Lcancel, Lleft, Rlockout));
  EXPECT_THAT(Heard(blue), ElementsAre(Larrived, Rwithdrawn, Lleft));
  EXPECT_THAT(blue.List<ProposalRecord>(browser::kProposal), IsEmpty());
}

TEST_F(TwoPlayers, ProposalsAreFiltered) {
  // Optional, so that GREEN can leave in the middle of the test.
  std::optional<TestPlayer> green(std::in_place, service.port(), "GREEN");
  // The year 68 is read as 2068, which keeps these dates in the future.
  ProposalRecord expert = Sample(), invitation = Sample("24/12/68 00:05:00");
  expert.lowestSkill = 8;
  invitation.opponent = "green";
  const int now = green->Create(expert).id;
  const ProposalRecord later = green->Create(Sample("24/12/68 19:30:00"));
  EXPECT_EQ(later.time.View(), "07:30pm 24/12");
  const ProposalRecord invited = red.Create(invitation);
  EXPECT_EQ(invited.time.View(), "00:05am 24/12");
  EXPECT_EQ(RefusalOf(blue, TestPlayer::Request(Plockin, invited.id)), reason::kNotForYou);
  // A day that does not exist, a date in 1999 and a text that is no date.
  for (const char* time : {"30/02/68 10:00:00", "01/01/99 10:00:00", "soon"})
    EXPECT_EQ(RefusalOf(red, Object(Pcreate, Sample(time))), reason::kBadTime) << time;

  using Ids = std::vector<int>;
  const auto listed = [](TestPlayer& player, std::string_view filter) {
    Ids ids;
    for (const ProposalRecord& each : player.List<ProposalRecord>(browser::kProposal, "", filter))
      ids.push_back(each.id);
    return ids;
  };
  // With "#" the list has all games, with "*" only those that the player has registered, none so
  // far. The skill range 1 to 7 misses the proposal for 8 to 10. The range of dates covers the
  // invitation as well, but BLUE may not see that one.
  for (const auto& [filter, ids] : std::initializer_list<std::pair<const char*, Ids>>{
           {"BLUE,NOW,1,10,#,*,*", {now}},
           {"BLUE,TODAY,1,10,SAMPLE,green,*", {now}},
           {"BLUE,NOW,1,7,#,*,*", {}},
           {"BLUE,NOW,1,10,*,*,*", {}},
           {"BLUE,NOW,1,10,#,RED,*", {}},
           {"BLUE,NOW,1,10,#,*,Stones", {}},
           {"BLUE,24/12/68 00:00:00,24/12/68 23:59:59,1,10,#,*,*", {later.id}},
           {"GREEN,MYDIARY", {}},
       })
    EXPECT_EQ(listed(blue, filter), ids) << filter;
  blue.Create(GamePlayerRecord{0, "BLUE", "SAMPLE"});
  EXPECT_EQ(listed(blue, "BLUE,NOW,1,10,*,*,*"), Ids{now});
  // The diary holds what GREEN has proposed and also what it is invited to.
  EXPECT_EQ(listed(*green, "GREEN,MYDIARY"), (Ids{now, later.id, invited.id}));

  blue.Send(Plockin, now);
  blue.Await(Larrived);
  // Its proposal for now is withdrawn, while the one with a date stays on the board.
  green.reset();
  blue.Expect(Rwithdrawn);
  EXPECT_EQ(listed(blue, ""), Ids{later.id}) << "only what is for later outlasts its proposer's visit";
}

TEST(Service, ADateIsOneMomentForClientsInAnyTimeZone) {
  // POSIX counts the offset westward, so -5 lies five hours east of UTC.
  const testkit::TimeZone five_hours_east("XYZ-5");
  TestService service;
  TestPlayer older(service.port(), "RED"), blue(service.port(), "BLUE");
  // Asking for this variable switches the client to UTC. The other client never asks, so its dates
  // are in the service's time zone. 03:30 on the 24th there and 22:30 on the 23rd in UTC are the
  // same moment.
  EXPECT_EQ(blue.Find(SysVarRecord{"UTC_DATES"}).value.View(), "Y");
  EXPECT_EQ(older.Create(Sample("24/12/68 03:30:00")).time.View(), "03:30am 24/12");
  EXPECT_EQ(blue.Create(Sample("23/12/68 22:30:00")).time.View(), "10:30pm 23/12");
  // Each range begins and ends at that one moment, so both ends have to count as inside.
  const std::pair<TestPlayer&, std::string> views[] = {{older, "24/12/68 03:30:00,24/12/68 03:30:00"},
                                                       {blue, "23/12/68 22:30:00,23/12/68 22:30:00"}};
  for (const auto& [player, range] : views) {
    const auto listed = player.List<ProposalRecord>(browser::kProposal, "", "X," + range + ",1,10,#,*,*");
    ASSERT_EQ(listed.size(), 2u) << range;
    EXPECT_EQ(listed[0].time.View(), listed[1].time.View());
  }
}

TEST_F(TwoPlayers, OneOfThemCannotUseUpWhatBothShare) {
  const ClubRecord club{.name = "Club "};
  const RForumRecord room{.name = "Room ", .visitorLimit = 2};
  // Names must be unique, so each record gets its number. BLUE later uses 100, which RED cannot
  // have reached with 0 to 99.
  const auto numbered = [](auto record, int number) {
    record.name = record.name.Text() + std::to_string(number);
    return record;
  };
  constexpr int kEnough = 100;
  const std::function<ObjectRecord(int)> kinds[] = {[](int) { return Sample("24/12/68 10:00:00"); },
                                                    [&](int number) { return numbered(club, number); },
                                                    [&](int number) { return numbered(room, number); }};
  for (const auto& record : kinds) {
    int made = 0;
    ServerMessage answer(Rcreate);
    // Ends at the first refusal. The limit for one player has to lie below 100, or no refusal
    // would come.
    for (; made < kEnough && answer.type == Rcreate; ++made) {
      red.Send(Object(Pcreate, record(made)));
      answer = red.Next();
    }
    EXPECT_EQ(answer.u.error.reason.View(), reason::kTooManyOfYours);
    blue.Send(Object(Pcreate, record(kEnough)));
    EXPECT_EQ(blue.Next().type, Rcreate);
  }
}

TEST_F(TwoPlayers, LongListsAreReadInPiecesAndOddReadsRefused) {
  constexpr int kProposals = 100;
  // The players take turns, since one alone could not have so many proposals.
  for (int i = 0; i < kProposals; ++i) (i % 2 ? red : blue).Create(Sample());
  const auto all = blue.List<ProposalRecord>(browser::kProposal);
  ASSERT_EQ(std::ssize(all), kProposals);
  for (int i = 0; i < kProposals; ++i) EXPECT_EQ(all[std::size_t(i)].id, i + 1);

  for (const auto& [handle, offset] : {std::pair{0, -274}, {5, 0}}) {
    ServerMessage read(Pread);
    read.u.io = {handle, offset, 1536};
    EXPECT_EQ(RefusalOf(blue, read), reason::kNotUnderstood);
  }
  ServerMessage cut = Object(Pfind, PlayerRecord{});
  // A record that ends too early has to be refused as a whole.
  cut.u.obj.data.resize(9);
  EXPECT_EQ(RefusalOf(blue, cut), reason::kNotUnderstood);
}

TEST(Service, AWorldGameStandsOnTheBoardWhenItIsSet) {
  TestService service("WorldGame=WORLD");
  TestPlayer red(service.port(), "RED"), blue(service.port(), "BLUE");
  const ProposalRecord world = red.List<ProposalRecord>(browser::kProposal, "", "RED,NOW,1,10,#,*,*").at(0);
  EXPECT_EQ(world.type, 'X');
  red.Send(Plockin, world.id);
  red.Await(Larrived);
  // There was no Pstart and RED has no seat yet. A world game is running already and gives a seat
  // to whoever joins, which takes one of its places.
  red.Send(EngineMessage(MessageKind::Cplay, world.id, 0, 'X', 1));
  red.Expect(MessageKind::Pnowplay);
  EXPECT_EQ(blue.Find(ProposalRecord{.id = world.id}).places, world.places - 1);
  EXPECT_EQ(blue.List<CensusRecord>(browser::kCensus).at(0).secondCount, 1);
}

}  // namespace
}  // namespace games::service
