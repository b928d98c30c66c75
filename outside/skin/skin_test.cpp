/*
 * Drives real controls with injected keys and mouse input and compares the events, focus, texts
 * and pictures that come of it. The window tests share a fixture with a main window and a panel of
 * controls in it. Both write down the commands that reach them, and a test reads that log as one
 * string, which empties it. Messages have to be pumped, or the program left to become idle, before
 * a result is read. The last tests try the typing pause, the mark-up and the connection clock
 * without a window.
 */
#include "outside/skin/skin.h"

#include <gtest/gtest.h>

#include "outside/skin/controls/animated_button.h"
#include "outside/skin/controls/status.h"
#include "outside/skin/controls/toolbar.h"
#include "outside/skin/testing/pictures.h"
#include "outside/skin/typing_pause.h"
#include "platform/frame/win_thread.h"
#include "platform/window/display_driver.h"
#include "platform/window/input_clock.h"
#include "testkit/test_folder.h"
#include "testkit/time_zone.h"

namespace {

using namespace skin;
using namespace std::chrono_literals;

// The tests spell these numbers out in the expected events: 101 is kRooms, 103 kCheck, 106
// kCreate, 108 kResume and 109 kTools.
enum : unsigned { kName = 100, kRooms, kSkill, kCheck, kNow, kLater, kCreate, kSearch, kResume, kTools };

// Writes down the events of its controls as "id:event ".
class Listener : public Dialog {
 public:
  using Dialog::Dialog;
  bool OnCmdMsg(const Command& command) override {
    names_entered += command.id == kName && command.code == kGotFocus;
    // Changes of focus would clutter the log, so they are left out. The toolbar's commands are
    // kept whatever their code.
    if (command.id == kTools || (command.code != kGotFocus && command.code != kLostFocus))
      events_ += std::to_string(command.id) + ":" + std::to_string(command.code) + " ";
    return true;
  }
  std::string Events() {
    testkit::WaitUntilIdle();
    return std::exchange(events_, {});
  }
  int names_entered = 0;

 private:
  std::string events_;
};

struct Panel : Listener {
  using Listener::Listener;
  Form Layout() override {
    rooms.SetHeadings({{"Moderator", 120}, {"Room"}, {"Visitors", 56}});
    resume.SetMultiline(true);
    // Tab goes through the fields in the order given here, which a test below relies on.
    return LobbyPanel(
        Row({Title("Chat area"), Put(refresh)}),
        {Field("Users", Put(users, 0, "12")), Field("Nickname", Put(name, kName)), Above("Skill", Put(skill, kSkill)),
         Group({Put(now, kNow, "Now"), Put(later, kLater, "Later"), Put(check, kCheck, "Do not disturb")}),
         Above("Resume", Put(resume, kResume))},
        {Note("Choose a room from the list, or create one of your own and wait for other players to come in."),
         Put(rooms, kRooms)},
        {Button(kCreate, "CREATE").Default(), Button(kSearch, "SEARCH"), Button(0, "NOTICEBOARD").Disabled()});
  }
  CTSBitmapButton refresh{"Refresh"};
  CTSText users;
  CTSEditBox name, resume;
  CTSSliderCtrl skill;
  // The two buttons with the same number exclude each other; the one without a number switches on
  // its own.
  CTSRadio now{1}, later{1}, check;
  CTSListBox rooms;
};

struct Desk : Listener {
  Form Layout() override {
    return PlainWindow({650, 503},
                       {Put(status).At(5, 18), Put(help).At(520, 18), Put(quit).At(580, 18), Put(offers).At(5, 438),
                        Put(news).At(65, 438), Put(cup).At(125, 438), Put(tools, kTools).At(540, 393)});
  }
  void PaintBackground(HDC dc) override { FillSolidRect(dc, GetClientRect(), color::kBackdrop); }
  CTSConnectionStatus status;
  CTSAnimatedButton help{"Help"}, quit{"Disconnect"}, offers{"Offers"}, news{"News"}, cup{"Competitions"};
  CTSToolbar tools;
};

class Skin : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(desk.CreateHidden(Dialog::Placement::kMainWindow));
    ASSERT_TRUE(panel.emplace(desk).CreateHidden(Dialog::Placement::kChild));
    panel->SetWindowPos(HWND_TOP, 15, 80, 0, 0, SWP_NOSIZE | SWP_SHOWWINDOW);
    desk.ShowWindow(SW_SHOW);
    // There are 12 pictures for 30 rows, so row 12 starts again with picture 0.
    for (int i = 0; i < 30; ++i)
      panel->rooms.AddItem(Cells({Mark(ListPicture(i % kListPictures)) + " RED", "Room " + std::to_string(i), "3"}));
    testkit::WaitUntilIdle();
  }
  static void Press(int key, unsigned modifiers = 0) {
    inject::PressKey(key, modifiers);
    PumpKeys();
  }
  static void Type(std::string_view text) {
    inject::TypeText(text);
    PumpKeys();
  }
  static void PumpKeys() {
    // A message that the pre-translation takes must not be dispatched as well, or its key would
    // count twice.
    for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
      if (!AfxPreTranslateMessage(message)) TranslateMessage(message), DispatchMessage(message);
  }

  // The panel is made on the desk once that window exists. Being declared after it, the panel is
  // also destroyed first.
  Desk desk;
  std::optional<Panel> panel;
};

