// RED at the lobby's windows, and BLUE as a second player, both on a real service.
#pragma once

#include <gmock/gmock.h>

#include "games/client/testing/client_test.h"
#include "games/lobby/base/lobby_dialog.h"
#include "games/service/testing/test_player.h"
#include "outside/skin/testing/pictures.h"

namespace games::testing_support {

class LobbyTest : public ClientTest {
 protected:
  LobbyTest() {
    LogIn("RED");
    blue.emplace(service->port(), "BLUE");
  }
  ~LobbyTest() override { EXPECT_THAT(boxes.Take(), testing::IsEmpty()); }

  // The rows as they are seen: cells parted by "|", and "<7>" for a picture.
  static std::vector<std::string> Rows(const skin::Dialog& dialog, unsigned id) {
    const CTSListBox& list = *dialog.Find<CTSListBox>(id);
    std::vector<std::string> rows(list.GetCount());
    for (int row = 0; row < list.GetCount(); ++row) {
      for (int column = 0; const skin::RowPiece& piece : skin::ParseRow(list.GetText(row))) {
        rows[row].append(piece.column - std::exchange(column, piece.column), '|');
        rows[row] += piece.picture < 0 ? piece.text : "<" + std::to_string(piece.picture) + ">";
      }
    }
    return rows;
  }
  static testing::AssertionResult Shows(const skin::Dialog& dialog, unsigned list,
                                        const std::vector<std::string>& rows) {
    if (Eventually([&] { return Rows(dialog, list) == rows; })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << testing::PrintToString(Rows(dialog, list));
  }

  static void Settle(const LobbyDialog& dialog) {
    const HWND window = dialog;
    EXPECT_TRUE(Eventually([&] { return !IsWindow(window) || !dialog.IsBusy(); }));
  }
  static void Click(LobbyDialog& dialog, unsigned id) {
    Settle(dialog);
    ASSERT_TRUE(dialog.Find<skin::Control>(id)->GetEnabled()) << id;
    testkit::Click(dialog.GetDlgItem(id), {skin::kGap, skin::kGap});
    testkit::WaitUntilIdle();
  }
  static void ClickRow(LobbyDialog& dialog, unsigned list, int row, skin::Event how = skin::kClicked) {
    Settle(dialog);
    dialog.Find<CTSListBox>(list)->SetListIndex(row);
    dialog.SendMessage(WM_COMMAND, MAKELPARAM(list, how), dialog.GetDlgItem(list));
  }
  // For what the player does while a request runs. Each step returns false until it can be done.
  static void DoInSteps(const std::vector<std::function<bool()>>& steps) {
    std::size_t done = 0;
    constexpr unsigned kLookEvery = 5;
    const unsigned timer = SetThreadTimer(kLookEvery, [&] {
      if (done < steps.size() && steps[done]()) ++done;
    });
    EXPECT_TRUE(Eventually([&] { return done == steps.size(); })) << done;
    KillTimer(0, timer);
  }
  // By the mouse, and without waiting until it is served.
  static void PressRow(const CTSListBox& list, int row) {
    const RECT place = list.GetRowRect(row);
    testkit::Click(list, {place.left + skin::kGap, place.top + skin::kGap});
  }
  // The window of that class that is open.
  template <class Dialog>
  Dialog& Await() {
    Dialog* found = nullptr;
    EXPECT_TRUE(Eventually([&] {
      for (const HWND first : {GetTopWindow(main_window), GetActiveWindow()})
        for (HWND window = first; window && !found; window = GetWindow(window, GW_HWNDNEXT))
          found = CWnd::FromHandle<Dialog>(window);
      return found;
    }));
    return *found;
  }
  [[nodiscard]] bool Reported(CTSDIALOG_ID id, LPARAM code) {
    return Eventually([&] {
      return !main_window.reports.empty() && main_window.reports.back() == std::pair{id, code};
    });
  }

  std::optional<TestPlayer> blue;
};

}  // namespace games::testing_support
