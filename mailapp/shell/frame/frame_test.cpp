/*
 * Runs the main window inside a started application and checks how it handles keys, closing, find,
 * commands of other programs, the session's end and new mail. Note, NoteView and NoteFrame make up
 * a small writer window with a header bar, and Note counts the commands that reach the document.
 * RunCommand(ID_APP_ABOUT) returns only after its dialog has closed, so whatever must happen
 * behind the dialog is handed to WhenIdle beforehand. Messages are handled only while this thread
 * lets them run, which is why Settle or WaitUntilIdle stands between an action and its check.
 */
#include <chrono>
#include <future>

#include "core/app/inter_app.h"
#include "core/app/tick_timer.h"
#include "mailapp/shell/app/command_line.h"
#include "mailapp/shell/frame/find_replace_dialog.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/frame/header_bar.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/window/display_driver.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/sign_on/handed_command.h"
#include "uikit/views/xmdi_view.h"

namespace mailapp {
namespace {

enum : unsigned { kBarDialog = 39901, kSubject = 301, kButton };

const DialogTable kBar{
    kBarDialog, "", {.page = true}, layout::Row{layout::Edit{kSubject}, layout::Button{kButton, "Go"}}};

struct Note : DocOff {
  const MessageMap& Messages() override {
    // Copy is counted like the button, so a Ctrl+C that slips past the header bar to the document
    // shows up in commands.
    static const MessageMap map{DocOff::Messages(),
                                {OnCommand(kButton, &Note::Count), OnCommand(ID_EDIT_COPY, &Note::Count)}};
    return map;
  }
  void Count() { commands++; }
  int commands = 0;
};

struct NoteView : uikit::XMDIView {
  void OnDraw(HDC) override {}
};

struct NoteFrame : FrameKid {
  struct Bar : HeaderBar {
    uikit::XEdit subject{*this, kSubject};
  } bar;

