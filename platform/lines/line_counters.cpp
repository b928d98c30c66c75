/*
 * Adds up the counters of the calls in the shared slots. QueryDynamicValue translates a text name
 * into a counter number and asks QueryPerformanceValue, so both ways give the same figures;
 * unknown names and numbers give no value.
 */
#include "platform/lines/line_counters.h"

#include "platform/lines/call_record.h"

namespace {

// The member pointer chooses the counter. Slots without a call add nothing, and the sum wraps at
// 2^32 like any DWORD.
DWORD Total(std::atomic<DWORD> CallRecord::*counter) {
  DWORD total = 0;
  for (unsigned slot = 0; slot < CallRecord::kSlots; ++slot)
    if (const SharedCall call = SharedCall::InSlot(slot)) total += call.operator->()->*counter;
  return total;
}

}  // namespace

std::optional<DWORD> QueryDynamicValue(std::string_view key, std::string_view name) {
  // Names are compared exactly, and the space at the end of "Overrun " is part of the name.
  constexpr std::pair<std::string_view, DWORD> kNames[] = {{"Dial-Up Adapter\\BytesXmit", kBytesSentCounter},
                                                           {"Dial-Up Adapter\\BytesRecvd", kBytesReceivedCounter},
                                                           {"Dial-Up Adapter\\Overrun ", kOverrunsCounter}};
  for (const auto& [known, counter] : kNames)
    if (key == "PerfStats\\StatData" && name == known) return QueryPerformanceValue(kRasTotalObject, counter);
  return std::nullopt;
}

std::optional<DWORD> QueryPerformanceValue(DWORD object, DWORD counter) {
  if (object != kRasTotalObject) return std::nullopt;
  if (counter == kBytesSentCounter) return Total(&CallRecord::bytes_sent);
  if (counter == kBytesReceivedCounter) return Total(&CallRecord::bytes_received);
  if (counter == kOverrunsCounter) return 0;  // flow control is always on
  return std::nullopt;
}
