#include "platform/display/display.h"

#include <QApplication>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "platform/display/qt_dialogs.h"
#include "platform/display/qt_display.h"
#include "platform/display/session_end.h"
#include "platform/display/x_server.h"

namespace {

bool IsSet(const char* variable) { return getenv(variable) && *getenv(variable); }

// The desktop asks its programs to quit when the user logs out.
class LogoutFilter : public QObject {
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Quit) return false;
    EndSession();
    return true;
  }
};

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
  // Windows are placed and moved by the programs, which only an X server allows. Qt is told so by arguments, since the
  // environment goes on to the programs that this one starts.
  const bool is_chosen = IsSet("QT_QPA_PLATFORM");
  std::shared_ptr<void> x_server = is_chosen ? nullptr : ConnectToXServer();
  if (!is_chosen && !x_server && !IsSet("WAYLAND_DISPLAY")) {
    std::fprintf(stderr, "%s: there is no display to open a window on.\n", basename(argv[0]));
    return 1;
  }
  char option[] = "-platform", x11[] = "xcb";
  char* qt_arguments[] = {argv[0], option, x11, nullptr};
  int qt_count = x_server ? int(std::size(qt_arguments)) - 1 : 1;
  QApplication application(qt_count, qt_arguments);
  x_server.reset();
  LogoutFilter logout;
  application.installEventFilter(&logout);
  application.setQuitOnLastWindowClosed(false);
  SetAnimation(QApplication::isEffectEnabled(Qt::UI_General));
  auto& display = *new QtDisplay;
  SetSystemDialogs(new QtDialogs);  // kept: other threads may still ask
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  int result = 0;
  std::thread thread([&] {
    result = program(arguments);
    OnDisplay([] { QCoreApplication::exit(); });
  });
  application.exec();
  thread.join();
  display.Close();
  return result;
}
