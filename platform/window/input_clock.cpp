/*
 * Stamps input with the tick count, or with one fixed time while a OneMoment lives.
 */
#include "platform/window/input_clock.h"

#include <atomic>

#include "platform/base/clock.h"

namespace input {
namespace {

std::atomic<DWORD> held_time = 0;

}  // namespace

DWORD EventTime() {
  // Read once, as another thread may set it back to 0 between the test and the return.
  const DWORD held = held_time;
  return held ? held : GetTickCount();
}

OneMoment::OneMoment() { held_time = GetTickCount(); }
OneMoment::~OneMoment() { held_time = 0; }

}  // namespace input
