// The real program on a screen of its own, worked by keys. This process plays the online program: it files mail and
// sends its notices.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/app/inter_app.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "platform/base/file.h"
#include "store/setup/create_installation.h"
#include "store/setup/testing/test_delivery.h"
#include "store/setup/user_files.h"
#include "testkit/real_programs.h"

namespace {

using testkit::Eventually, testkit::Program;

// xdotool search exits with 0 only when a window matches. A minimized window does not count as
// visible, so this also tells minimized from restored.
bool IsShown() { return Program({"xdotool", "search", "--onlyvisible", "--name", "^Larkmoor"}).Wait() == 0; }

// Each test runs once for every name that WindowManagers() returns, with a new folder and
// installation. files_ stays signed on in this process and files the mail, while listener_ catches
// the program's announcement and so learns the window that notices must go to.
class MainRoadTest : public testing::TestWithParam<std::string> {
 protected:
  void SetUp() override {
    // These must be set before GetMailSettingsPath is asked, and before a program starts and
    // inherits them. Otherwise the test would work on the settings of whoever runs it.
    setenv("HOME", folder_.path().c_str(), 1);
    setenv("XDG_CONFIG_HOME", folder_.Path("config").c_str(), 1);
    setenv("XDG_DATA_HOME", folder_.path().c_str(), 1);
    core::ProfileFile program(store::GetMailSettingsPath(), core::ProfileFile::Access::kOpenForEachUse);
    ASSERT_TRUE(store::CreateInstallation(
        {.folder = folder_.Path("larkmoor"), .full_name = "Ann Example", .email_name = "ann", .domain = "example.com"},
        program));
    ASSERT_TRUE(files_.SignOnAlone(program) && files_.OpenShared());
    core::CreateDirectoryPath(files_.folder());
    // FinishStart ends by offering the tips when no command was run. Such a dialog would take the
    // keys meant for the main window.
    core::ProfileFile(files_.folder() + "LARKMOOR.INI").SetBool("TIPS", {}, "ShowTips", false);
    Listen();
    ASSERT_TRUE(screen_.Start(folder_, GetParam()));
  }
  void TearDown() override { DestroyWindow(listener_); }

  void Listen() {
    const auto procedure = [this](HWND window, UINT message, WPARAM notice, LPARAM datum) {
      // The notice holds the program and the announcing flag together, and datum is the window.
      // The whole value is compared, so that other notices leave main_window_ alone.
      if (message == notices_ && notice == (DWORD(core::MailProgram::kLarkmoor) | core::kAnnounce))
        main_window_ = HWND(datum);
      return DefWindowProc(window, message, notice, datum);
    };
    RegisterClass({.name = "Listener", .procedure = procedure});
    listener_ = CreateWindowEx({.class_name = "Listener", .style = WS_POPUP});
  }

  // The old handle is cleared first, or the second start in a test would count as done at once.
  // The announcement comes from the end of FinishStart, when the desk is open.
  bool WaitForStart() {
    main_window_ = 0;
    return Eventually([&] { return main_window_ != 0; });
  }

  bool Keys(const std::vector<std::string>& keys) { return screen_.Keys("^Larkmoor", keys); }

  void Deliver(const std::string& subject) {
    message::TextBlocks body;
    body.Append("Hello");
    ASSERT_TRUE(store::ReceiveTestMail(files_.installation(),
                                       {"From: cleo@example.org", "To: ann@example.com", "Subject: " + subject,
                                        "Message-ID: <" + subject + "@example.org>"},
                                       body));
    PostMessage(main_window_, notices_, core::kMessageFiled, Box().id);
  }

  // Reads the box afresh on each call, so that a repeated check sees the counts change.
  store::MailBox Box() { return files_.installation().mail->GetSeatBoxes(1).value().at(0); }

  // Presses the keys again while they have no effect: the program may not have heard of the mail yet.
  bool KeysLeadTo(const std::vector<std::string>& keys, std::uint32_t in_tray, std::uint32_t pending) {
    const auto has_happened = [&] { return Box().items == in_tray && Box().pending == pending; };
    // The wait ends when the counts are right or the keys could not be sent, and the last check
    // tells these apart. Counts are looked at before keys are pressed, so a round that finds them
    // right presses nothing.
    return Eventually([&] { return has_happened() || !Keys(keys); }) && has_happened();
  }

