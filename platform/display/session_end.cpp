#include "platform/display/session_end.h"

#include <semaphore.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "platform/window/display_driver.h"
#include "platform/window/session_end.h"

namespace {

constexpr int kEndedBySignal = 128;  // A shell reports this plus the signal's number.

// A log-out sends SIGTERM and SIGHUP at once. A user who wants the program to end without delay takes longer.
constexpr std::chrono::seconds kOneRequest{1};

std::atomic<bool> stays_out = false;
sem_t signalled;
std::atomic<std::chrono::steady_clock::duration> first_signal{};  // when it came

void OnSignal(int number) {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  std::chrono::steady_clock::duration first{};
  if (first_signal.compare_exchange_strong(first, now))
    sem_post(&signalled);
  else if (now - first > kOneRequest)
    _exit(kEndedBySignal + number);
}

}  // namespace

void EndSession() {
  static std::atomic<bool> is_ending = false;
  if (is_ending.exchange(true)) return;
  std::thread([] {
    if (input::SessionEnds()) std::this_thread::sleep_for(kSessionEndGrace);
    _exit(kEndedBySignal + SIGTERM);
  }).detach();
}

void StayOutOfNextSession() { stays_out = true; }
bool StaysOutOfNextSession() { return stays_out; }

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
