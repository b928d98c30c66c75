/*
 * Plays through the chat windows against a test service, with RED at the windows and BLUE and
 * GREEN as other players. The fixture opens the chat area and takes the main window's part in
 * showing a room. The tests cover the order and form of lines, ignoring, a lost connection,
 * searching and creating, and above all that clicks and keys meant for one room do not end up in
 * another.
 */
#include "games/lobby/chat/chat_area_dlg.h"
#include "games/lobby/chat/chat_create_dlg.h"
#include "games/lobby/chat/chat_room_dlg.h"
#include "games/lobby/chat/chat_search_dlg.h"
#include "games/lobby/testing/lobby_test.h"

namespace games::testing_support {
namespace {

using enum ServerCode;
using testing::ElementsAre;
using testing::HasSubstr;

class Chat : public LobbyTest {
 protected:
  Chat() {
    // The pointer in LPARAM is valid only during this call, which is enough because CChatRoomDlg
    // copies the room.
    main_window.on_show = [this](CTSDIALOG_ID, LPARAM room) {
      area->ShowWindow(SW_HIDE);
      (new CChatRoomDlg(&main_window, *reinterpret_cast<const CTSChatRoom*>(room)))->Create();
    };
    area->Create();
  }

  CChatAreaDlg* const area = new CChatAreaDlg(&main_window);
};

TEST_F(Chat, LinesArriveInOrderAndAsTheyWereTyped) {
  constexpr int kRoom = TestService::kOfficialChatRoom;
  ClickRow(*area, CChatAreaDlg::kRoomList, 0);
  CChatRoomDlg& room = Await<CChatRoomDlg>();
  Settle(room);
  // BLUE has to enter first, since the room drops lines from people who are not among its
  // visitors.
  blue->Send(Pforumin, kRoom);
  blue->Send(Pforumchat, kRoom, "{c1}X{c2} :)");
  ASSERT_TRUE(Shows(room, CChatRoomDlg::kChatLines, {"BLUE|{c1}X{c2} <7>"}));
  // The third line holds only spaces and must not appear.
  inject::TypeText("one\ntwo\n   \n");
  ASSERT_TRUE(Shows(room, CChatRoomDlg::kChatLines, {"BLUE|{c1}X{c2} <7>", "RED|one", "RED|two"}));
  KeepPicture("chat_room", main_window);

  std::vector<std::string> last_lines;
  for (int line = 1; line <= 40; ++line) {
    blue->Send(Pforumchat, kRoom, std::to_string(line));
    if (line > 40 - ChatList::kRoomRows) last_lines.push_back("BLUE|" + std::to_string(line));
  }
  ASSERT_TRUE(Shows(room, CChatRoomDlg::kChatLines, last_lines));
  EXPECT_TRUE(room.Find<CTSListBox>(CChatRoomDlg::kChatLines)->IsAtEnd());

  // BLUE came last and so stands in the last row, behind RED.
  ClickRow(room, CChatRoomDlg::kVisitorList, 2);
  Await<CIFPlayerDetails>().SendMessage(WM_COMMAND, CIFPlayerDetails::kFirstButton + kIgnorePlayer);
  ASSERT_TRUE(Eventually([&] { return Rows(room, CChatRoomDlg::kVisitorList).back() == "BLUE|<8>"; }));
  blue->Send(Pforumchat, kRoom, "unheard");
  // The departure is sent after the unheard line. Once it shows in the list, the line has been
  // dealt with, and the next check can tell that it was not shown.
  blue->Send(Pforumout, kRoom);
  ASSERT_TRUE(Eventually([&] { return Rows(room, CChatRoomDlg::kVisitorList).back() == "RED|<7>"; }));
  EXPECT_EQ(Rows(room, CChatRoomDlg::kChatLines), last_lines);

  service->Kill();
  EXPECT_TRUE(Reported(kIdChatRoom, CChatRoomDlg::kLost));
  EXPECT_EQ(boxes.Take().size(), 1u);
}

// Another room may stand there by then.
TEST_F(Chat, AClickWhileTheRoomsAreReadEntersNone) {
  Settle(*area);
  // Sent directly, so that the click on the row comes while the refresh is still under way.
  area->SendMessage(WM_COMMAND, CChatAreaDlg::kRefresh);
  PressRow(*area->Find<CTSListBox>(CChatAreaDlg::kRoomList), 0);
  Settle(*area);
  AfxServeWaitingMessages();
  Settle(*area);
  EXPECT_TRUE(area->IsWindowVisible());
}

// The keys would choose another one from the list.
TEST_F(Chat, WhatIsSaidInARoomThatHasFilledUpIsSaidInNoOther) {
  const int den = blue->Create(RForumRecord{.name = "Blue den", .kind = 'T', .visitorLimit = 2}).id;
  Click(*area, CChatAreaDlg::kRefresh);
  ASSERT_TRUE(Eventually([&] { return Rows(*area, CChatAreaDlg::kRoomList).size() == 2; }));
  const std::vector<std::string> rows = Rows(*area, CChatAreaDlg::kRoomList);
  TestPlayer green(service->port(), "GREEN");
  // They enter after the list has been read, so the area still believes that there is space. The
  // refusal must come from the service.
  for (TestPlayer* visitor : {&*blue, &green}) {
    visitor->Send(Pforumin, den);
    visitor->Await(Rforumin);
  }
  // The comparison serves as the row number: 1 if the den is in the second row, otherwise 0.
  PressRow(*area->Find<CTSListBox>(CChatAreaDlg::kRoomList), rows[1].find("Blue den") != std::string::npos);
  inject::TypeText("see you all\nand more\n");
  ASSERT_TRUE(Eventually([&] { return boxes.Any() && !area->IsBusy(); }));
  AfxServeWaitingMessages();
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("is full")));
  EXPECT_TRUE(area->IsWindowVisible());
}

