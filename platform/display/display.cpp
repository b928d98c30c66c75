#include "platform/display/display.h"

#include <unistd.h>

#include <QApplication>
#include <QScreen>
#include <QSessionManager>
#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/display/qt_dialogs.h"
#include "platform/display/qt_display.h"
#include "platform/display/session_end.h"
#include "platform/display/x_server.h"

namespace {

constexpr const char* kScaleVariable = "QT_SCALE_FACTOR";
constexpr const char* kStartVariable = "DESKTOP_STARTUP_ID";
constexpr QSize kRoomForDialogs{810, 530};  // the highest and the widest one fit, with their frames

bool IsSet(const char* variable) { return getenv(variable) && *getenv(variable); }

// A desktop that is scaled up may leave less room than the dialogs need. Then all has to be drawn smaller by this
// factor, though never smaller than unscaled.
double FactorToFit() {
  const QScreen* const screen = QGuiApplication::primaryScreen();
  if (!screen) return 1;
  const QSizeF room = screen->availableSize();
  const double fitting = std::min(room.width() / kRoomForDialogs.width(), room.height() / kRoomForDialogs.height());
  return std::min(1.0, std::max(fitting, 1 / screen->devicePixelRatio()));
}

// Qt's application, at a scale at which the dialogs fit on the screen.
class QtApplication {
 public:
  QtApplication(char* program, bool on_x11) : program_(program), on_x11_(on_x11) {
    const QByteArray start = qgetenv(kStartVariable);
    Start();
    const double factor = FactorToFit();
    if (factor == 1) return;
    const QByteArray before = qgetenv(kScaleVariable);
    qputenv(kScaleVariable, QByteArray::number(factor * (before.isEmpty() ? 1 : before.toDouble())));
    // Qt has taken this out. Without it the desktop would go on showing that the program is being started.
    if (!start.isNull()) qputenv(kStartVariable, start);
    Start();  // Qt reads its scale only then.
    // The environment goes on to the programs that this one starts.
    before.isNull() ? qunsetenv(kScaleVariable) : qputenv(kScaleVariable, before);
  }

 private:
  void Start() {
    application_.reset();
    arguments_ = {program_, option_, x11_, nullptr};
    count_ = on_x11_ ? int(arguments_.size()) - 1 : 1;
    application_.emplace(count_, arguments_.data());
  }

  char* program_;
  bool on_x11_;
  // Qt is told by arguments, not by the environment, and takes those out that it knows.
  char option_[sizeof "-platform"] = "-platform", x11_[sizeof "xcb"] = "xcb";
  std::array<char*, 4> arguments_{};
  int count_ = 0;
  std::optional<QApplication> application_;
};

// The desktop asks its programs to quit when the user logs out.
class LogoutFilter : public QObject {
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Quit) return false;
    EndSession();
    return true;
  }
};

std::atomic<bool> program_has_ended = false;
QtMessageHandler show_qt_message = nullptr;

// When the display's server goes away, Qt says so and then calls exit on this thread, under the program that still
// runs. The program gets the time to put its work on disk.
void OnQtMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  show_qt_message(type, context, text);
  if (!text.contains("connection broke")) return;
  EndSession();
  program_has_ended.wait(false);
  _exit(EXIT_FAILURE);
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
  // Windows are placed and moved by the programs, which only an X server allows.
  const bool is_chosen = IsSet("QT_QPA_PLATFORM");
  std::shared_ptr<void> x_server = is_chosen ? nullptr : ConnectToXServer();
  if (!is_chosen && !x_server && !IsSet("WAYLAND_DISPLAY")) {
    std::fprintf(stderr, "%s: there is no display to open a window on.\n", basename(argv[0]));
    return 1;
  }
  // Qt takes the variable out. A start at the time 0 means that the user is busy in another program.
  const bool is_user_elsewhere = qgetenv(kStartVariable).endsWith("_TIME0");
  QtApplication qt(argv[0], x_server != nullptr);
  x_server.reset();
  show_qt_message = qInstallMessageHandler(OnQtMessage);
  LogoutFilter logout;
  qApp->installEventFilter(&logout);
  QObject::connect(
      qApp, &QGuiApplication::saveStateRequest, qApp,
      [](QSessionManager& session) {
        if (StaysOutOfNextSession()) session.setRestartHint(QSessionManager::RestartNever);
      },
      Qt::DirectConnection);
  QApplication::setQuitOnLastWindowClosed(false);
  SetAnimation(QApplication::isEffectEnabled(Qt::UI_General));
  auto& display = *new QtDisplay(is_user_elsewhere);
  SetSystemDialogs(new QtDialogs);  // kept: other threads may still ask
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  int result = 0;
  std::thread thread([&] {
    result = program(arguments);
    program_has_ended = true;
    program_has_ended.notify_all();
    OnDisplay([] { QCoreApplication::exit(); });
  });
  QApplication::exec();
  thread.join();
  display.Close();
  return result;
}
