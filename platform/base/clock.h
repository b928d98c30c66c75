// Time as the programs read it.
#pragma once

#include "platform/base/types.h"

DWORD GetTickCount();  // milliseconds since the system started; wraps after 49 days
void Sleep(DWORD milliseconds);
std::int64_t GetSystemSeconds();              // since 1970, universal time
bool SetSystemSeconds(std::int64_t seconds);  // Without the privilege it returns false and sets the last error.