TEST_F(Skin, APanelKeepsItsControlsApartAndTheToolbarFree) {
  desk.status.SetServerClock(913712400);
  desk.status.SetShowAllowance(true);
  desk.status.SetMinutesLeft(75);
  desk.status.SetOfferLight(true);
  desk.tools.SetToolEnabled(CTSToolbar::kMail, false);
  panel->name.SetText("RED");
  panel->resume.SetText("One\r\nTwo\r\nThree\r\nFour\r\nFive\r\nSix");
  panel->now.SetValue(true);
  panel->check.SetValue(true);
  panel->rooms.SetListIndex(2);
  panel->name.SetFocus();
  testkit::WaitUntilIdle();
  KeepPicture("skin", desk);

  // Starts with the toolbar's place in the panel's coordinates. Each control is then added, so the
  // next one is compared with all before it.
  Region taken(MapWindowRect(desk.tools, *panel, desk.tools.GetClientRect()));
  for (HWND control = panel->GetTopWindow(); control; control = GetWindow(control, GW_HWNDNEXT)) {
    if (CWnd::FromHandle<CTSFrame>(control)) continue;
    const RECT place = MapWindowRect(control, *panel, GetClientRect(control));
    // The intersection equals the place itself only if the control lies wholly within the panel's
    // margins.
    EXPECT_EQ(IntersectRect(place, InflateRect(panel->GetClientRect(), -kMargin, -kMargin)), place);
    EXPECT_FALSE(taken.Touches(place)) << GetWindowText(control);
    taken.Add(place);
  }
  const CWnd& friends = desk.tools.GetTool(CTSToolbar::kFriends);
  // A point just inside the tool must hit the tool and not the panel, which was put on top.
  EXPECT_EQ(WindowFromPoint(friends.ClientToScreen({4, 4})), friends.m_hWnd);
}

TEST_F(Skin, TheClockShowsLocalTime) {
  const TestFolder folder;
  const auto picture_at = [&](const char* zone, std::int64_t seconds) {
    const testkit::TimeZone local(zone);
    desk.status.SetServerClock(seconds);
    RedrawWindow(desk, nullptr, RDW_UPDATENOW);
    inject::SavePicture(folder.Path("clock.png"), desk);
    return folder.Read("clock.png");
  };
  // 913712400 seconds are 10575 whole days and 32400 seconds, which is nine o'clock in UTC.
  constexpr std::int64_t kNine = 913712400, kHour = 3600;
  // Without this, a clock that shows the same at any time would pass the next comparison.
  EXPECT_NE(picture_at("UTC0", kNine), picture_at("UTC0", kNine + kHour));
  // In the notation of TZ, "CET-1" is one hour ahead of UTC, so both pictures show ten o'clock.
  EXPECT_EQ(picture_at("CET-1", kNine), picture_at("UTC0", kNine + kHour));
}

TEST_F(Skin, TabFollowsTheFormAndReachesTheWindowAround) {
  panel->name.SetFocus();
  for (const CWnd* next : std::initializer_list<CWnd*>{&panel->skill, &panel->now, &panel->later, &panel->check}) {
    Press(VK_TAB);
    EXPECT_EQ(GetFocus(), next->m_hWnd);
  }
  // The focus is on the check box by now: the space bar switches it (103), and Enter presses the
  // default button (106).
  Press(VK_SPACE);
  Press(VK_RETURN);
  EXPECT_EQ(panel->Events(), "103:0 106:0 ");
  EXPECT_TRUE(panel->check.GetValue());

  // The button after this one is disabled, so Tab passes over it and leaves the panel for the
  // desk.
  SetFocus(panel->GetDlgItem(kSearch));
  Press(VK_TAB);
  EXPECT_EQ(GetFocus(), desk.help.m_hWnd);
  desk.cup.SetFocus();
  for (const int key : {VK_TAB, VK_RIGHT, VK_RETURN}) Press(key);
  EXPECT_EQ(desk.Events(), "109:3 ");
}

TEST_F(Skin, DesktopsCanListAPopupByItsTitle) {
  Panel popup(desk);
  ASSERT_TRUE(popup.CreateHidden(Dialog::Placement::kPopup));
  EXPECT_EQ(popup.GetWindowText(), "Chat area");
}

