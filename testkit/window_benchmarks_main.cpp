// As windows_main.cpp, for the benchmarks.
#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <thread>

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  benchmark::Initialize(&argc, argv);
  QGuiApplication application(argc, argv);
  std::thread runs([&] {
    benchmark::RunSpecifiedBenchmarks();
    QMetaObject::invokeMethod(
        &application, [] { QCoreApplication::quit(); }, Qt::QueuedConnection);
  });
  application.exec();
  runs.join();
}
