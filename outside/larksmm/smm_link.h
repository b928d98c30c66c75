// Carries the line's bytes between the login script in duvariv and the dial module larksmm, which sits in the process
// that keeps the call. They share a named block of two rings:
//
//      0  u32 bytes waiting   4  u32 1 when the writer has finished   8  4096 bytes     the creator writes this one
//   4104  the same again                                                                the opener writes this one
//
// Each side keeps its places in the rings to itself, so a link serves one call.
#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace outside {

// The module posts this registered message to all programs when the modem has connected, with kSmmLineOpen.
constexpr std::string_view kSmmMessage = "LarkmoorSMM";
constexpr WPARAM kSmmLineOpen = 1;

// One thread may read while another writes. After a failure every operation fails.
class SmmLink {
 public:
  enum class Side { kCreator, kOpener };
  struct Arrival {
    std::string bytes;
    bool is_finished = false;
  };

  explicit SmmLink(Side side);
  SmmLink(const SmmLink&) = delete;
  SmmLink& operator=(const SmmLink&) = delete;
  ~SmmLink();
  DWORD error() const { return error_; }

  // Takes what fits off the front of the bytes.
  [[nodiscard]] bool Write(std::string_view& bytes);
  [[nodiscard]] bool Finish();
  // The text that waits, without its NUL bytes.
  [[nodiscard]] bool Read(std::string& text);

  // Waits until the other side has written or Interrupt is called, and takes every byte.
  std::optional<Arrival> Await();
  void Interrupt();

 private:
  static constexpr DWORD kRingSize = 4096;
  struct Ring {
    DWORD count, is_finished;
    char data[kRingSize];
  };

  HANDLE Checked(HANDLE handle);
  template <class Action>
  bool Locked(Action action);
  std::optional<Arrival> Take();

  std::atomic<DWORD> error_ = ERROR_SUCCESS;
  HANDLE mutex_ = nullptr, send_event_ = nullptr, receive_event_ = nullptr, mapping_ = nullptr;
  Ring *block_ = nullptr, *own_ = nullptr, *other_ = nullptr;
  DWORD write_at_ = 0, read_at_ = 0;
};

// Names larksmm in the registry as the dial module of entries with this server type.
constexpr std::string_view kSmmServerType = "RVN";
void RegisterSmm();
// One value of this key under HKEY_LOCAL_MACHINE then holds kSmmServerType.
constexpr std::string_view kSmmDriversKey =
    "System\\CurrentControlSet\\Services\\RemoteAccess\\Authentication\\Drivers\\PPPMAC";

}  // namespace outside
