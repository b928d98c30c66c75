// Work that may take long, such as what another program does.
#pragma once

#include <atomic>
#include <future>

#include "platform/window/window.h"

// Runs it on a thread of its own, so that the windows stay alive meanwhile, and returns its result.
template <class Work>
auto RunBeside(Work work) {
  std::atomic<bool> is_done = false;
  auto result = std::async(std::launch::async, [&, windows = GetCurrentThreadId()] {
    auto value = work();
    is_done = true;
    PostThreadMessage(windows, WM_NULL);
    return value;
  });
  PumpMessagesUntil([&] { return is_done.load(); });
  return result.get();
}
