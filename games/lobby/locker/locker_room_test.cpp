/*
 * Drives the locker room dialog as player RED, while a second scripted player, `blue`, talks to
 * the same service. A test enters either a proposal that it has created through `api()`, as the
 * proposer, or one that `blue` has created, as a challenger. Clicks, commands and messages from
 * `blue` then change the room, and the tests wait for the rows, places or reports that should
 * follow, because answers arrive later. Several tests inject typing while the room or the pager is
 * busy, and check which box ends up with the text.
 */
#include "games/client/dialogs/message_box_dlg.h"
#include "games/lobby/locker/edit_param_dlg.h"
#include "games/lobby/locker/locker_room_dlg.h"
#include "games/lobby/people/pager_dlg.h"
#include "games/lobby/testing/lobby_test.h"
#include "platform/window/display_driver.h"

namespace games::testing_support {
namespace {

using enum ServerCode;
using Room = CLockerRoomDlg;
using testing::ElementsAre;

// Two places, one of them the proposer's: accepting a single challenger takes the caption from
// "1/2" to "2/2".
const ProposalRecord kSample{.game = "SAMPLE", .places = 2, .lowestSkill = 1, .highestSkill = 10, .time = "NOW"};

// `room` is null until `Enter` has run, so the helpers that look into the room may be used only
// after it.
class LockerRoom : public LobbyTest {
 protected:
  // The record must be assigned first, since the id given to `EnterLock` and the proposal handed
  // to the room both come from it.
  void Enter(const ObjectRecord& record) {
    proposal->Assign(record);
    api().EnterLock(proposal->id);
    room = new Room(&main_window, proposal, kIdNoticeBoard);
    room->Create();
    Settle(*room);
  }
  // Blue enters the lock of his own proposal before RED does, so the room already has its proposer
  // when it is created.
  void EnterBluesRoom() {
    const ProposalRecord proposed = blue->Create(kSample);
    blue->Send(Plockin, proposed.id);
    Enter(proposed);
  }
  bool IsEnabled(unsigned button) const { return room->Find<CTSButton>(button)->GetEnabled(); }
  // Whether what the player types is for the others.
  bool IsTalking() const { return IsChild(room->GetDlgItem(Room::kEntry), GetFocus()); }
  // Waits for the caption and for the end of the room's work together. With the caption alone, the
  // next click could come while a request is still under way.
  [[nodiscard]] bool HasPlaces(std::string_view places) const {
    return Eventually([&] { return room->Find<CTSText>(Room::kPlaces)->GetCaption() == places && !room->IsBusy(); });
  }

