#include "platform/lines/call_record.h"

namespace {

constexpr std::string_view kKind = "call";
static_assert(sizeof(CallReport) == sizeof(std::uint64_t));

}  // namespace

SharedCall SharedCall::InFreeSlot() {
  SharedCall call;
  for (; call.slot_ < CallRecord::kSlots; ++call.slot_) {
    bool existed = false;
    call.memory_ = NamedMemory::Create(
        kKind, std::to_string(call.slot_), sizeof(CallRecord), [](void* memory) { new (memory) CallRecord{}; },
        &existed);
    if (!existed) return call;
  }
  return {};
}

SharedCall SharedCall::InSlot(unsigned slot) {
  SharedCall call;
  call.slot_ = slot;
  call.memory_ = NamedMemory::Open(kKind, std::to_string(slot));
  return call && call.memory_->size() == sizeof(CallRecord) && call->keeper != 0 ? call : SharedCall{};
}

SharedCall SharedCall::Of(HRASCONN connection) {
  const SharedCall call = InSlot(unsigned(connection % CallRecord::kSlots));
  return call && call.handle() == connection ? call : SharedCall{};
}
