/*
 * Runs the client API against a test service and checks what the caller gets: events in order,
 * exceptions, message boxes, and what stays in the event store. Other players act through
 * TestPlayer, and PollChat stands in for the timer tick of a chat window. Silence and Wake delay
 * the service's answers, while Kill and Restart break the link. Taking the message boxes empties
 * their record, so each such check covers what was shown since the one before.
 */
#include <gmock/gmock.h>

#include <list>

#include "games/client/api/api_lock.h"
#include "games/client/api/browser.h"
#include "games/client/objects/club.h"
#include "games/client/objects/proposal.h"
#include "games/client/testing/client_test.h"
#include "games/service/testing/test_player.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int kRoom = TestService::kOfficialChatRoom;

struct ClientApi : ClientTest {
  // One tick of a window that takes chat lines only.
  std::vector<std::string> PollChat() {
    std::vector<std::string> lines;
    // Status events are used up by UpdateStatusControl and chat lines are collected. Anything else
    // goes back to the store for another window, where StoredKinds can still see it.
    for (mtype kind; (kind = api().GetAPIMessage()) != mtype::kNone;) {
      if (api().UpdateStatusControl(kind, app.state.nickname)) continue;
      if (kind == mtype::kForumChat)
        lines.push_back(api().GetChatMsg(ChatKind::kRoomLine).text);
      else
        api().PushAPIMessage();
    }
    return lines;
  }
  static void Say(TestPlayer& player, std::string_view line) {
    // Waiting for the echo makes sure that the service has handled this line before the next one
    // is sent.
    player.Send(ServerCode::Pforumchat, kRoom, line);
    player.Await(ServerCode::Rforumchat);
  }
  // Afterwards all that the service sent before is in the store.
  void CatchUp() { ASSERT_TRUE(api().FindPlayer("RED", 0)); }
  int CountClubs() {
    CTSClub club;
    // Next closes the list at its end. If it throws instead, the browser's destructor gives the
    // handle back, so a failed count does not spoil a later one.
    CTSBrowser list(&api(), CTSClub::kName);
    list.Open(club, browser::kClub, "", "");
    int count = 0;
    while (list.Next()) count++;
    return count;
  }
};

TEST_F(ClientApi, ChatComesInOrderPastEventsThatNobodyWants) {
  LogIn("RED");
  api().EnterChat(kRoom);
  TestPlayer blue(service->port(), "BLUE");
  blue.Send(ServerCode::Pforumin, kRoom);
  for (const char* line : {"one", "two"}) Say(blue, line);
  // The first two lines are now in the store, while "three" may still be on its way, so the order
  // is checked across both.
  CatchUp();
  Say(blue, "three");
  std::vector<std::string> lines;
  ASSERT_TRUE(Eventually([&] {
    // One poll returns the lines of one tick, so they are gathered over several.
    for (const std::string& line : PollChat()) lines.push_back(line);
    return lines.size() == 3;
  }));
  EXPECT_THAT(lines, ElementsAre("one", "two", "three"));
  EXPECT_THAT(api().StoredKinds(), ElementsAre(mtype::kForumArrived));
}

TEST_F(ClientApi, WhatIsLeftOfARoomDoesNotReachTheNext) {
  LogIn("RED");
  api().EnterChat(kRoom);
  TestPlayer blue(service->port(), "BLUE");
  blue.Send(ServerCode::Pforumin, kRoom);
  Say(blue, "old");
  api().ExitChat(kRoom);
  api().EnterChat(kRoom);
  // BLUE's arrival in the first visit must not pass for the answer to the second entry, which has
  // to be RED's own.
  EXPECT_EQ(api().event().nickname, "RED");
  EXPECT_THAT(PollChat(), IsEmpty());
}

TEST_F(ClientApi, OffersAndPagesReachTheMainWindow) {
  LogIn("RED");
  CTSProposal proposal;
  proposal.proposer = "RED";
  proposal.game = "SAMPLE";
  proposal.time = CTSProposal::kNow;
  proposal.places = 2;
  api().CreateObj(proposal);
  // Takes over the id that the service gave the proposal; the requests below need it.
  proposal.Assign(api().GetObject());
  TestPlayer blue(service->port(), "BLUE");
  blue.Create(GamePlayerRecord{.nickname = "BLUE", .game = "SAMPLE"});
  blue.Send(ServerCode::Plockin, proposal.id);
  blue.Create(OfferRecord{.proposalId = proposal.id, .nickname = "BLUE", .kind = 'P', .status = 'P'});
  blue.Send(ServerCode::Poffer, proposal.id);
  blue.Await(ServerCode::Roffer);
  api().SendPagerMessage("RED", "RED", pager_letter::kNickname, "note to self");
  // PollChat is called for its side effect: its status updates are what light the offer and
  // deliver the page.
  ASSERT_TRUE(Eventually([&] { return PollChat(), main_window.offer_light && !main_window.pages.empty(); }));
  EXPECT_EQ(main_window.pages[0].text, "note to self");
  EXPECT_FALSE(main_window.selection_light);
}

