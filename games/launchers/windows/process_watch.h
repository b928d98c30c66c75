// Posts a message to a window when a program has ended. Without this object the program runs on, unwatched.
#pragma once

#include <thread>

#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "platform/window/window.h"

namespace games {

class ProcessWatch {
 public:
  // Takes the handle over.
  ProcessWatch(HANDLE process, HWND window, UINT message)
      : process_(process), thread_([=, this] {
          const HANDLE either[] = {process_, stop_};
          if (WaitForMultipleObjects(either, false, INFINITE) == WAIT_OBJECT_0) PostMessage(window, message);
        }) {}
  ~ProcessWatch() {
    SetEvent(stop_);
    thread_.join();
    CloseHandle(stop_);
    CloseHandle(process_);
  }

  bool HasEnded() const { return WaitForSingleObject(process_, 0) == WAIT_OBJECT_0; }

 private:
  const HANDLE process_;
  const HANDLE stop_ = CreateEvent(true, false);
  std::thread thread_;
};

}  // namespace games
