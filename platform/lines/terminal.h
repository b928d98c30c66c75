// The host's device behind a port: a serial line or a pseudo-terminal, raw and for one user at a time.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/lines/descriptor.h"
#include "platform/lines/serial_port.h"

class Terminal {
 public:
  // How often the carrier of a real line is looked at; its loss wakes nobody.
  static constexpr std::chrono::milliseconds kCarrierInterval{250};

  // Null on failure. The last error is ERROR_SHARING_VIOLATION for a device in use.
  static std::shared_ptr<Terminal> Open(std::string_view device, const DCB& state);

  int fd() const { return fd_.get(); }
  const DCB& state() const { return state_; }
  [[nodiscard]] bool SetState(const DCB& state);

  // Neither waits. Nothing means that the line is gone.
  std::optional<std::size_t> Read(char* buffer, std::size_t size);
  std::optional<std::size_t> Write(std::string_view bytes);
  void DropInput();
  void DropOutput();

  bool has_modem_lines() const { return has_modem_lines_; }
  void SetDtr(bool on);
  bool HasCarrier() const;

 private:
  explicit Terminal(Descriptor fd);

  Descriptor fd_;
  DCB state_;
  bool has_modem_lines_;
};

// A port on a terminal that is already open, with the rate of its call.
HANDLE AddCommPort(std::shared_ptr<Terminal> terminal, DWORD negotiated_rate);
