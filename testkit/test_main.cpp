// The main function of the test programs without windows.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "testkit/private_session.h"

int main(int argc, char** argv) {
  PrivateSession session;
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