  const UINT notices_ = RegisterWindowMessage(core::kInterAppMessage);
  // Members end in reverse order: the screen goes first, then the open files, and last the folder
  // they lie in.
  TestFolder folder_;
  store::UserFiles files_;
  HWND listener_ = 0, main_window_ = 0;
  testkit::VirtualScreen screen_;
};

TEST_P(MainRoadTest, MailArrivesIsMovedAndTheDeskIsKept) {
  Program first({"larkmoor"});
  ASSERT_TRUE(WaitForStart());
  Deliver("One");
  ASSERT_TRUE(KeysLeadTo({"Home", "ctrl+l"}, 0, 1));

  EXPECT_TRUE(screen_.IsDrawnAfterRestoring("alt+f"));
  ASSERT_TRUE(screen_.Press("Escape") && screen_.Press("Escape"));
  Deliver("Two");
  ASSERT_TRUE(Eventually([&] { return Box().items == 1; }));
  // Alt pressed and released alone leads to the menu bar, but a drag or a wheel turn in between
  // must prevent that. If it did not, the next keys would leave "Two" in the tray and pending at
  // 1.
  ASSERT_TRUE(screen_.DragWithAlt() && screen_.TurnWheelWithAlt());
  EXPECT_TRUE(KeysLeadTo({"Home", "ctrl+l"}, 0, 2)) << "The keys went to the menu bar.";

  // A second start restores the first, also when it was the desktop that minimized it.
  ASSERT_EQ(Program({"xdotool", "getactivewindow", "windowminimize", "--sync"}).Wait(), 0u);
  // Without this wait, the IsShown below could be true before anything was restored.
  ASSERT_TRUE(Eventually([] { return !IsShown(); }));
  ASSERT_TRUE(Eventually([] { return Program({"larkmoor"}).Wait() == 0 && IsShown(); }));
  // ClaimInstance sets exit code 1 when the command can't be handed over, so 0 shows that it was
  // taken.
  EXPECT_EQ(Program({"larkmoor", "news:alt.test"}).Wait(), 0u);  // The first one takes the command.

  ASSERT_TRUE(Keys({"alt+f", "x"}));
  ASSERT_EQ(first.Wait(), 0u);
  // ExitInstance saves the settings before the process ends, so the file can be read once Wait
  // returns. RestoreDesk finds the section by its DESK prefix.
  EXPECT_THAT(folder_.Read("larkmoor/user001/LARKMOOR.INI"),
              AllOf(testing::HasSubstr("[DESKMAIL mailbox]"), testing::HasSubstr("Maximize=NO")));

  Program second({"larkmoor"});
  ASSERT_TRUE(WaitForStart());
  ASSERT_TRUE(KeysLeadTo({"F6", "Home", "ctrl+d"}, 0, 0));
  ASSERT_TRUE(Keys({"alt+f", "x"}));
  EXPECT_EQ(second.Wait(), 0u);
}

// Some desktops end programs with both signals at once. The second one must not cut off the storing of unsent texts.
TEST_P(MainRoadTest, TheTwoSignalsOfALogOutCountAsOne) {
  Program program({"larkmoor"});
  ASSERT_TRUE(WaitForStart());
  // The && makes the shell fail while there is no window yet, and Eventually then tries again.
  constexpr char kEnd[] =
      "id=$(xdotool search --onlyvisible --name ^Larkmoor getwindowpid) && kill -TERM $id && kill -HUP $id";
  ASSERT_TRUE(Eventually([&] { return Program({"sh", "-c", kEnd}).Wait() == 0; }));
  EXPECT_EQ(program.Wait(), 0u);
}

// Not every log-out sends a signal: the programs may just lose their screen.
TEST_P(MainRoadTest, AnUnsentTextOutlivesTheScreen) {
  Program program({"larkmoor"});
  ASSERT_TRUE(WaitForStart());
  ASSERT_TRUE(Keys({"ctrl+e", "e", "v", "e"}));
  screen_.Kill();
  // Any exit code will do here, as losing the screen is no orderly end. The mail is opened below
  // only after the program has gone.
  EXPECT_NE(program.Wait(), DWORD{STILL_ACTIVE});
  items::OfflineMailBase mail(files_.installation(), core::GetUserRights());
  EXPECT_NE(mail.NextSeatText(0), 0u);
}

INSTANTIATE_TEST_SUITE_P(Desktops, MainRoadTest, testing::ValuesIn(testkit::WindowManagers()));

}  // namespace
