/*
 * Opens a serial port or modem named by a configuration text and carries bytes over it with
 * blocking reads and writes. Reads time out after 200 ms, so that Receive can notice End or a lost
 * carrier. The SerialCarrier owns the port, and its destructor closes it.
 */
#include "outside/line/serial_carrier.h"

#include <charconv>
#include <string>

#include "platform/base/registry_key.h"
#include "platform/lines/serial_port.h"

namespace outside {
namespace {

constexpr DWORD kSignalCheckMs = 200;

std::optional<DWORD> Number(std::string_view text) {
  DWORD number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be a number that fits: "12x" and "" give nothing.
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

// Ports are counted from 0. Anything else is a modem's hardware id: the path of its key among the devices.
std::string PortName(std::string_view device) {
  if (const std::optional<DWORD> number = Number(device)) return "COM" + std::to_string(*number + 1);
  return RegistryKey(HKEY_LOCAL_MACHINE, "Enum\\" + std::string(device)).Text("PortName");
}

}  // namespace

std::shared_ptr<Carrier> SerialCarrier::Open(std::string_view configuration) {
  const std::size_t bar = configuration.find('|');
  if (bar == configuration.npos) return nullptr;
  const HANDLE port = OpenCommPort(PortName(configuration.substr(0, bar)));
  if (port == INVALID_HANDLE_VALUE) return nullptr;
  // From here on the carrier owns the port, so a failure below closes it on return.
  auto carrier = std::make_shared<SerialCarrier>(port);

  DCB state;
  if (!GetCommState(port, &state)) return nullptr;
  const std::string_view rest = configuration.substr(bar + 1);
  // "2|57600|1" opens COM3 at 57600. A speed that is missing, 0 or not a number leaves the port's
  // own.
  if (const DWORD speed = Number(rest.substr(0, rest.find('|'))).value_or(0)) state.BaudRate = speed;
  const COMMTIMEOUTS timeouts{.ReadIntervalTimeout = MAXDWORD,
                              .ReadTotalTimeoutConstant = kSignalCheckMs,
                              .WriteTotalTimeoutConstant = kSendTimeOutMs};
  return SetCommState(port, state) && SetCommTimeouts(port, timeouts) ? carrier : nullptr;
}

SerialCarrier::~SerialCarrier() { CloseHandle(port_); }

bool SerialCarrier::HasCarrier() const {
  DWORD status = 0;
  return GetCommModemStatus(port_, &status) && status & MS_RLSD_ON;
}

std::size_t SerialCarrier::Receive(std::span<char> buffer) {
  DWORD count = 0;
  while (!ended_ && ReadFile(port_, buffer.data(), DWORD(buffer.size()), &count, nullptr)) {
    // Bytes go before the carrier check, so what came in before a hang-up is still delivered.
    if (count > 0) return count;
    // A read without bytes is just the time-out. It ends the line only when in_call_ is set and
    // the carrier is gone or its status can't be read.
    if (in_call_ && !HasCarrier()) break;
  }
  return 0;
}

bool SerialCarrier::Send(std::string_view bytes) {
  DWORD count = 0;
  // A write that times out can succeed with a smaller count, which is a failure here.
  return !ended_ && WriteFile(port_, bytes.data(), DWORD(bytes.size()), &count, nullptr) && count == bytes.size();
}

void SerialCarrier::End() {
  // Set first, so that Receive doesn't start another read after the purge has broken one off.
  ended_ = true;
  PurgeComm(port_, PURGE_TXABORT | PURGE_RXABORT);
}

}  // namespace outside