TEST_F(Skin, TheFocusComesBackAfterARequest) {
  panel->rooms.SetFocus();
  panel->EnableWindow(false);
  panel->EnableWindow(true);
  EXPECT_EQ(GetFocus(), panel->rooms.m_hWnd);
}

// Windows select the whole text of a box that is entered.
TEST_F(Skin, WhoComesBackFromAnotherProgramGoesOnTypingInTheSameBox) {
  panel->name.SetFocus();
  testkit::WaitUntilIdle();
  for (const bool active : {false, true}) {
    input::Activated(desk, active);
    testkit::WaitUntilIdle();
    EXPECT_EQ(CTSEditBox::HasKeyboard(), active);
  }
  // Losing and regaining the program's activation must not count as entering the box again; moving
  // the focus to another box and back does.
  EXPECT_EQ(panel->names_entered, 1);
  panel->resume.SetFocus();
  panel->name.SetFocus();
  EXPECT_EQ(panel->names_entered, 2);
}

TEST_F(Skin, AnEditBoxAdmitsOnlyWhatItsPropertiesAllow) {
  CTSEditBox& name = panel->name;
  name.SetFilter(kLetters);
  name.SetConvertCase(CTSEditBox::kCapitals);
  name.SetMaxLength(5);
  name.SetFocus();
  Type("r1e");
  // The filter takes the "1" out of "r1e", which leaves "RE". Of the pasted text it keeps
  // "dandblue", and only "DAN" still fits into five characters.
  inject::SetClipboard("d-and blue");
  testkit::WaitUntilIdle();
  Press('V', MK_CONTROL);
  EXPECT_EQ(name.GetText(), "REDAN");
  panel->Events();
  // In capitals this is the text that the box holds already, so no change is reported.
  name.SetText("redan");
  EXPECT_EQ(panel->Events(), "");
  name.SetText("blue");
  panel->resume.SetText("new");
  EXPECT_EQ(panel->Events(), "100:1 108:1 ");
}

TEST_F(Skin, AListReportsTheUserAndKeepsItsSelectionOnItsRow) {
  CTSListBox& rooms = panel->rooms;
  testkit::Click(rooms, {20, rooms.GetRowRect(3).top + 2});
  EXPECT_EQ(panel->Events(), "101:1 101:0 ");
  rooms.InsertItem(0, "first");
  // The new row pushes the selected one from 3 to 4. Deleting that row then leaves nothing
  // selected.
  EXPECT_EQ(rooms.GetListIndex(), 4);
  rooms.DeleteItem(4);
  EXPECT_EQ(rooms.GetListIndex(), CTSListBox::kNone);

  inject::TurnWheel(rooms.ClientToScreen({20, 40}), 1);
  // The log was emptied after the click, so this covers the insertion, the deletion and the wheel:
  // none of them is reported as the user's choice.
  EXPECT_EQ(panel->Events(), "");
  EXPECT_EQ(rooms.GetTopIndex(), 3);
  Press(VK_END);
  EXPECT_TRUE(rooms.IsAtEnd());
  Press(VK_SPACE);
  Press(VK_RETURN);
  // With a default button, Enter went to it (106:0). Without one, Enter counts as a click on the
  // list (101:0).
  panel->SetDefaultButton(0);
  Press(VK_RETURN);
  EXPECT_EQ(panel->Events(), "101:1 101:0 106:0 101:0 ");
}

TEST_F(Skin, AListThatIsReadAgainTakesNoClickAway) {
  CTSListBox& rooms = panel->rooms;
  std::vector<std::string> rows;
  for (int row = 0; row < rooms.GetCount(); ++row) rows.push_back(rooms.GetText(row));
  rows.push_back("new");
  const POINT third = rooms.ClientToScreen({20, rooms.GetRowRect(3).top + 2});
  // In the first round the rows before the new last one are unchanged, so row 3 is the same at
  // press and release and the click counts. In the second round the first row is gone, so another
  // row lies under the mouse at release and only the change of selection is reported.
  for (const std::string expected : {"101:1 101:0 ", "101:1 "}) {
    rooms.SetListIndex(CTSListBox::kNone);
    inject::PressMouse(third);
    testkit::WaitUntilIdle();
    rooms.SetItems(rows);
    inject::ReleaseMouse(third);
    testkit::WaitUntilIdle();
    EXPECT_EQ(panel->Events(), expected);
    rows.erase(rows.begin());
  }
}

