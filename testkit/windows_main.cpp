// The main function of the test programs with windows: Qt runs on the first thread, the tests on a second one, as in
// the programs themselves.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QGuiApplication>
#include <cstdlib>
#include <string>
#include <thread>

int main(int argc, char** argv) {
  setenv("LARKMOOR_SESSION", ("test" + std::to_string(getpid())).c_str(), 0);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  testing::InitGoogleMock(&argc, argv);
  QGuiApplication application(argc, argv);
  int result = 1;
  std::thread tests([&] {
    result = RUN_ALL_TESTS();
    QMetaObject::invokeMethod(
        &application, [] { QCoreApplication::quit(); }, Qt::QueuedConnection);
  });
  application.exec();
  tests.join();
  return result;
}
