// The main function of the test programs with windows: the display runs on the first thread, the tests on a second
// one, as in the programs themselves.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/display/display.h"
#include "testkit/private_session.h"

int main(int argc, char** argv) {
  PrivateSession session;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  testing::InitGoogleMock(&argc, argv);
  return RunWithDisplay(argc, argv, [](auto) { return RUN_ALL_TESTS(); });
}