  HeaderBar* GetDialogBar() override { return &bar; }
  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override {
    // Create comes first because OnInitialUpdate binds controls that must already exist. Returning
    // false stops the creation of the window.
    if (!bar.Create(m_hWnd, kBarDialog)) return false;
    bar.OnInitialUpdate();
    return FrameKid::OnCreateClient(window, context);
  }
};

class FrameTest : public ApplicationFixture {
 protected:
  Note& OpenNote() {
    auto* note = new Note;
    note->SetTitle("Note");
    EXPECT_TRUE(GetApp().OpenFrame(note, DocTemplate::Of<NoteFrame, NoteView>(kMailWriterWindow)));
    Settle();
    return *note;
  }
  void Delete(const items::MessageItem& item) {
    box().SelectItem(item, true);
    PressKey('D', MK_CONTROL);
  }
  // A count that fails gives 99, which no test expects, so it can't pass for an empty basket.
  unsigned CountWaste() { return GetApp().mail().CountWasteBasket(GetApp().seat()).value_or(99); }
  FrameOff& frame() { return GetApp().frame(); }
};

TEST_F(FrameTest, KeysOfADocumentWindowReachTheMainWindowsCommands) {
  // Ctrl+B is pressed in a document window, which doesn't handle it, and ends in OnAddressBook.
  // The second menu shows that the menu bar has changed with the window.
  PressKey('B', MK_CONTROL);
  EXPECT_EQ(WindowTitles().front(), "Address book");
  EXPECT_EQ(GetMenuString(GetMenu(frame()), 1, MF_BYPOSITION), "&Address");
}

TEST_F(FrameTest, ClosingMinimizesADeskWindowAndClosesOthers) {
  OpenNote().frame()->SendMessage(WM_CLOSE);
  EXPECT_FALSE(FindDocument("Note"));
  box().frame()->SendMessage(WM_CLOSE);
  EXPECT_TRUE(box().IsFrameMinimized());
}

TEST_F(FrameTest, TheMaximizedStatePassesOnlyToWindowsThatHadIt) {
  // The box was not maximized itself, so it must not take over the state when the maximized note
  // closes.
  OpenNote().frame()->MDIMaximize();
  FindDocument("Note")->frame()->SendMessage(WM_CLOSE);
  EXPECT_FALSE(box().frame()->IsZoomed());

  // Now the box is maximized first. The note opens maximized as well, and closing it must leave
  // the box both maximized and active.
  box().frame()->MDIMaximize();
  ASSERT_TRUE(OpenNote().frame()->IsZoomed());
  FindDocument("Note")->frame()->SendMessage(WM_CLOSE);
  EXPECT_TRUE(box().frame()->IsZoomed());
  EXPECT_EQ(ActiveDocument(), &box());

  OutTrayDoc()->BringToFront();
  OutTrayDoc()->frame()->SendMessage(WM_CLOSE);
  EXPECT_TRUE(box().frame()->IsZoomed());
  // The brackets mark a minimized window: closing a desk window such as the out tray only
  // minimizes it.
  EXPECT_EQ(WindowTitles().back(), "[Out tray]");

  box().frame()->SendMessage(WM_CLOSE);
  EXPECT_THAT(WindowTitles(), testing::Each(testing::StartsWith("[")));
}

TEST_F(FrameTest, TheHeaderBarKeepsEditKeysAndPassesCommandsOn) {
  Note& note = OpenNote();
  auto& bar = static_cast<NoteFrame*>(note.frame())->bar;
  EXPECT_EQ(note.GetViews()[0]->GetWindowRect().top, bar.GetWindowRect().bottom);
  EXPECT_EQ(Width(bar.GetWindowRect()), Width(note.frame()->GetClientRect()));

  bar.subject.SetFocus();
  TypeText("Hello");
  bar.subject.SetSel(0, -1);
  // HeaderBar sends Ctrl+C to IsDialogMessage, so the edit copies its own selection. As a key of
  // the frame it would become ID_EDIT_COPY and raise commands to 1.
  PressKey('C', MK_CONTROL);
  EXPECT_EQ(inject::GetClipboard(), "Hello");
  EXPECT_EQ(note.commands, 0);

  note.frame()->NoteFocus(true);
  // The bar has no handler for the button, so the command travels on to the document.
  // RestoreBarFocus must then bring back the edit that had the focus before the click.
  SendMessage(bar.GetDlgItem(kButton), BM_CLICK);
  EXPECT_EQ(note.commands, 1);
  EXPECT_TRUE(note.frame()->RestoreBarFocus());
  EXPECT_EQ(GetFocus(), bar.subject.m_hWnd);
}

TEST_F(FrameTest, TheFindDialogKeepsItsStateForTheNext) {
  // The find state outlives a dialog, so it is cleared of what earlier tests may have left.
  SetFindState({});
  frame().OpenReplace(*OpenNote().GetViews()[0]);
  const HWND dialog = frame().find_dialog()->window();
  TypeText("moor");
  EXPECT_TRUE(IsWindowEnabled(GetDlgItem(dialog, FIND_REPLACE_ALL)));
  EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, FIND_REPLACE)));
  CheckDlgButton(dialog, FIND_MATCH_CASE, 1);
  PressKey(VK_ESCAPE);
  EXPECT_FALSE(frame().find_dialog());
  EXPECT_EQ(GetFindState().find_text, "moor");
  // Only the match case box was ticked; FR_DOWN is there from the default state.
  EXPECT_EQ(GetFindState().flags, FR_DOWN | FR_MATCHCASE);
}

// Behind the question, the new letter would look like what is asked about, and its text would answer.
TEST_F(FrameTest, ACommandOfAnotherProgramWaitsForTheAnswerToAQuestion) {
  std::future<bool> handed_over;
  testkit::WhenIdle([&] {
    // The command is handed over on a second thread, because the call needs this one to go on
    // handling messages until it is done.
    handed_over = std::async(std::launch::async, [] { return uikit::HandCommandOver("mailto:zoe@example.org"); });
    while (handed_over.wait_for(std::chrono::seconds(0)) != std::future_status::ready) testkit::WaitUntilIdle();
    // The command has been taken but waits in waiting_commands_: the dialog disables the main
    // window, and ApplyNotices runs commands only while that is enabled.
    EXPECT_FALSE(dynamic_cast<DocWText*>(ActiveDocument()));
    inject::PressKey(VK_ESCAPE);
  });
  RunCommand(ID_APP_ABOUT);
  EXPECT_TRUE(handed_over.get());
  EXPECT_TRUE(dynamic_cast<DocWText*>(ActiveDocument()));
}

TEST_F(FrameTest, ALetterOfAnotherProgramTakesTheKeyboardFromFind) {
  frame().OpenFind(*OpenNote().GetViews()[0]);
  const HWND find = frame().find_dialog()->window();
  TypeText("moor");
  // Plays the user's switch to another program, so the find dialog is no longer active when the
  // command comes.
  input::Activated(find, false);
  Settle();
  auto handed_over = std::async(std::launch::async, [] { return uikit::HandCommandOver("mailto:?subject=Hi"); });
  while (handed_over.wait_for(std::chrono::seconds(0)) != std::future_status::ready) Settle();
  Settle();
  // The command names no recipient, so the typed address must land in the letter's empty To field
  // and not in the find dialog.
  TypeText("zoe@example.org");
  auto* writer = dynamic_cast<DocWText*>(ActiveDocument());
  ASSERT_TRUE(writer);
  EXPECT_THAT(writer->ReadHeader().GetTo(), testing::ElementsAre("zoe@example.org"));
}