TEST_F(ClientApi, AListWithoutAnEndIsGivenUp) {
  LogIn("RED");
  api().CreateClub("STONES", "RED", "", "");
  // The limit is shared by all browsers, so it must be put back. There are two clubs, the
  // service's own and STONES; with a limit of 1, the second record makes the count 2 and Next
  // throws.
  const int usual = std::exchange(CTSBrowser::most_records, 1);
  EXPECT_THROW(CountClubs(), CTSTimeException);
  CTSBrowser::most_records = usual;
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("while trying to read the Club list")));
  EXPECT_EQ(CountClubs(), 2);
}

TEST_F(ClientApi, ARefusalIsShownAndThrownUnlessTheRequestIsQuiet) {
  LogIn("RED");
  CTSClub club;
  club.name = "NO SUCH CLUB";
  EXPECT_FALSE(api().FindObj(club, kQuiet));
  EXPECT_THAT(boxes.Take(), IsEmpty());
  EXPECT_THROW(api().FindObj(club), CTSFailException);
  EXPECT_EQ(boxes.Take().size(), 1u);
  EXPECT_THROW(api().RegisterGame("RED", "UNKNOWN"), CTSFailException);
  EXPECT_THAT(boxes.Take(), IsEmpty());
}

TEST_F(ClientApi, ALateAnswerDoesNotAnswerTheNextRequest) {
  LogIn("RED");
  const TestPlayer blue(service->port(), "BLUE");
  SetTimeouts(2);
  service->Silence();
  EXPECT_THROW((void)api().FindPlayer("BLUE", 0), CTSTimeException);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("while trying to find Player details.")));
  service->Wake();
  // The answer about BLUE arrives after its request was given up, and stays in the store. The next
  // look-up must pass over it and return RED.
  ASSERT_TRUE(Eventually([&] { return PollChat(), !api().StoredKinds().empty(); }));
  EXPECT_EQ(api().FindPlayer("RED", 0).value().nickname, "RED");
}

TEST_F(ClientApi, AGameThatStartsAfterItsTimeOutGivesTheLineBack) {
  LogIn("RED");
  const ProposalRecord sample{.game = "SAMPLE", .places = 2, .lowestSkill = 1, .highestSkill = 10, .time = "NOW"};
  api().CreateObj(sample, CTSProposal::kName);
  const std::int32_t proposal = std::get<ProposalRecord>(api().GetObject()).id;
  api().EnterLock(proposal);
  TestPlayer blue(service->port(), "BLUE");
  blue.Send(ServerCode::Plockin, proposal);
  blue.Send(ServerCode::Poffer, proposal);
  // The offer must have arrived before it can be accepted.
  api().ExpectEvent(mtype::kOffer);
  api().Accept(proposal, "BLUE");
  api().StartGame();
  SetTimeouts(1);
  service->Silence();
  // The game's start is held back until PlayGame has given up. When it comes after Wake, the line
  // must be freed again, which the look-up at the end proves.
  EXPECT_THROW(api().PlayGame(0), CTSTimeException);
  EXPECT_EQ(boxes.Take().size(), 1u);
  service->Wake();
  SetTimeouts(app.state.answer_timeout);
  ASSERT_TRUE(Eventually([&] { return PollChat(), !api().StoredKinds().empty(); }));
  EXPECT_THAT(api().StoredKinds(), ElementsAre(mtype::kEndplay));
  EXPECT_TRUE(api().FindPlayer("BLUE", 0));
}

TEST_F(ClientApi, ALostLinkIsShownOncePerConnection) {
  LogIn("RED");
  for (int connection = 0; connection < 2; connection++) {
    service->Kill();
    // Three requests fail on each connection, but one message box is expected. The second round
    // shows that a new connection may report its loss again.
    for (int request = 0; request < 3; request++) EXPECT_THROW((void)api().FindPlayer("RED", 0), CTSFailException);
    EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("has been lost")));
    PollChat();  // ends, although the error comes at every call
    tsDisconnect();
    service->Restart();
    Connect();
  }
}

