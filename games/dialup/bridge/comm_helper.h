// The interface of the module tsCOMMHelp. During a TAPI call it copies the games link's bytes between the call's port
// and the virtual device.
#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "platform/base/types.h"

namespace games {

class COMM_Helper {
 public:
  enum ErrorCode : std::int16_t {
    kNoError = 0,
    kNoDevice = 1,
    kNoBridgeInDevice = 2,
    kWrongState = 5,
    kNotInitialised = 6,
    kNotEnabled = 7,
    kNoThreads = 12,
    kDeviceToPortFailed = 13,
    kPortToDeviceFailed = 14,
  };

  virtual ~COMM_Helper() = default;

  // The port's reads must return at once with what has arrived. It stays the caller's, and open until Disconnect.
  [[nodiscard]] virtual bool Connect(HANDLE port) = 0;
  // Returns when nothing uses the port any more. Bytes that are not yet written are dropped.
  virtual void Disconnect() = 0;

  // These describe the last failure. The text is null when there was none, and the code counts only with a text.
  ErrorCode error_code() const { return error_code_; }
  const char* error_text() const { return error_text_; }

 protected:
  std::atomic<ErrorCode> error_code_ = kNoError;
  std::atomic<const char*> error_text_ = nullptr;
};

inline constexpr std::string_view kCommHelperModule = "tsCOMMHelp.dll";
// Its only export. The caller deletes the object before it frees the module; one with an error text can't be used.
inline constexpr const char* kCommHelperInit = "COMM_HelperInit";
using CommHelperInit = COMM_Helper* (*)();

}  // namespace games
