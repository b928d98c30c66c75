// What a test of the client's windows starts from: fresh settings, an application object, a plain main window, and
// somebody who answers message boxes. After LogIn there is a real service too.
//
//   add_folder(... TEST_LINKS outside_line games_protocol NEEDS tessaril_files games_service)
//
//   TEST_F(ClientTest, ...) {
//     LogIn("RED");
//     TestPlayer blue(service->port(), "BLUE");  // games/service/testing/test_player.h
//     auto* area = new CChatAreaDlg(&main_window);
//     area->Create();
//     ASSERT_TRUE(Eventually([&] { return ...; }));
//     EXPECT_THAT(boxes.Take(), IsEmpty());
//   }
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "games/client/api/client_api.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/testing/fresh_settings.h"
#include "games/client/testing/message_boxes.h"
#include "games/service/testing/test_service.h"
#include "platform/base/clock.h"

namespace games::testing_support {

// Serves messages until the condition holds. Only a failing test waits the whole minute.
inline bool Eventually(const std::function<bool()>& holds) {
  constexpr DWORD kPatience = 60000, kLookEvery = 5;
  const DWORD start = GetTickCount();
  const unsigned timer = SetThreadTimer(kLookEvery, [] {});
  bool held = false;
  PumpMessagesUntil([&] { return held || (held = holds()) || GetTickCount() - start > kPatience; },
                    AfxPreTranslateMessage);
  KillTimer(0, timer);
  return held;
}

// Notes what the real main window would be told, and answers its queries.
class TestMainWindow : public CTSDialog {
 public:
  TestMainWindow() : CTSDialog(nullptr, kKeptStyle) {}

  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override {
    if (message == kQuitMessage) {
      reports.emplace_back(CTSDIALOG_ID(wparam), lparam);
      if (on_report) on_report(CTSDIALOG_ID(wparam), lparam);
    } else if (message == kShowDialogMessage) {
      if (on_show) on_show(CTSDIALOG_ID(wparam), lparam);
    } else if (message == kPagerMessage) {
      pages.push_back(*reinterpret_cast<const CTSPagerMsg*>(wparam));
      if (on_page) on_page(pages.back());
    } else if (message == kStatusMessage) {
      if (wparam == kSetOfferLight) offer_light = lparam;
      if (wparam == kSetSelectionLight) selection_light = lparam;
      if (wparam == kGetMinutesLeft) *reinterpret_cast<int*>(lparam) = minutes_left;
      if (wparam == kGetServerClock) *reinterpret_cast<std::int64_t*>(lparam) = GetSystemSeconds();
    } else {
      return CTSDialog::WindowProc(message, wparam, lparam);
    }
    return 0;
  }

  std::vector<std::pair<CTSDIALOG_ID, LPARAM>> reports;
  std::vector<CTSPagerMsg> pages;
  std::function<void(CTSDIALOG_ID, LPARAM)> on_report, on_show;
  std::function<void(CTSPagerMsg)> on_page;
  bool offer_light = false, selection_light = false;
  int minutes_left = 0;

 private:
  skin::Form Layout() override { return skin::PlainWindow({650, 503}, {}); }
};

class ClientTest : public testing::Test {
 protected:
  static constexpr const char* kPassword = "SECRET";

  ClientTest() {
    InstallFreshSettings();
    app.settings.LoadInstallation();
    EXPECT_TRUE(app.settings.Load() && app.settings.ReadGames());
    app.state.window_state = WindowState::kNormal;
    EXPECT_EQ(tsStart(), ts_error::kOk);
    SetTimeouts(app.state.answer_timeout);
    app.m_pMainWnd = &main_window;
    main_window.Create();
  }
  ~ClientTest() override {
    app.m_pMainWnd = nullptr;  // so that its end leaves no WM_QUIT for the next test
    main_window.DestroyWindow();
    tsStop();
  }

  CTSClientApi& api() { return *app.api; }
  // Replaces the API object; the connection stays.
  void SetTimeouts(int seconds) {
    app.api = std::make_shared<CTSClientApi>(seconds, seconds, app.state.poll_interval, app.state.call_timeout);
  }

  // Starts the service, unless the test has done so with settings of its own.
  void Connect() {
    if (!service) service.emplace();
    tsBindSocket({.host = TestService::kHost, .port = service->port_text()});
    api().Connect(false, 0);
    app.state.SetState(CTSSTATE_STATE::kConnected);
  }

  // As a new player, who is registered for the sample game.
  void LogIn(const std::string& nickname) {
    Connect();
    app.state.nickname = app.player.nickname = nickname;
    app.player.password = kPassword;
    api().CreateObj(app.player);
    api().FindObj(app.player);
    EXPECT_TRUE(api().Login(app.player, {}));
    api().RegisterGame(nickname, "SAMPLE");
    app.settings.games.GetGame("SAMPLE")->supported = true;
    app.state.user_forums = true;
    app.state.SetState(CTSSTATE_STATE::kLoggedIn);
  }

  std::optional<TestService> service;
  CTSApp app;
  MessageBoxes boxes;
  TestMainWindow main_window;
};

}  // namespace games::testing_support
