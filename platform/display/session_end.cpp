#include "platform/display/session_end.h"

#include <semaphore.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "platform/window/display_driver.h"

namespace {

constexpr std::chrono::seconds kGrace{8};
constexpr int kEndedBySignal = 128;  // A shell reports this plus the signal's number.

sem_t signalled;
std::atomic<int> first_signal = 0;

void OnSignal(int number) {
  if (first_signal.exchange(number)) _exit(kEndedBySignal + number);
  sem_post(&signalled);
}

}  // namespace

void EndSession() {
  static std::atomic<bool> is_ending = false;
  if (is_ending.exchange(true)) return;
  std::thread([] {
    if (input::SessionEnds()) std::this_thread::sleep_for(kGrace);
    _exit(kEndedBySignal + SIGTERM);
  }).detach();
}

void EndSessionOnSignals() {
  sem_init(&signalled, 0, 0);
  std::thread([] {
    while (sem_wait(&signalled) != 0) {
    }
    EndSession();
  }).detach();
  for (int number : {SIGTERM, SIGHUP, SIGINT}) {
    struct sigaction action {};
    sigaction(number, nullptr, &action);
    if (action.sa_handler == SIG_IGN) continue;  // as under nohup
    action.sa_handler = OnSignal;
    action.sa_flags = SA_RESTART;
    sigaction(number, &action, nullptr);
  }
}
