// The main function of the test programs with windows: the display runs on the first thread, the tests on a second
// one, as in the programs themselves.
//
//   X_test --dialogs FOLDER     saves a picture of each dialog table in the program instead, named by its number
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/display/display.h"
#include "testkit/private_session.h"
#include "testkit/windows.h"

namespace {

int SaveDialogPictures(const std::string& folder) {
  for (const DialogTable* table : DialogTable::All()) {
    const bool page = table->Options().page;
    RegisterClass({.name = "Around", .background = GetSysColorBrush(COLOR_BTNFACE)});
    HWND around = CreateWindowEx({.class_name = "Around", .style = WS_POPUP, .cx = 800, .cy = 600});
    HWND dialog = CreateDialog(*table, page ? around : 0, nullptr);
    ShowWindow(page ? around : dialog, SW_SHOW);
    ShowWindow(dialog, SW_SHOW);
    testkit::WaitUntilIdle();
    inject::SavePicture(folder + "/" + std::to_string(table->Number()) + ".png", page ? around : dialog);
    DestroyWindow(dialog);
    DestroyWindow(around);
  }
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  PrivateSession session;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  testing::InitGoogleMock(&argc, argv);
  if (argc == 3 && std::string_view(argv[1]) == "--dialogs")
    return RunWithDisplay(argc, argv, [=](auto) {
      RegisterStandardControls();
      return SaveDialogPictures(argv[2]);
    });
  return RunWithDisplay(argc, argv, [](auto) {
    RegisterStandardControls();
    return RUN_ALL_TESTS();
  });
}
