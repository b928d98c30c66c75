// For tests of the online program's windows: the whole program in this process, with an empty home folder and a
// provider of its own that has three messages for Ann.
//
// No alert shows: each is written to `alerts` and gets the next of `answers`. Other dialogs do show; queue what their
// user does, with Type and Press, before the call that opens them.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>

#include "duvariv/commands.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/shell/app/duvariv_app.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/frame/main_frame.h"
#include "platform/frame/standard_commands.h"
#include "samples/provider/provider.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

class ProgramFixture : public testing::Test {
 protected:
  ProgramFixture() {
    setenv("HOME", folder.path().c_str(), 1);
    setenv("XDG_CONFIG_HOME", folder.Path("config").c_str(), 1);
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    SetAlertAnswerer([this](const AlertRequest& request, const AlertBoxSettings& settings) {
      alerts += settings.title + ": " + request.PlainText() + "\n";
      const bool is_question = (settings.style & MB_TYPEMASK) != MB_OK || !settings.captions.empty();
      if (!is_question || answers.empty()) return int{is_question ? IDCANCEL : IDOK};
      const int answer = answers.front();
      answers.pop_front();
      return answer;
    });
    for (const std::string number : {"1", "2", "3"})
      provider.mailbox().Add("From: cleo@example.org\nTo: ann@example.com\nSubject: Letter " + number +
                             "\nMessage-ID: <" + number + "@example.org>\n\nHello\n");
  }
  ~ProgramFixture() override {
    End();
    SetAlertAnswerer(nullptr);
  }

  static std::string Server(std::uint16_t port) { return "127.0.0.1:" + std::to_string(port); }

  // As if the first start were over. `more` may change the configuration further.
  void Configure(const std::function<void(Configuration&)>& more = {}) {
    store::UserFiles files;
    Configuration configuration(GetConfigFolder(), files);
    ASSERT_TRUE(configuration.Load());
    ASSERT_TRUE(store::CreateInstallation(
        {.folder = folder.Path("larkmoor"), .full_name = "Ann Example", .email_name = "ann", .domain = "example.com"},
        configuration.settings()));
    ASSERT_TRUE(files.SignOnAlone(configuration.settings()) && files.OpenShared());
    const ProviderAnswers account{"example.com", Server(provider.ports().pop3), "ann", "secret",
                                  false,         Server(provider.ports().smtp)};
    ASSERT_TRUE(WriteReadyConfiguration(configuration, {account, false}));
    if (more) more(configuration);
  }

  // False when the program ends by itself.
  [[nodiscard]] bool Start() {
    app_ = std::make_unique<DuvarivApp>();
    if (app_->InitInstance()) Settle();
    if (GetMainFrame()) return true;
    End();
    return false;
  }
  void Exit() {
    RunCommand(ID_APP_EXIT);
    EXPECT_FALSE(GetMainFrame());
    End();
  }

  // What is left to do once the main window has closed.
  void End() {
    if (app_) app_->ExitInstance();
    app_.reset();
    for (MSG left; PeekMessage(&left, 0, 0, 0, PM_REMOVE);) DispatchMessage(left);  // WM_QUIT among them
  }

  void Settle() {
    for (MSG next; GetMainFrame() && PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);) app_->PumpMessage();
  }
  void RunCommand(unsigned command) {
    GetMainFrame()->PostMessage(WM_COMMAND, command);
    Settle();
  }
  void GoOnline() { GetOnlineState().ToggleOnline(OnlineState::Request::kAutomatic); }
  // The main window's timer makes it look twice a second.
  [[nodiscard]] static bool Eventually(const std::function<bool()>& holds) {
    constexpr DWORD kPatience = 60'000;
    PumpMessagesUntil([&, start = GetTickCount()] { return holds() || GetTickCount() - start > kPatience; },
                      AfxPreTranslateMessage);
    return holds();
  }

  // These wait their turn, until the program has nothing else to do.
  static void Press(int key, unsigned modifiers = 0) {
    testkit::WhenIdle([=] { inject::PressKey(key, modifiers); });
  }
  static void Type(const std::string& text, int then = VK_RETURN) {
    testkit::WhenIdle([=] { inject::TypeText(text); });
    Press(then);
  }

  // "Idle 3 fetched", with the failure behind it.
  static std::string Dashboard(std::string_view title) {
    for (const DashboardLine& line : GetMainFrame()->dashboard().lines())
      if (line.title == title) return line.state + " " + line.detail + (line.failure.empty() ? "" : " " + line.failure);
    return {};
  }
  [[nodiscard]] static bool DashboardShows(std::string_view title, std::string_view part) {
    return Eventually([&] { return Dashboard(title).find(part) != std::string::npos; });
  }

  TestFolder folder;
  samples::Provider provider{folder.Path("provider"), samples::Provider::Contents::kNothing};
  std::string alerts;
  std::deque<int> answers;

 private:
  std::unique_ptr<DuvarivApp> app_;
};

}  // namespace duvariv