TEST_F(Chat, WhatIsTypedOnForARoomThatHasClosedIsSaidInNoOther) {
  Settle(*area);
  // A report with code 0, as after a room that has closed, makes the area resume. The keys typed
  // next must not pick a room.
  area->PostMessage(kQuitMessage, kIdChatRoom);
  inject::TypeText("see you tomorrow\n");
  AfxServeWaitingMessages();
  Settle(*area);
  EXPECT_TRUE(area->IsWindowVisible());
}

TEST_F(Chat, RoomsAreSearchedAndCreated) {
  const int den = blue->Create(RForumRecord{.name = "Blue den", .kind = 'T', .visitorLimit = 2}).id;
  TestPlayer green(service->port(), "GREEN");
  // Here the den is full before the search reads it, so the area itself refuses the click by the
  // numbers in its list.
  for (TestPlayer* visitor : {&*blue, &green}) {
    visitor->Send(Pforumin, den);
    visitor->Await(Rforumin);
  }
  Click(*area, CChatAreaDlg::kSearch);
  Await<CChatSearchDlg>();
  KeepPicture("chat_search", GetActiveWindow());
  // Part of the name is enough to find the room, and the line break presses SEARCH, the default
  // button.
  inject::TypeText("den\n");
  ASSERT_TRUE(Shows(*area, CChatAreaDlg::kRoomList, {"BLUE|Blue den|2"}));
  KeepPicture("chat_area", main_window);
  ClickRow(*area, CChatAreaDlg::kRoomList, 0);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("is full")));

  Click(*area, CChatAreaDlg::kCreate);
  CChatCreateDlg& create = Await<CChatCreateDlg>();
  Settle(create);
  KeepPicture("chat_create", create);
  // The tab leads from the name to the limit, and 26 is one more than is allowed.
  inject::TypeText("Red den\t26\n");
  ASSERT_TRUE(Eventually([&] { return boxes.Any(); }));
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("at most 25 visitors")));
  create.Find<CTSEditBox>(CChatCreateDlg::kLimit)->SetText("5");
  // A moderated room shows the moderator's talk. RED has created it and is its moderator, so the
  // line typed below must appear there.
  Click(create, CChatCreateDlg::kModerated);
  Click(create, CChatCreateDlg::kCreate);
  CChatRoomDlg& room = Await<CChatRoomDlg>();
  ASSERT_TRUE(Shows(room, CChatRoomDlg::kVisitorList, {"RED|<10>"}));
  inject::TypeText("Order!\n");
  EXPECT_TRUE(Shows(room, CChatRoomDlg::kModeratorTalk, {"RED|Order!"}));
  Click(room, CChatRoomDlg::kNewProposal);
  EXPECT_TRUE(Reported(kIdChatRoom, CChatRoomDlg::kToNewProposal));
  EXPECT_EQ(app.state.outstanding_calls, 0);
}

}  // namespace
}  // namespace games::testing_support
