/*
 * Maps the millisecond tick, sleeping and the system time onto the C++ and POSIX clocks.
 */
#include "platform/base/clock.h"

#include <chrono>
#include <ctime>
#include <thread>

#include "platform/base/handle.h"

DWORD GetTickCount() {
  // The steady clock ignores changes of date; the cast wraps the count at 2^32 milliseconds.
  auto now = std::chrono::steady_clock::now().time_since_epoch();
  return DWORD(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

void Sleep(DWORD milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

std::int64_t GetSystemSeconds() { return std::time(nullptr); }

bool SetSystemSeconds(std::int64_t seconds) {
  const timespec time{time_t(seconds), 0};
  return clock_settime(CLOCK_REALTIME, &time) == 0 || FailWithErrno();
}
