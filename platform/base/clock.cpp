#include "platform/base/clock.h"

#include <time.h>

#include <chrono>
#include <thread>

DWORD GetTickCount() {
  timespec now{};
  clock_gettime(CLOCK_BOOTTIME, &now);
  return DWORD(now.tv_sec * 1000 + now.tv_nsec / 1'000'000);
}

void Sleep(DWORD milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

std::int64_t GetSystemSeconds() { return time(nullptr); }
