/*
 * Tests that library calls reach real windows once a CoreWindows exists, which the fixture creates
 * for each test. Questions go through GetPrompts and are answered by injected keys or a scripted
 * file dialog; the busy state is checked by tracing the messages to a frame.
 */
#include "uikit/dialogs/core_windows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>

#include "core/app/window_messages.h"
#include "core/base/busy_cursor.h"
#include "core/base/prompts.h"
#include "platform/frame/wnd.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/windows.h"
#include "uikit/dialogs/alerts.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

class CoreWindowsTest : public testing::Test {
 protected:
  CoreWindows windows_{MailProgram::kLarkmoor};
};

TEST_F(CoreWindowsTest, AnswersTheLibrarysQuestions) {
  struct Case {
    Alert::Buttons buttons;
    int key;
    Answer answer;
  };
  for (const auto& [buttons, key, answer] : {
           // Escape closes the alert and still counts as OK, since there is no other button.
           Case{Alert::Buttons::kOk, VK_ESCAPE, kOk},
           Case{Alert::Buttons::kRetryCancel, VK_RETURN, kRetry},
           Case{Alert::Buttons::kYesNo, 'N', kNo},
           Case{Alert::Buttons::kOwn, 'B', kSecondOwn},
       }) {
    // Queued before Show, which does not return until the alert is answered. Letters go with Alt
    // to reach a button's mnemonic; VK_ESCAPE (27) and VK_RETURN (13) lie below 'A' (65) and go
    // alone.
    WhenIdle([key = key] { inject::PressKey(key, key >= 'A' ? inject::kAlt : 0); });
    const Alert alert{.title = "Copy",
                      .lines = {"Keep", "/home/ann/letters.txt"},
                      .buttons = buttons,
                      .own_buttons = buttons == Alert::Buttons::kOwn ? std::vector<std::string>{"&A", "&B"}
                                                                     : std::vector<std::string>{}};
    EXPECT_EQ(GetPrompts().Show(alert), answer);
  }
}

TEST_F(CoreWindowsTest, LetsTheUserChooseAFile) {
  testkit::ScriptedDialogs user;
  // The script holds one answer, for the first question. The second question finds none and must
  // come back without a file.
  user.file = {[](FileDialogState& state) {
    EXPECT_TRUE(state.save);
    state.path = "/home/ann/" + state.name;
    return DialogEvent::kAccepted;
  }};
  EXPECT_EQ(GetPrompts().ChooseFile({.title = "Save", .name = "a.txt", .saving = true}), "/home/ann/a.txt");
  EXPECT_EQ(GetPrompts().ChooseFile({}), std::nullopt);
}

TEST_F(CoreWindowsTest, ShowsNoBoxForOtherThreads) {
  const auto work = [] {
    auto progress = GetPrompts().ShowProgress("Import", "Reading");
    progress->SetDone(1, 2);
    return progress->IsCancelled();
  };
  // The same work runs on another thread and then on the test's own, and neither may report a
  // cancel.
  EXPECT_FALSE(std::async(std::launch::async, work).get());
  EXPECT_FALSE(work());
}

TEST_F(CoreWindowsTest, TellsTheFrameThatItIsBusy) {
  CWnd frame;
  frame.Create({.style = WS_POPUP});
  testkit::MessageTrace trace{{{frame, "frame"}}, {wm::kWindowBusy}};
  {
    BusyCursor busy(frame);
    BusyCursor inner(frame);
  }
  const std::string told = trace.Take();
  // The outer cursor accounts for two messages, busy and no longer busy; the nested one must add
  // none.
  EXPECT_EQ(std::ranges::count(told, '\n'), 2) << told;
  frame.DestroyWindow();
}

}  // namespace
}  // namespace uikit