TEST_F(Skin, ADoubleClickIsNotForThePanelThatTheFirstPressOpened) {
  // Has to live until the end of the test, so that all presses fall into one moment and only their
  // places tell them apart.
  const input::OneMoment moment;
  const auto press = [&](int x) {
    const POINT row = panel->rooms.ClientToScreen({x, panel->rooms.GetRowRect(3).top + 2});
    inject::PressMouse(row);
    inject::ReleaseMouse(row);
    PumpKeys();
  };
  Panel next(desk);
  ASSERT_TRUE(next.CreateHidden(Dialog::Placement::kChild));
  for (int row = 0; row < 20; ++row) next.rooms.AddItem("room");
  press(20);
  panel->ShowWindow(SW_HIDE);
  next.SetWindowPos(HWND_TOP, 15, 80, 0, 0, SWP_NOSIZE | SWP_SHOWWINDOW);
  press(20);
  EXPECT_NE(GetFocus(), next.rooms.m_hWnd);
  // This press is 60 pixels away from the last one, so it counts as a new click and the list takes
  // the focus.
  press(80);
  EXPECT_EQ(GetFocus(), next.rooms.m_hWnd);
}

TEST_F(Skin, RadioButtonsExcludeEachOtherAndHandlesDoNotCross) {
  panel->check.SetValue(true);
  panel->now.DoClick();
  panel->later.DoClick();
  // A second click on the chosen radio button must leave it chosen.
  panel->later.DoClick();
  EXPECT_TRUE(!panel->now.GetValue() && panel->later.GetValue() && panel->check.GetValue());

  panel->skill.SetUpperSetting(1);
  panel->skill.SetFocus();
  // The lower handle stops at 1, where the upper one stands, however often Right is pressed. The
  // space bar passes the keys to the upper handle, which the last Right moves from 1 to 2.
  for (const int key : {VK_RIGHT, VK_RIGHT, VK_SPACE, VK_RIGHT}) Press(key);
  EXPECT_EQ(std::pair(panel->skill.GetLowerSetting(), panel->skill.GetUpperSetting()), std::pair(1, 2));
}

TEST(TypingPause, DropsWhatIsTypedOn) {
  struct Key {
    char character;
    DWORD pause;
    bool is_dropped;
    WPARAM code = 0;
  };
  // A space is text and is dropped even after a long pause, while Enter gets through only after
  // one. Shift passes without ending the wait, so the "H" is still dropped. Tab after a pause ends
  // the wait, so the space that follows so soon is let through.
  const std::vector<Key> text{{' ', 2000, true}, {'\r', 100, true}, {'\r', 600, false}},
      capitals{{0, 600, false, VK_SHIFT}, {'H', 100, true}, {'\b', 600, true, VK_BACK}, {' ', 600, true}},
      choice{{'\t', 600, false}, {' ', 100, false}};
  for (const std::vector<Key>& keys : {text, capitals, choice}) {
    TypingPause typing;
    typing.Await(true);
    MSG message{.message = WM_KEYDOWN, .time = GetTickCount()};
    for (const Key& key : keys) {
      message.time += key.pause;
      // Drops reads the character from bits 16 to 23.
      message.lParam = LPARAM(key.character) << 16;
      message.wParam = key.code;
      EXPECT_EQ(typing.Drops(message), key.is_dropped) << int(key.character) << " after " << key.pause;
    }
  }
}

TEST(Markup, EscapedTextShowsAsTyped) {
  // "a{" is the hard case: escaped and joined it gives "a{{{I7}", which reads as "a{" and the
  // picture. With a single brace, "a{{I7}" would show as "a{I7}" and the picture would be lost.
  for (const std::string typed : {"{c1}X{c2}", "{{I7}", "a{", "{I99}{c0}{x1}"})
    EXPECT_EQ(ParseRow("RED{c2}" + Escape(typed) + "{I7}"),
              (std::vector<RowPiece>{{.text = "RED"}, {.column = 1, .text = typed}, {.column = 1, .picture = 7}}));
}

TEST(ConnectionClock, TakesAConnectionsMinutesOffTheAllowance) {
  const ConnectionClock::Time start;
  ConnectionClock clock;
  clock.SetMinutesLeft(5, start);
  EXPECT_EQ(clock.MinutesLeft(start + 10min), 5);  // offline
  clock.Start(start + 10min);
  // A second start changes nothing: 2 minutes and 59 seconds after the first one, 2 whole minutes
  // are counted.
  clock.Start(start + 11min);
  EXPECT_EQ(clock.MinutesConnected(start + 12min + 59s), 2);
  // Ten minutes of connection exceed the allowance of 5, and the rest stops at 0.
  EXPECT_EQ(clock.MinutesLeft(start + 20min), 0);
  clock.Stop(start + 13min);
  EXPECT_EQ(clock.MinutesConnected(start + 30min), 0);
  // The connection lasted from minute 10 to minute 13, so 3 of the 5 minutes are gone.
  EXPECT_EQ(clock.MinutesLeft(start + 30min), 2);
}

}  // namespace