TEST_F(ClientApi, AfterAFailedConnectTheNextOneWorks) {
  // Creates the service and stops it at once, so that there is a port on which nobody answers.
  service.emplace().Kill();
  EXPECT_THROW(Connect(), CTSFailException);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("server is unavailable")));

  service->Restart();
  service->Silence();
  EXPECT_THROW(api().Connect(false, 1), CTSTimeException);
  bool cancel = false;
  // The timer sets the flag while Connect is waiting, so Connect has to serve messages and read
  // the caller's variable again.
  const unsigned button = SetThreadTimer(50, [&] { cancel = true; });
  EXPECT_THROW(api().Connect(cancel, 0), CTSFailException);
  KillTimer(0, button);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("connect to the Server"), "Connection has been cancelled."));

  service->Wake();
  tsSetChapParameters(TestService::kChapName, "wrong");
  EXPECT_THROW(Connect(), CTSFailException);
  EXPECT_THAT(boxes.Take(), ElementsAre("(card failure)"));
  tsSetChapParameters("", "");
  LogIn("RED");
}

TEST_F(ClientApi, AnAbandonedBrowseLeavesItsHandleUsable) {
  LogIn("RED");
  CTSClub club;
  {
    CTSBrowser list(&api(), CTSClub::kName);
    list.Open(club, browser::kClub, "", "");
    ASSERT_TRUE(list.Next());
    EXPECT_EQ(club.name, TestService::kClub);
  }
  // The list above was left after one record. Its late answers must not be counted here, although
  // the handle is used again.
  EXPECT_EQ(CountClubs(), 1);

  // A std::list, because browsers can be neither copied nor moved. Handles start at 1, so
  // kBrowseHandles - 1 browsers use them up and the next Open fails.
  std::list<CTSBrowser> all;
  for (int i = 1; i < kBrowseHandles; i++) all.emplace_back(&api(), CTSClub::kName);
  EXPECT_THROW(CountClubs(), CTSFailException);
  all.back().Open(club, browser::kClub, "", "");
  all.back().Close();
  all.pop_back();
  EXPECT_EQ(CountClubs(), 1);
}

TEST_F(ClientApi, ATurnedAwayRequestComesAgainUntilTheLockTimesOut) {
  CTSApiLock holder(&api(), nullptr), second(&api(), &main_window);
  ASSERT_TRUE(holder.Lock());
  // Without a message there is nothing to post again, so this refusal leaves no trace; the next
  // one comes back to the window as a report.
  EXPECT_FALSE(second.Lock());
  EXPECT_FALSE(second.Lock(kQuitMessage, kIdPager, 7));
  ASSERT_TRUE(Eventually([&] { return !main_window.reports.empty(); }));
  EXPECT_THAT(main_window.reports, ElementsAre(std::pair{kIdPager, LPARAM{7}}));
  holder.Unlock();
  EXPECT_TRUE(second.Lock());
  // The holder's name is the window's class, "::" and its current operation, which is empty here.
  EXPECT_EQ(api().lock_holder(), "TestMainWindow::");

  // With such short time-outs the second request is given up with an exception instead of being
  // posted again.
  CTSClientApi impatient(1, 0, 1, 1);
  CTSApiLock first(&impatient, nullptr), late(&impatient, &main_window);
  ASSERT_TRUE(first.Lock());
  EXPECT_THROW((void)late.Lock(kQuitMessage), CTSTimeException);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("finish the previous request")));
}

TEST(CallWatch, AbortsOnlyTheCallThatOverruns) {
  // Atomic, because the abort may come from another thread. The wait below blocks until the count
  // leaves 0, so End is called after the abort and returns false. The second call ends long before
  // its hour, and the count stays 1.
  std::atomic<int> aborts = 0;
  CallWatch watch([&] { aborts++, aborts.notify_one(); });
  ASSERT_TRUE(watch.Begin(std::chrono::milliseconds(1)));
  aborts.wait(0);
  EXPECT_FALSE(watch.End());
  ASSERT_TRUE(watch.Begin(std::chrono::hours(1)));
  EXPECT_TRUE(watch.End());
  EXPECT_EQ(aborts, 1);
}

}  // namespace
}  // namespace games::testing_support
