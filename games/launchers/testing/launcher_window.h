// QuorWgl's window inside the test's process.
#pragma once

#include "games/launchers/windows/launcher_dialog.h"
#include "platform/frame/win_app.h"
#include "testkit/real_programs.h"

namespace games::testing_support {

// The constructor creates the window without DoModal, so control returns to the test, which then
// has to wait for pages through the Await methods.
class LauncherWindow : public LauncherDialog {
 public:
  explicit LauncherWindow(const std::string& line) : LauncherDialog(SplitCommandLine(line)) {
    CreateHidden(Placement::kMainWindow);
    ShowWindow(SW_SHOW);
  }

  CWebster& browser() const { return *Find<CWebster>(kBrowser); }
  std::string title() const { return Find<CTSText>(kTitleLine)->GetCaption(); }
  std::string status() const { return Find<CTSText>(kStatusLine)->GetCaption(); }
  bool CanPress(unsigned button) const { return Find<skin::Control>(button)->GetEnabled(); }
  // This clicks without asking CanPress, so a test that cares whether the button is enabled has to
  // check that itself.
  void Press(unsigned button) const { Find<skin::Pressable>(button)->DoClick(); }
  bool AwaitStatus(const std::string& text) const {
    return testkit::Eventually([&] { return status() == text; });
  }
  // Title and status must match in the same look, so a title that appears while the page is still
  // loading is not enough.
  bool AwaitPage(const std::string& text) const {
    return testkit::Eventually([&] { return title() == text && status() == "Page Loaded"; });
  }
};

}  // namespace games::testing_support
