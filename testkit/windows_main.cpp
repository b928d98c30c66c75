// The main function of the test programs with windows: the display runs on the first thread, the tests on a second
// one, as in the programs themselves.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "platform/display/display.h"

int main(int argc, char** argv) {
  setenv("LARKMOOR_SESSION", ("test" + std::to_string(getpid())).c_str(), 0);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  testing::InitGoogleMock(&argc, argv);
  return RunWithDisplay(argc, argv, [](auto) { return RUN_ALL_TESTS(); });
}