  const std::shared_ptr<CTSProposal> proposal = std::make_shared<CTSProposal>();
  Room* room = nullptr;
};

// Goes through a whole game from the proposer's side: accept, reject, accept again, set a
// parameter, be refused a start, start, and come back to the chat.
TEST_F(LockerRoom, TheProposerAcceptsSetsAParameterAndStarts) {
  api().CreateObj(kSample, CTSProposal::kName);
  Enter(ObjectRecord(api().GetObject()));
  EXPECT_FALSE(IsEnabled(Room::kStart));
  blue->Send(Plockin, proposal->id);
  blue->Send(Poffer, proposal->id);
  // Stores the line as a chat record and then announces it. Waiting for blue's own `Lmessage`
  // keeps successive lines in order.
  const auto say = [&](std::string_view line) {
    blue->Create(ChatRecord{.proposalId = proposal->id, .nickname = "BLUE", .text = line});
    blue->Send(Pmessage, proposal->id, line);
    blue->Await(Lmessage);
  };
  say("{F6}");
  ASSERT_TRUE(Shows(*room, Room::kChatList, {"BLUE|Come and get some!"}));
  EXPECT_THAT(Rows(*room, Room::kPlayerList), ElementsAre("RED|<10>|Proposer|<4>", "BLUE|<7>|Pending|<4>"));

  // The same right click accepts the pending player and then rejects him: "2/2" after the first,
  // "1/2" after the second. The light is still on when each click comes, and is out only after the
  // rejection.
  for (const char* places : {"2/2", "1/2"}) {
    EXPECT_TRUE(main_window.offer_light);
    ClickRow(*room, Room::kPlayerList, 1, skin::kRightClicked);
    ASSERT_TRUE(HasPlaces(places));
  }
  EXPECT_FALSE(main_window.offer_light);
  // The focus is put on the list first. Otherwise `IsTalking` could be true simply because the
  // entry had kept the focus.
  room->Find<CTSListBox>(Room::kPlayerList)->SetFocus();
  ClickRow(*room, Room::kPlayerList, 0, skin::kRightClicked);
  EXPECT_TRUE(IsTalking()) << "the proposer can't be accepted";
  ClickRow(*room, Room::kPlayerList, 1);
  // Accepts through the button in the details window this time, which must lead to the same "2/2"
  // as the right click.
  Await<CIFPlayerDetails>().SendMessage(WM_COMMAND, CIFPlayerDetails::kFirstButton + kAcceptPlayer);
  ASSERT_TRUE(HasPlaces("2/2"));
  KeepPicture("locker_room", main_window);

  Click(*room, Room::kShowParameters);
  ClickRow(*room, Room::kParameterList, 0);
  CEditParamDlg& values = Await<CEditParamDlg>();
  // The second value in the list is 5, which the parameter row shows once it is accepted.
  ClickRow(values, CEditParamDlg::kValues, 1);
  KeepPicture("parameter", values);
  Click(values, CEditParamDlg::kAccept);
  ASSERT_TRUE(Shows(*room, Room::kParameterList, {"Rounds|5"}));

  CTSGame& game = *app.settings.games.GetGame(proposal->game);
  // An unselected game makes the start fail with one message box. It is selected again below, so
  // that the second click can succeed.
  game.selected = false;
  Click(*room, Room::kStart);
  ASSERT_TRUE(Eventually([&] { return boxes.Any() && !room->IsBusy(); }));
  EXPECT_EQ(boxes.Take().size(), 1u);
  EXPECT_TRUE(IsTalking()) << "the next blank must not start it";
  game.selected = true;

  bool plays = false;
  // Only a game session shown with `joins` at 0 counts, as the proposer starts the game and
  // doesn't join one.
  main_window.on_show = [&](CTSDIALOG_ID id, LPARAM joins) { plays = id == kIdGameSession && !joins; };
  Click(*room, Room::kStart);
  ASSERT_TRUE(Eventually([&] { return plays; }));
  blue->Await(Lstart);
  // The room must still hold the two taken places and the chosen parameter after the start.
  EXPECT_EQ(room->taken(), 2);
  EXPECT_EQ(room->parameters(), (Room::Parameters{{"Rounds", "5"}}));

  SetActiveWindow(0);  // The game has the keyboard.
  api().EndPlay(true);
  say("Well played");
  // Stands in for the end of the game session. It is posted, so the queue has to be emptied before
  // the room can be settled.
  room->PostMessage(kQuitMessage, kIdGameSession, 1);
  testkit::WaitUntilIdle();
  Settle(*room);
  SetActiveWindow(main_window);
  EXPECT_TRUE(IsTalking());
  say("Bye");
  // The line said during the game must appear in its place, once, between the earlier one and the
  // later one.
  EXPECT_TRUE(Shows(*room, Room::kChatList, {"BLUE|Come and get some!", "BLUE|Well played", "BLUE|Bye"}));
}

TEST_F(LockerRoom, AnAcceptedPlayerWhoHasLoggedOffIsShownSo) {
  api().CreateObj(kSample, CTSProposal::kName);
  Enter(ObjectRecord(api().GetObject()));
  blue->Send(Plockin, proposal->id);
  blue->Send(Poffer, proposal->id);
  // Row 1 doesn't exist before blue's offer has arrived, so the click has to wait for it.
  ASSERT_TRUE(Eventually([&] { return Rows(*room, Room::kPlayerList).size() == 2; }));
  ClickRow(*room, Room::kPlayerList, 1, skin::kRightClicked);
  ASSERT_TRUE(HasPlaces("2/2"));
  // Ends blue's connection. His place stays "Accepted" and only the last cell changes, from <4> to
  // <5>.
  blue.reset();
  EXPECT_TRUE(Shows(*room, Room::kPlayerList, {"RED|<10>|Proposer|<4>", "BLUE|<7>|Accepted|<5>"}));
}

TEST_F(LockerRoom, AChallengerRetractsAndHearsOfTheWithdrawal) {
  const ProposalRecord proposed = blue->Create(kSample);
  blue->Send(Plockin, proposed.id);
  // Both lines are stored before RED enters and no message announces them, so the room has to read
  // them from the records.
  for (const char* line : {"first", "second"}) blue->Create(ChatRecord{.proposalId = proposed.id, .text = line});
  Enter(proposed);
  EXPECT_THAT(Rows(*room, Room::kChatList), ElementsAre("BLUE|first", "BLUE|second"));

  Click(*room, Room::kChallenge);
  // Blue can accept RED only after the offer has reached him.
  blue->Await(Roffer);
  blue->Send(Paccept, proposed.id, "RED");
  ASSERT_TRUE(HasPlaces("2/2"));
  EXPECT_TRUE(main_window.selection_light);
  EXPECT_FALSE(IsEnabled(Room::kChallenge));
  blue->Send(Preject, proposed.id, "RED");
  // Shows that the service has dealt with the rejection before the retraction is sent, so the two
  // really cross.
  blue->Await(Ldeselect);
  room->SendMessage(WM_COMMAND, Room::kRetract);  // The rejection has arrived, but the room doesn't know it yet.
  ASSERT_TRUE(HasPlaces("1/2"));
  // Sent after the rejection, this line marks the point from which the light and the button can be
  // checked.
  blue->Send(Pmessage, proposed.id, "bye");
  ASSERT_TRUE(Shows(*room, Room::kChatList, {"BLUE|first", "BLUE|second", "BLUE|bye"}));
  EXPECT_FALSE(main_window.selection_light);
  EXPECT_TRUE(IsEnabled(Room::kChallenge));

  blue->Send(Pcancel, proposed.id);
  EXPECT_TRUE(Reported(kIdLockerRoom, Room::kLeft));
  EXPECT_THAT(boxes.Take(), ElementsAre("This game has been cancelled by the proposer"));
  // Closing the room in the middle of its work must leave no call counted as outstanding.
  EXPECT_EQ(app.state.outstanding_calls, 0);
}

// The button waits until the page is sent.
TEST_F(LockerRoom, WhatIsTypedAfterAClickIsKeptWhileAPageIsOnItsWay) {
  EnterBluesRoom();
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("BLUE", true);
  testkit::WaitUntilIdle();
  // The service is held back until `Wake`, so the page is certain to be on its way when the click
  // and the typing come.
  service->Silence();
  inject::TypeText("Ready?\n");
  DoInSteps({
      [&] { return pager.IsBusy() && api().busy(); },
      [&] {
        // The pager is hidden first, so that the click and the keys go to the room. The service
        // wakes only when all the input has been injected.
        pager.Hide();
        room->Find<CTSEditBox>(Room::kEntry)->SetFocus();
        testkit::Click(room->GetDlgItem(Room::kChallenge), {skin::kGap, skin::kGap});
        inject::TypeText("hello");
        service->Wake();
        return true;
      },
  });
  Settle(*room);
  testkit::WaitUntilIdle();
  EXPECT_EQ(room->Find<CTSEditBox>(Room::kEntry)->GetText(), "hello");
}

// The click on the name chooses nobody, since the list may have changed. The words are for all.
TEST_F(LockerRoom, WhatIsWrittenAfterAClickOnANameIsKept) {
  EnterBluesRoom();
  room->Find<CTSEditBox>(Room::kEntry)->SetFocus();
  // The first round types straight after the click on the name, the second clicks the entry in
  // between. Challenging comes first, which gives the second round something to retract.
  for (const bool clicks_entry : {false, true}) {
    room->SendMessage(WM_COMMAND, clicks_entry ? Room::kRetract : Room::kChallenge);
    PressRow(*room->Find<CTSListBox>(Room::kPlayerList), 0);
    if (clicks_entry) testkit::Click(room->GetDlgItem(Room::kEntry), {skin::kGap, skin::kGap});
    inject::TypeText("hello");
    Settle(*room);
    AfxServeWaitingMessages();
    EXPECT_EQ(room->Find<CTSEditBox>(Room::kEntry)->GetText(), "hello") << clicks_entry;
    // Emptied so that the second round can't pass with the text of the first.
    room->Find<CTSEditBox>(Room::kEntry)->SetText("");
  }
}

// By the keyboard, and before the page is served.
TEST_F(LockerRoom, WhoHasGoneOnFromThePagerWritesToTheRoom) {
  EnterBluesRoom();
  room->Find<CTSEditBox>(Room::kEntry)->SetFocus();
  cPagerDlg pager(&main_window);
  pager.Create();
  pager.Show("BLUE", true);
  testkit::WaitUntilIdle();
  room->SendMessage(WM_COMMAND, Room::kChallenge);
  inject::TypeText("Ready?\n");
  // Activation and key are handed over directly, without waiting for the queue, so "h" comes right
  // behind the page's line break.
  input::Activated(main_window, true);
  input::KeyEvent(main_window, {'H', "h"});
  Settle(*room);
  AfxServeWaitingMessages();
  Settle(pager);
  EXPECT_EQ(GetActiveWindow(), main_window.m_hWnd);
  // An empty box shows both that the page has left and that the "h" didn't go to the pager.
  EXPECT_EQ(pager.Find<CTSEditBox>(cPagerDlg::kMessageBox)->GetText(), "");
  EXPECT_EQ(room->Find<CTSEditBox>(Room::kEntry)->GetText(), "h");
}

TEST_F(LockerRoom, WithdrawingAsksFirst) {
  api().CreateObj(kSample, CTSProposal::kName);
  Enter(ObjectRecord(api().GetObject()));
  // Refuses the first question only. The second one is agreed to, and the room then reports
  // `kLeft`.
  boxes.answers = {{.agree = false}};
  Click(*room, Room::kWithdraw);
  EXPECT_FALSE(room->IsBusy());
  EXPECT_TRUE(IsTalking()) << "the next blank must not withdraw it after all";
  room->SendMessage(WM_COMMAND, Room::kWithdraw);
  EXPECT_TRUE(Reported(kIdLockerRoom, Room::kLeft));
  EXPECT_EQ(boxes.Take().size(), 2u);
  // Blue's search must find nothing, so the proposal is gone from the service and not just from
  // RED's screen.
  EXPECT_TRUE(blue->List<ProposalRecord>(browser::kProposal, "", "BLUE,NOW,1,10,#,*,*").empty());
}

TEST_F(LockerRoom, WhatIsTypedBeforeABoxComesIsForTheOthers) {
  api().CreateObj(kSample, CTSProposal::kName);
  Enter(ObjectRecord(api().GetObject()));
  room->Find<CTSEditBox>(Room::kEntry)->SetFocus();
  // The keys are still waiting when the box opens. The blank among them would press its button if
  // it were delivered there.
  inject::TypeText("well done");
  CMessageBoxDlg().Show("Refused", MessageStyle::kPlain);
  EXPECT_EQ(boxes.Take().size(), 1u);
  testkit::WaitUntilIdle();
  EXPECT_EQ(room->Find<CTSEditBox>(Room::kEntry)->GetText(), "well done");
}

TEST_F(LockerRoom, TheConnectionMayEndBehindTheQuestion) {
  api().CreateObj(kSample, CTSProposal::kName);
  Enter(ObjectRecord(api().GetObject()));
  // The quit message is posted, so it is handled while the question is open, and the room's window
  // is destroyed beneath its own handler. The room must neither ask nor report a second time.
  main_window.on_report = [this](CTSDIALOG_ID, LPARAM) { room->DestroyWindow(); };
  main_window.PostMessage(kQuitMessage);
  room->SendMessage(WM_COMMAND, Room::kWithdraw);
  EXPECT_EQ(boxes.Take().size(), 1u);
  EXPECT_EQ(main_window.reports.size(), 1u);
}

}  // namespace
}  // namespace games::testing_support
