// What tests of windows use: input, waiting, pictures, and records of the messages that windows get.
//
// The display runs on the process's first thread (offscreen), the tests on a second one, which owns their windows.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "platform/display/inject.h"
#include "platform/window/window.h"

namespace testkit {

// Serves the test's messages until nothing is left to do.
void WaitUntilIdle();

// Runs once the test's thread has nothing left to do, also in a modal loop: for what a user does meanwhile. Several
// run one after another.
void WhenIdle(std::function<void()> action);

// The point is in the window's client area. Call WaitUntilIdle() afterwards.
void Click(HWND window, POINT at, inject::Button button = inject::Button::kLeft);
void DoubleClick(HWND window, POINT at);

// Writes down each message that the named windows get, one line each, as long as it lives:
//
//   MessageTrace trace{{{parent, "parent"}, {child, "child"}}, {WM_KILLFOCUS, WM_SETFOCUS}};
//   SetFocus(child);
//   EXPECT_EQ(trace.Take(), "parent WM_KILLFOCUS child\n"
//                           "child WM_SETFOCUS parent\n");
//
// Without a list of messages all are written but the most frequent ones.
class MessageTrace {
 public:
  MessageTrace(std::map<HWND, std::string> windows, std::set<UINT> messages = {});
  ~MessageTrace();
  void Name(HWND window, const std::string& name);  // Adds a window, such as one that was made later.
  std::string Take();                               // Returns the lines since the last call.
  void Add(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

 private:
  std::string NameOf(std::uintptr_t window) const;

  std::mutex mutex_;
  std::map<HWND, std::string> windows_;
  std::set<UINT> messages_;
  std::string text_;
};

std::string MessageName(UINT message);  // "WM_SIZE", or "0x8001"

}  // namespace testkit
