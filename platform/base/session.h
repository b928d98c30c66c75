// What the running programs of one session share: window numbers, registered names, and posts from one to another.
//
// A session is one user's, and one value of the environment variable LARKMOOR_SESSION. Its folder lies in the user's
// runtime folder:
//
//   programs    one lock byte for each running program; its place is the program's number, 1 to 2046
//   names       the registered names, each ended by a zero byte; the first is number 0xC000
//   post.N      the socket of program N
//   windows.N   one bit for each window number of program N that is in use
//
// Locks and so the numbers vanish with a program, also when it crashed.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

// A number that no other window of the session has or had lately. It always exceeds 0xFFFF.
HWND NewWindowNumber();
void FreeWindowNumber(HWND window);
// Whether the number is in use, in this program or another one.
bool IsWindowNumber(HWND window);
// Whether this program made the number; says nothing about its being in use.
bool IsOwnWindowNumber(HWND window);

struct SessionPost {
  HWND window = 0;  // 0 when it goes to all programs
  UINT message = 0;
  WPARAM wparam = 0;
  LPARAM lparam = 0;
};
// Starts receiving posts. `arrived` runs on a separate thread and must not block.
void ReceivePosts(std::function<void(const SessionPost&)> arrived);
// Posts to the program that owns post.window. Returns false if that window is gone. A full queue is retried in the
// background, so the caller never waits and posts arrive in order.
bool PostToProgram(const SessionPost& post);
// To every other program of the session that takes posts.
void PostToOtherPrograms(const SessionPost& post);

// The number of a name, from 0xC000 up, the same in every program; 0 when there are too many. For messages and
// clipboard formats. Letters match in either case.
UINT RegisterSessionName(std::string_view name);
