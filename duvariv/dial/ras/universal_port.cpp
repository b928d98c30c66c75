/*
 * Gives a script direct access to a modem on a COM port, with short reads and bounded writes. Open
 * hands out a port only if both speed and timeouts could be set; the object owns the handle and
 * closes it.
 */
#include "duvariv/dial/ras/universal_port.h"

#include "platform/lines/serial_port.h"

namespace duvariv {
namespace {

constexpr DWORD kSpeed = 19200, kMostAtOnce = 100;
// In milliseconds. A modem that is switched off takes no bytes, and must not hold the dialog up for good.
constexpr DWORD kReadPatience = 10, kWritePatience = 2000;

}  // namespace

std::unique_ptr<ModemPort> UniversalPort::Open(unsigned number) {
  const HANDLE handle = OpenCommPort("COM" + std::to_string(number));
  if (handle == INVALID_HANDLE_VALUE) return nullptr;
  std::unique_ptr<ModemPort> port(new UniversalPort(handle));
  // With both MAXDWORD values a read takes what has arrived, or waits up to 10 ms for a first
  // byte. A write gets 2 seconds in all, whatever its length.
  const bool is_ready = SetCommState(handle, {.BaudRate = kSpeed}) &&
                        SetCommTimeouts(handle, {MAXDWORD, MAXDWORD, kReadPatience, 0, kWritePatience});
  return is_ready ? std::move(port) : nullptr;
}

UniversalPort::~UniversalPort() {
  PurgeComm(port_, PURGE_RXCLEAR);
  CloseHandle(port_);
}

std::string UniversalPort::Read() {
  std::string text(kMostAtOnce, '\0');
  DWORD done = 0;
  // A failed read leaves `done` at zero and so looks like silence.
  ReadFile(port_, text.data(), kMostAtOnce, &done, nullptr);
  text.resize(done);
  return text;
}

bool UniversalPort::Write(std::string_view bytes) {
  DWORD done = 0;
  // A write cut short by the timeout counts as failed.
  return WriteFile(port_, bytes.data(), static_cast<DWORD>(bytes.size()), &done, nullptr) && done == bytes.size();
}

void UniversalPort::SetDtr(bool on) { EscapeCommFunction(port_, on ? SETDTR : CLRDTR); }

}  // namespace duvariv
