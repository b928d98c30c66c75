/*
 * Carries bytes both ways between two programs through shared memory, with one ring for each
 * direction. A side fills its own ring and empties the other's, holding a named mutex meanwhile,
 * and an event for each direction wakes the receiver. The creator has to come first, since the
 * opener only opens what exists. The first error stays in error_, and from then on Locked refuses
 * to touch the block.
 */
#include "outside/larksmm/smm_link.h"

#include "platform/base/file.h"
#include "platform/base/registry_key.h"
#include "platform/base/sync.h"
#include "platform/lines/dial_module.h"

namespace outside {
namespace {

constexpr std::string_view kMutex = "LarkmoorLarkSMMMutex", kMapping = "LarkmoorLarkSMMFile";
// Each event is named after the side that sets it when sending, so one side's send event is the
// other's receive event.
constexpr std::string_view kCreatorsEvent = "LarkmoorLarkSMMEvent0", kOpenersEvent = "LarkmoorLarkSMMEvent1";

}  // namespace

// A side that died with the mutex leaves the block usable, since the counts are checked.
template <class Action>
bool SmmLink::Locked(Action action) {
  if (error_ != ERROR_SUCCESS) return false;
  if (WaitForSingleObject(mutex_, INFINITE) == WAIT_FAILED) return Checked(nullptr);
  // An action may set an error of its own, as Take does for a bad count; otherwise the system's is
  // kept.
  if (!action() && error_ == ERROR_SUCCESS) Checked(nullptr);
  if (!ReleaseMutex(mutex_)) Checked(nullptr);
  return error_ == ERROR_SUCCESS;
}

SmmLink::SmmLink(Side side) {
  constexpr std::size_t kBlockSize = 2 * sizeof(Ring);
  const bool creates = side == Side::kCreator;
  // A failure doesn't end the sequence, but the first error is the one kept. SmmLogIn relies on
  // this to recognise that no creator is there.
  mutex_ = Checked(creates ? CreateMutex(false, kMutex) : OpenMutex(kMutex));
  send_event_ = Checked(creates ? CreateEvent(true, false, kCreatorsEvent) : OpenEvent(kOpenersEvent));
  receive_event_ = Checked(creates ? CreateEvent(true, false, kOpenersEvent) : OpenEvent(kCreatorsEvent));
  mapping_ = Checked(creates ? CreateFileMapping(kMapping, kBlockSize) : OpenFileMapping(kMapping));
  // Both rings must fit, or reading the second would run past the mapping.
  if (mapping_ && MappingSize(mapping_) < kBlockSize) error_ = ERROR_INVALID_DATA;
  if (error_ != ERROR_SUCCESS) return;
  block_ = static_cast<Ring*>(Checked(MapViewOfFile(mapping_)));
  if (!block_) return;
  own_ = block_ + (creates ? 0 : 1);
  other_ = block_ + (creates ? 1 : 0);
  // Only the creator clears the rings; the opener would wipe out bytes already waiting for it.
  if (!creates) return;
  Locked([&] {
    *own_ = *other_ = Ring{};
    return true;
  });
}

SmmLink::~SmmLink() {
  if (block_) UnmapViewOfFile(block_);
  for (HANDLE handle : {mapping_, receive_event_, send_event_, mutex_})
    if (handle) CloseHandle(handle);
}

// Keeps the error of the first step that fails.
HANDLE SmmLink::Checked(HANDLE handle) {
  // A failure without a system error still needs a code, or it would look like success.
  if (!handle && error_ == ERROR_SUCCESS) error_ = GetLastError() ? GetLastError() : DWORD{ERROR_GEN_FAILURE};
  return handle;
}

// Takes from the front of bytes what fits and leaves the rest to the caller, so a full ring is no
// error. With 10 bytes more than an empty ring holds, 10 remain. The position is kept outside the
// block and must stay in step with the other side's read_at_; only the count is shared.
bool SmmLink::Write(std::string_view& bytes) {
  return Locked([&] {
    own_->is_finished = false;
    for (; !bytes.empty() && own_->count < kRingSize; bytes.remove_prefix(1), ++own_->count) {
      own_->data[write_at_] = bytes.front();
      write_at_ = (write_at_ + 1) % kRingSize;
    }
    return SetEvent(send_event_);
  });
}

bool SmmLink::Finish() {
  return Locked([&] {
    own_->is_finished = true;
    return SetEvent(send_event_);
  });
}

// Doesn't wait: without new bytes it returns true and an empty text. Null characters are dropped.
bool SmmLink::Read(std::string& text) {
  const std::optional<Arrival> arrival = Take();
  text = arrival ? arrival->bytes : "";
  std::erase(text, '\0');
  return arrival.has_value();
}

// If the wait fails, the error is set and Take returns nothing. After Interrupt the arrival may be
// empty.
std::optional<SmmLink::Arrival> SmmLink::Await() {
  if (error_ == ERROR_SUCCESS && WaitForSingleObject(receive_event_, INFINITE) == WAIT_FAILED) Checked(nullptr);
  return Take();
}

void SmmLink::Interrupt() { SetEvent(receive_event_); }

std::optional<SmmLink::Arrival> SmmLink::Take() {
  Arrival arrival;
  const bool is_taken = Locked([&] {
    // Copied once, so that the number checked is also the number read.
    const DWORD count = other_->count;
    if (count > kRingSize) {
      error_ = ERROR_INVALID_DATA;
      return false;
    }
    for (; arrival.bytes.size() < count; read_at_ = (read_at_ + 1) % kRingSize) arrival.bytes += other_->data[read_at_];
    other_->count = 0;
    arrival.is_finished = other_->is_finished;
    // Still under the mutex, so that a write can't set the event between emptying the ring and
    // this reset and go unnoticed.
    return ResetEvent(receive_event_);
  });
  return is_taken ? std::optional(std::move(arrival)) : std::nullopt;
}

void RegisterSmm() {
  const std::string module_key = std::string(kDialModulesKey) + "\\" + std::string(kSmmServerType);
  // An existing entry is left as it is.
  if (RegistryKey(HKEY_LOCAL_MACHINE, module_key)) return;
  RegistryKey module(HKEY_LOCAL_MACHINE, module_key, RegistryKey::Mode::kCreate);
  module.SetText("Path", "larksmm.dll");
  RegistryKey(HKEY_LOCAL_MACHINE, kSmmDriversKey, RegistryKey::Mode::kCreate).SetText("Larkmoor", kSmmServerType);
}

}  // namespace outside
