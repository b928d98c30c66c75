// The main function of the test programs without windows.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

int main(int argc, char** argv) {
  // Named objects and broadcasts of this test stay apart from those of the tests beside it.
  setenv("LARKMOOR_SESSION", ("test" + std::to_string(getpid())).c_str(), 0);
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
