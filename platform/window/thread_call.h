// Runs a function on another thread, through that thread's message queue.
#pragma once

#include <functional>

#include "platform/base/types.h"

// The function runs when the thread next looks for a message. Returns false when the thread has ended.
bool PostThreadCall(DWORD thread, std::function<void()> function);
