#include "platform/display/display.h"

#include <QApplication>
#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "platform/display/qt_dialogs.h"
#include "platform/display/qt_display.h"

namespace {

// One pixel is one pixel of the screen: on a dense one, fonts and measures grow instead. Windows are placed and moved
// by the programs, which only an X server allows.
void ChooseScreen() {
  setenv("QT_ENABLE_HIGHDPI_SCALING", "0", 1);
  if (getenv("DISPLAY")) setenv("QT_QPA_PLATFORM", "xcb", 0);
}

}  // namespace

void OnDisplay(std::function<void()> task) {
  if (auto* application = QCoreApplication::instance())
    QMetaObject::invokeMethod(application, std::move(task), Qt::QueuedConnection);
}

void OnDisplayAndWait(const std::function<void()>& task) {
  std::atomic<bool> done = false;
  OnDisplay([&] {
    task();
    done = true;
    done.notify_all();
  });
  done.wait(false);
}

int RunWithDisplay(int argc, char** argv, const std::function<int(std::span<const std::string>)>& program) {
  ChooseScreen();
  QApplication application(argc, argv);
  application.setQuitOnLastWindowClosed(false);
  SetAnimation(QApplication::isEffectEnabled(Qt::UI_General));
  auto& display = *new QtDisplay;
  SetSystemDialogs(new QtDialogs);  // kept: other threads may still ask
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  int result = 0;
  std::thread thread([&] {
    result = program(arguments);
    OnDisplay([] { QCoreApplication::quit(); });
  });
  application.exec();
  thread.join();
  display.Close();
  return result;
}
