/*
 * Runs dialogs with injected input and checks their focus, default buttons, keys, results and
 * failures. Run blocks until the dialog has ended, so its key presses and checks are handed to
 * WhenIdle beforehand and take place while the dialog is open. The procedure in Run stores the
 * handle in dialog_, which is how those tasks reach the dialog. Tests that only need the controls
 * call CreateDialog instead and destroy the window themselves.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/dialogs/dialog_table.h"
#include "testkit/windows.h"

using namespace layout;
using namespace testkit;

namespace {

// CheckRadioButton takes the radio buttons as a range of ids, so kFirst to kThird must stay
// consecutive.
enum { kName = 100, kLines, kFirst, kSecond, kThird, kMark, kMore };

// Tab follows the order of this table, on which the cases in FollowsItsKeys depend. The third
// radio button is disabled so that the arrows have something to skip.
const DialogTable kDialog{
    0,
    "Dialog",
    Row{Label{"&Name"}, Edit{kName}},
    Edit{kLines}.Lines(2),
    Radio{kFirst, "&First"},
    Radio{kSecond, "&Second"},
    Radio{kThird, "&Third"}.Disabled(),
    Check{kMark, "Mar&k"},
    Row{Button{kMore, "&More"}},
    Buttons{IDOK, IDCANCEL},
};

class DialogTest : public testing::Test {
 protected:
  DialogTest() {
    RegisterStandardControls();
    RegisterClass({.name = "DialogOwner"});
    owner_ = CreateWindowEx({.class_name = "DialogOwner",
                             .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE,
                             .x = 10,
                             .y = 10,
                             .cx = 400,
                             .cy = 300});
    SetActiveWindow(owner_);
    WaitUntilIdle();
  }
  ~DialogTest() override { DestroyWindow(owner_); }

  // Ends with the first command that isn't a notification.
  std::intptr_t Run(const DialogTable& table = kDialog) {
    return DialogBox(table, owner_, [this](HWND dialog, UINT message, WPARAM wparam, LPARAM) -> LRESULT {
      dialog_ = dialog;
      // A notification has its code in the high word. Other commands, such as a click on the check
      // box, are recorded but leave the dialog open.
      if (message == WM_COMMAND && !HIWORD(wparam)) {
        commands_.push_back(LOWORD(wparam));
        if (LOWORD(wparam) == IDOK || LOWORD(wparam) == IDCANCEL || LOWORD(wparam) == kMore)
          return EndDialog(dialog, LOWORD(wparam));
      }
      // True for WM_INITDIALOG lets the dialog set the first focus itself, which is the name field
      // here.
      return message == WM_INITDIALOG;
    });
  }

  HWND owner_ = 0, dialog_ = 0;
  std::vector<unsigned> commands_;
};

TEST_F(DialogTest, RunsUntilItsEndAndGivesTheFocusBack) {
  HWND edit =
      CreateWindowEx({.class_name = "Edit", .style = WS_CHILD | WS_VISIBLE, .cx = 50, .cy = 20, .parent = owner_});
  SetFocus(edit);
  MessageTrace trace{{{owner_, "owner"}, {edit, "edit"}}, {WM_ENABLE, WM_ACTIVATE, WM_KILLFOCUS, WM_SETFOCUS}};
  std::string opened;
  WhenIdle([&] {
    // The dialog has no handle before it runs, so the trace can learn its name only here.
    trace.Name(dialog_, "dialog");
    opened = trace.Take();
    EXPECT_FALSE(IsWindowEnabled(owner_));
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), unsigned{kName});
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(Run(), IDOK);
  EXPECT_FALSE(IsWindow(dialog_));
  EXPECT_NE(opened.find("owner WM_ENABLE 0"), std::string::npos) << opened;
  const std::string closed = trace.Take();
  // The owner has to be enabled before the dialog gives up its activation, as a disabled window
  // can't take it over. If the owner's line is missing, find returns npos, the largest value, and
  // the comparison fails too.
  EXPECT_LT(closed.find("owner WM_ENABLE 1"), closed.find("dialog WM_ACTIVATE")) << closed;
  EXPECT_EQ(GetActiveWindow(), owner_);
}

TEST_F(DialogTest, KeepsWhatWasTypedBeforeItFromItsOwner) {
  HWND edit =
      CreateWindowEx({.class_name = "Edit", .style = WS_CHILD | WS_VISIBLE, .cx = 50, .cy = 20, .parent = owner_});
  // The character is already waiting in the queue when the dialog opens, and the field must still
  // be empty after it has closed.
  PostMessage(edit, WM_CHAR, 'x');
  WhenIdle([] { inject::PressKey(VK_RETURN); });
  EXPECT_EQ(Run(), IDOK);
  EXPECT_EQ(GetWindowText(edit), "");
}

TEST_F(DialogTest, FollowsItsKeys) {
  struct Press {
    int key;
    unsigned with = 0;
  };
  struct Case {
    const char* what;
    unsigned from;
    std::vector<Press> keys;
    unsigned focus;  // afterwards; 0: the dialog has ended
    unsigned command;
  };
  // In the third case Shift+Tab leads from kLines to kName, and two Tabs lead back over kLines to
  // kSecond, because that one is checked and not kFirst. In the first case with an arrow, Down
  // from kSecond passes the disabled kThird and wraps round to kFirst.
  const Case cases[] = {
      {"Tab goes on", kName, {{VK_TAB}}, kLines, 0},
      {"Tab leaves radio buttons", kFirst, {{VK_TAB}}, kMark, 0},
      {"Tab enters them at the chosen one", kLines, {{VK_TAB, MK_SHIFT}, {VK_TAB}, {VK_TAB}}, kSecond, 0},
      {"Shift+Tab goes back, round the start", kName, {{VK_TAB, MK_SHIFT}}, IDCANCEL, 0},
      {"arrows stay in the group and skip what is disabled", kSecond, {{VK_DOWN}}, kFirst, 0},
      {"arrows belong to a field", kName, {{VK_DOWN}}, kName, 0},
      {"Alt and a letter lead past the label", kMark, {{'N', inject::kAlt}}, kName, 0},
      {"a letter alone will do where nothing is typed", kMark, {{'N'}}, kName, 0},
      {"but not in a field", kName, {{'K'}}, kName, 0},
      {"a button's letter presses it", kName, {{'M', inject::kAlt}}, 0, kMore},
      {"Enter presses the focused button", kMore, {{VK_RETURN}}, 0, kMore},
      {"or the default one", kMark, {{VK_RETURN}}, 0, IDOK},
      {"Enter belongs to a field of several lines", kLines, {{VK_RETURN}}, kLines, 0},
      {"Escape cancels", kName, {{VK_ESCAPE}}, 0, IDCANCEL},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    commands_.clear();
    unsigned focus = 0;
    WhenIdle([&] {
      // Each case opens a new dialog, so the choice and the starting focus have to be set again
      // before the keys are pressed.
      CheckRadioButton(dialog_, kFirst, kThird, kSecond);
      SetFocus(GetDlgItem(dialog_, c.from));
      for (const Press& press : c.keys) inject::PressKey(press.key, press.with);
    });
    // A key that should leave the dialog open needs a second task, which reads the focus and ends
    // the dialog with 0, the command listed for those cases. Where c.focus is 0, the key itself
    // has to end it.
    if (c.focus)
      WhenIdle([&] {
        focus = GetDlgCtrlID(GetFocus());
        EndDialog(dialog_, 0);
      });
    const std::intptr_t result = Run();
    EXPECT_EQ(focus, c.focus);
    EXPECT_EQ(result, std::intptr_t(c.command));
  }
}

TEST_F(DialogTest, ShowsWhichButtonEnterPresses) {
  // Lists every one of the three buttons that is marked as the default, so comparing with a single
  // id also proves that the others have lost the mark.
  const auto defaults = [&] {
    std::vector<unsigned> ids;
    for (unsigned id : {unsigned{kMore}, unsigned{IDOK}, unsigned{IDCANCEL}})
      if (SendDlgItemMessage(dialog_, id, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON) ids.push_back(id);
    return ids;
  };
  WhenIdle([&] {
    EXPECT_EQ(defaults(), std::vector<unsigned>{IDOK});
    SendMessage(dialog_, WM_NEXTDLGCTL, GetDlgItem(dialog_, kMore), true);
    EXPECT_EQ(defaults(), std::vector<unsigned>{kMore});
    // The focus goes back to a field before the default changes. Otherwise Enter would press the
    // focused button and say nothing about DM_SETDEFID.
    SendMessage(dialog_, WM_NEXTDLGCTL, GetDlgItem(dialog_, kName), true);
    SendMessage(dialog_, DM_SETDEFID, IDCANCEL);
    EXPECT_EQ(defaults(), std::vector<unsigned>{IDCANCEL});
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(Run(), IDCANCEL);
}

TEST_F(DialogTest, AsksTheControlBeforeItTakesAKey) {
  std::vector<UINT> asked;
  WhenIdle([&] {
    HWND button = GetDlgItem(dialog_, IDOK);
    // The new procedure needs the former one, which is known only when SetWindowProc returns. Both
    // sides share this slot: the lambda keeps a copy of the pointer, and the assignment fills it
    // afterwards.
    auto former = std::make_shared<WNDPROC>();
    *former =
        SetWindowProc(button, [&asked, former](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
          // With a message in lparam the question is about that one key. A general question
          // carries none and goes on to the former procedure.
          if (message == WM_GETDLGCODE && lparam) {
            asked.push_back(reinterpret_cast<const MSG*>(lparam)->message);
            return DLGC_WANTMESSAGE;
          }
          return (*former)(window, message, wparam, lparam);
        });
    SetFocus(button);
    inject::PressKey(VK_RETURN);
  });
  WhenIdle([&] { EndDialog(dialog_, 77); });
  // The result is 77 and not IDOK because the button claimed Enter, so the dialog stayed open
  // until the second task ended it.
  EXPECT_EQ(Run(), 77);
  EXPECT_EQ(asked, (std::vector<UINT>{WM_KEYDOWN, WM_CHAR, WM_KEYUP}));
}

TEST_F(DialogTest, RemembersTheFocusWhileOthersAreActive) {
  WhenIdle([&] {
    SetFocus(GetDlgItem(dialog_, kMark));
    HWND other = CreateWindowEx({.class_name = "DialogOwner", .style = WS_POPUP | WS_VISIBLE, .cx = 50, .cy = 50});
    SetActiveWindow(other);
    SetActiveWindow(dialog_);
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), unsigned{kMark});
    SetFocus(dialog_);  // which never keeps it
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), unsigned{kMark});
    DestroyWindow(other);
    // MessageBox blocks, so the key that answers it has to be queued first. The same holds for the
    // inner dialog below.
    WhenIdle([] { inject::PressKey(VK_RETURN); });
    MessageBox(dialog_, "A question that disables its owner", "", MB_OK);
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), unsigned{kMark});
    WhenIdle([] { inject::PressKey(VK_RETURN); });
    RunModalDialog(CreateDialog(kDialog, dialog_, [](HWND inner, UINT message, WPARAM, LPARAM) -> LRESULT {
      // The procedure answers false to WM_INITDIALOG, so the focus set here stays on Cancel.
      if (message == WM_INITDIALOG) SetFocus(GetDlgItem(inner, IDCANCEL));
      return message == WM_COMMAND && EndDialog(inner, 0);
    }));
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), unsigned{kMark});
    // Closing the window has to arrive as the command IDCANCEL, which Run then returns.
    inject::CloseWindow(dialog_);
  });
  EXPECT_EQ(Run(), IDCANCEL);
}

TEST_F(DialogTest, LeadsThroughThePagesInIt) {
  const DialogTable around{0, "", Edit{1}, Buttons{IDOK}}, inside{0, "", {.page = true}, Edit{2}, Check{3, "&Page"}};
  HWND dialog = CreateDialog(around, owner_, nullptr);
  HWND page = CreateDialog(inside, dialog, nullptr);
  ShowWindow(dialog, SW_SHOW);
  // Takes four steps of Tab from the start. With only two stops the walk goes round twice, which
  // also shows where it wraps.
  const auto order = [&] {
    std::vector<unsigned> ids;
    for (HWND control = 0; ids.size() < 4;)
      ids.push_back(GetDlgCtrlID(control = GetNextDlgTabItem(dialog, control, false)));
    return ids;
  };
  EXPECT_EQ(order(), (std::vector<unsigned>{1, IDOK, 1, IDOK}));  // the page is hidden
  ShowWindow(page, SW_SHOW);
  EXPECT_EQ(order(), (std::vector<unsigned>{1, IDOK, 2, 3}));
  // The key is addressed to a button of the outer dialog, but its letter belongs to the check box
  // on the page, so the search has to reach into the page.
  IsDialogMessage(dialog, {.hwnd = GetDlgItem(dialog, IDOK), .message = WM_SYSCHAR, .wParam = 'p'});
  EXPECT_EQ(IsDlgButtonChecked(page, 3), unsigned{BST_CHECKED});
  DestroyWindow(dialog);
}

TEST_F(DialogTest, LaysItselfOutWhenItIsSized) {
  const DialogTable table{0, "", {.resizable = true}, Edit{1}.Lines(3), Buttons{IDOK}};
  HWND dialog = CreateDialog(table, owner_, nullptr);
  const RECT before = GetWindowRect(GetDlgItem(dialog, 1)), place = GetWindowRect(dialog);
  // The upper left corner stays where it is, so the screen positions before and after can be
  // compared. The field has to take up all of the additional 70 and 50 pixels.
  MoveWindow(dialog, {place.left, place.top, place.right + 70, place.bottom + 50});
  const RECT after = GetWindowRect(GetDlgItem(dialog, 1));
  EXPECT_EQ(after, (RECT{before.left, before.top, before.right + 70, before.bottom + 50}));
  DestroyWindow(dialog);
}

TEST_F(DialogTest, LeavesOtherMessagesToTheOuterLoop) {
  // This message belongs to no window, so the dialog's loop can't deliver it and has to leave it
  // for the GetMessage below.
  PostThreadMessage(GetCurrentThreadId(), 0x8216);
  WhenIdle([&] { PostQuitMessage(5); });
  Run();
  EXPECT_FALSE(IsWindow(dialog_));
  EXPECT_TRUE(IsWindowEnabled(owner_));
  MSG message;
  EXPECT_TRUE(GetMessage(&message));
  EXPECT_EQ(message.message, 0x8216u);
  // The quit request ended the dialog, but it must come out once more with its code 5, or the
  // outer loop would never learn of it.
  EXPECT_FALSE(GetMessage(&message));
  EXPECT_EQ(message.wParam, 5u);
}

TEST_F(DialogTest, RunsOnAThreadOfItsOwn) {
  std::intptr_t result = 0;
  // The task is queued on the new thread, since the dialog's loop runs there. After join the
  // result can be read without a lock.
  std::thread([&] {
    WhenIdle([] { inject::PressKey(VK_ESCAPE); });
    result = DialogBox(kDialog, 0, [](HWND dialog, UINT message, WPARAM wparam, LPARAM) -> LRESULT {
      if (message == WM_COMMAND && wparam == IDCANCEL) EndDialog(dialog, 9);
      return message == WM_INITDIALOG;
    });
  }).join();
  EXPECT_EQ(result, 9);
}

TEST_F(DialogTest, IsMadeFromAnyTemplateButADamagedOne) {
  DialogTemplate what{.style = WS_POPUP | DS_SETFONT, .cx = 100, .cy = 80, .points = 8, .face = "MS Sans Serif"};
  what.items.push_back(
      {.style = WS_VISIBLE, .x = 4, .y = 8, .cx = 40, .cy = 16, .id = 5, .class_name = {{}, ITEM_STATIC}});
  std::vector<BYTE> block = what.Write();
  HWND dialog = CreateDialog(block, owner_, nullptr);
  // This font gives base units of 6 by 13 pixels, for 4 units across and 8 down. So x = 4 becomes
  // 4 * 6 / 4 = 6, the right edge 44 * 6 / 4 = 66 and the lower edge 24 * 13 / 8 = 39.
  EXPECT_EQ(MapWindowRect(0, dialog, GetWindowRect(GetDlgItem(dialog, 5))), (RECT{6, 13, 66, 39}));
  EXPECT_EQ(MapDialogRect(dialog, {0, 0, 4, 8}), (RECT{0, 0, 6, 13}));
  DestroyWindow(dialog);

  block.resize(block.size() / 2);
  EXPECT_EQ(CreateDialog(block, owner_, nullptr), 0u);
  EXPECT_EQ(DialogBox(block, owner_, nullptr), -1);
  what.items[0].class_name = {"NoSuchClass"};
  EXPECT_EQ(DialogBox(what.Write(), owner_, nullptr), -1);
  // A dialog that could not be opened must not leave its owner disabled.
  EXPECT_TRUE(IsWindowEnabled(owner_));
}

TEST_F(DialogTest, ReadsNumbers) {
  HWND dialog = CreateDialog(kDialog, owner_, nullptr);
  // Text that isn't a whole number gives an empty optional, which differs from 0. That includes
  // the last one, which doesn't fit in an int.
  for (auto [text, number] : {std::pair<const char*, std::optional<int>>{"12", 12},
                              {" -3", -3},
                              {"", {}},
                              {"12a", {}},
                              {"99999999999", {}}}) {
    SetDlgItemText(dialog, kName, text);
    EXPECT_EQ(GetDlgItemInt(dialog, kName), number) << text;
  }
  DestroyWindow(dialog);
}

TEST_F(DialogTest, MessageBoxesAnswerAsTheirButtons) {
  struct Case {
    UINT type;
    int key, answer;
  };
  // Escape counts as OK where that is the only button, and the letters work without Alt because a
  // message box has no field to type in.
  for (const Case& c : {Case{MB_OK, VK_RETURN, IDOK},
                        {MB_OK, VK_ESCAPE, IDOK},
                        {MB_OKCANCEL, VK_ESCAPE, IDCANCEL},
                        {MB_YESNOCANCEL | MB_DEFBUTTON2, VK_RETURN, IDNO},
                        {MB_YESNO | MB_ICONQUESTION, 'N', IDNO},
                        {MB_ABORTRETRYIGNORE | MB_ICONSTOP, 'R', IDRETRY},
                        {MB_RETRYCANCEL, VK_RETURN, IDRETRY}}) {
    WhenIdle([&] { inject::PressKey(c.key); });
    EXPECT_EQ(MessageBox(owner_, "Really?", "Question", c.type), c.answer) << c.type;
  }
  // Escape comes first and has to leave the box open; only the Y after it gives the answer.
  WhenIdle([&] { inject::PressKey(VK_ESCAPE); });  // no answer to yes or no
  WhenIdle([&] { inject::PressKey('Y'); });
  EXPECT_EQ(MessageBox(owner_, "Really?", "Question", MB_YESNO), IDYES);
}

}  // namespace