// The desktop minimises and restores a dialog with the main window.
TEST_F(FrameTest, ASecondStartBringsAnOpenDialogBackWithTheFocus) {
  testkit::WhenIdle([&] {
    const HWND dialog = GetActiveWindow(), button = GetFocus();
    const auto report = [&](int kind) {
      // The test plays the desktop's part and reports the new state for both windows, the main
      // window and its dialog.
      for (const HWND window : {frame().m_hWnd, dialog}) input::Placed(window, ::GetWindowRect(window), kind);
      testkit::WaitUntilIdle();
    };
    report(SIZE_MINIMIZED);
    input::Activated(dialog, false);
    testkit::WaitUntilIdle();
    EXPECT_EQ(GetFocus(), 0u);
    // This is what a second start posts. The restored state is reported only afterwards, as the
    // desktop would do it.
    frame().PostMessage(FocusMessage());
    testkit::WaitUntilIdle();
    report(SIZE_RESTORED);
    EXPECT_EQ(GetFocus(), button);
    inject::PressKey(VK_ESCAPE);
  });
  RunCommand(ID_APP_ABOUT);
}

TEST_F(FrameTest, PointersFromOtherProgramsAreNotFollowed) {
  frame().OpenFind(*box().ActiveView());
  // The value is no pointer to anything. The handlers must answer 0 without following it, also
  // while a find dialog is open.
  constexpr LPARAM kWild = 0x1234;
  for (const char* name : {"LarkmoorKicker", "LarkmoorDragDrop", "commdlg_FindReplace", "LarkmoorSpellCheck"})
    for (const WPARAM wparam : {0u, 1u, 21u})
      EXPECT_EQ(frame().SendMessage(RegisterWindowMessage(name), wparam, kWild), 0);
}

TEST_F(FrameTest, ExitEmptiesTheWasteBasketButTheSessionsEndDoesNot) {
  Delete(Receive("Old"));
  ASSERT_EQ(CountWaste(), 1u);
  EXPECT_TRUE(frame().SendMessage(WM_QUERYENDSESSION));
  frame().SendMessage(WM_ENDSESSION, true);
  EXPECT_THAT(folder.Read("larkmoor/user001/LARKMOOR.INI"), testing::HasSubstr("ChildMax"));
  // This start follows the session's end, so the message is still in the basket. The next Restart
  // ends the program in the ordinary way, which empties it.
  ASSERT_TRUE(Restart());
  EXPECT_EQ(CountWaste(), 1u);
  ASSERT_TRUE(Restart());
  EXPECT_EQ(CountWaste(), 0u);
}

TEST_F(FrameTest, ACloseWaitsUntilTheOpenDialogHasGone) {
  testkit::WhenIdle([&] { frame().PostMessage(WM_CLOSE); });
  RunCommand(ID_APP_ABOUT);
  ASSERT_TRUE(GetApp().main_window());
  // The close was put off, not lost. Running the timers as if two seconds had passed makes the
  // retry due without waiting.
  core::RunTickTimers(GetTickCount() + 2000);
  Settle();
  EXPECT_FALSE(GetApp().main_window());
}

TEST_F(FrameTest, NewMailIsAnnouncedWhileTheProgramIsMinimized) {
  const auto is_topmost = [&] { return bool(frame().GetExStyle() & WS_EX_TOPMOST); };
  Receive("Seen");
  frame().ShowWindow(SW_MINIMIZE);
  Settle();
  // Mail that came before minimizing counts as seen, because OnMinimized marks the changes in each
  // box.
  EXPECT_FALSE(is_topmost());
  StoreMessage(HeaderOf("New"), {"Hello"});
  // The message was stored without a notice, so this one has to make the window look at its boxes.
  // The icon then shows itself by becoming topmost.
  frame().PostMessage(RegisterWindowMessage(core::kInterAppMessage), core::kMessageFiled, box().box_id());
  Settle();
  EXPECT_TRUE(is_topmost());
  frame().PostMessage(FocusMessage());
  Settle();
  EXPECT_FALSE(frame().IsIconic());
  EXPECT_FALSE(is_topmost());
}

}  // namespace
}  // namespace mailapp
