#include "uikit/dialogs/alerts.h"

#include <gtest/gtest.h>

#include <thread>

#include "testkit/windows.h"
#include "uikit/dialogs/alert_text.h"

namespace uikit {
namespace {

using testkit::WhenIdle;

// The first alert that is up, on whatever thread.
HWND AlertWindow() {
  for (HWND window = GetTopWindow(GetDesktopWindow()); window; window = GetWindow(window, GW_HWNDNEXT))
    if (IsWindowVisible(window) && GetDlgItem(window, 401)) return window;
  return 0;
}

TEST(Alerts, AnswersThePressedButton) {
  WhenIdle([] {
    ASSERT_TRUE(AlertWindow());
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(AlertAsk(0, "Delete", "Delete this message?"), IDYES);
}

}  // namespace
}  // namespace uikit
