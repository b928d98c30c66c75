// The dial-up adapter's counters, where each family of systems keeps them. They cover all calls that are under way.
#pragma once

#include <optional>
#include <string_view>

#include "platform/base/types.h"

// The 95 family's: a value such as "Dial-Up Adapter\BytesRecvd" of the dynamic key "PerfStats\StatData".
std::optional<DWORD> QueryDynamicValue(std::string_view key, std::string_view name);

// The NT family's: a counter of a performance object.
enum : DWORD { kRasTotalObject = 906, kBytesSentCounter = 872, kBytesReceivedCounter = 874, kOverrunsCounter = 888 };
std::optional<DWORD> QueryPerformanceValue(DWORD object, DWORD counter);
