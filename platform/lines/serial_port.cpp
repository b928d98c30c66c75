/*
 * Offers the Windows calls for serial ports on top of CommPort. A handle leads to a PortHandle and
 * from there to the shared port. Plain settings go through WithPort, while reads, writes and event
 * waits go through Operate, which starts them on an OVERLAPPED record and collects the outcome
 * with Result. GetOverlappedResult later asks for the same record.
 */
#include "platform/lines/serial_port.h"

#include "platform/base/handle.h"
#include "platform/base/letters.h"
#include "platform/lines/comm_port.h"
#include "platform/lines/modem_list.h"

namespace {

// Callers hold the port itself and not this object, so closing the handle also ends a call that waits on the port.
class PortHandle : public SystemObject {
 public:
  explicit PortHandle(std::shared_ptr<CommPort> port) : port_(std::move(port)) {}
  ~PortHandle() override { port_->Shut(); }
  const std::shared_ptr<CommPort>& port() const { return port_; }

 private:
  const std::shared_ptr<CommPort> port_;
};

std::shared_ptr<CommPort> PortOf(HANDLE handle) {
  const auto object = HandleTo<PortHandle>(handle);
  return object ? object->port() : nullptr;
}

template <class Action>
bool WithPort(HANDLE handle, Action action) {
  // This copy of the pointer keeps the port alive through the action, even if another thread
  // closes the handle meanwhile. The result tells only whether the handle was a port's.
  const auto port = PortOf(handle);
  if (port) action(*port);
  return port != nullptr;
}

// Without a record from the caller, the operation uses one on this stack and Result must wait,
// since the record dies on return. With the caller's record it does not wait, and an unfinished
// operation returns false with ERROR_IO_PENDING.
template <class Begin>
bool Operate(HANDLE handle, DWORD* done, OVERLAPPED* overlapped, Begin begin) {
  if (done) *done = 0;
  const auto port = PortOf(handle);
  if (!port) return false;
  OVERLAPPED own;
  OVERLAPPED* record = overlapped ? overlapped : &own;
  begin(*port, record);
  const DWORD error = port->Result(*record, done, !overlapped);
  return error == ERROR_SUCCESS || Fail(error);
}

}  // namespace

HANDLE AddCommPort(std::shared_ptr<Terminal> terminal, DWORD negotiated_rate) {
  return AddHandle(std::make_shared<PortHandle>(std::make_shared<CommPort>(std::move(terminal), negotiated_rate)));
}

HANDLE OpenCommPort(std::string_view name) {
  for (const ModemInfo& modem : InstalledModems()) {
    // Case does not matter, so "com1" finds "COM1". The first modem on that port decides: if its
    // device fails to open, no other is tried.
    if (CompareNoCase(modem.port, name) != 0) continue;
    if (auto terminal = Terminal::Open(modem.device, {.BaudRate = modem.speed}))
      return AddCommPort(std::move(terminal), 0);
    // Windows programs expect this error for a port that is already open.
    if (GetLastError() == ERROR_SHARING_VIOLATION) SetLastError(ERROR_ACCESS_DENIED);
    return INVALID_HANDLE_VALUE;
  }
  SetLastError(ERROR_FILE_NOT_FOUND);
  return INVALID_HANDLE_VALUE;
}

bool IsCommPort(HANDLE handle) { return PortOf(handle) != nullptr; }

bool GetCommState(HANDLE handle, DCB* state) {
  return WithPort(handle, [&](CommPort& port) { *state = port.State(); });
}

bool SetCommState(HANDLE handle, const DCB& state) {
  const auto port = PortOf(handle);
  // Not through WithPort, because the port itself can refuse a state and the caller has to learn
  // of it.
  return port && port->SetState(state);
}

bool SetCommTimeouts(HANDLE handle, const COMMTIMEOUTS& timeouts) {
  return WithPort(handle, [&](CommPort& port) { port.SetTimeouts(timeouts); });
}

// Only the input size has an effect. The output size is ignored.
bool SetupComm(HANDLE handle, DWORD in_queue, DWORD) {
  return WithPort(handle, [&](CommPort& port) { port.SetInputLimit(in_queue); });
}

bool EscapeCommFunction(HANDLE handle, DWORD function) {
  // Tested before the handle, so an unsupported function gives this error whatever the handle is.
  if (function != SETDTR && function != CLRDTR) return Fail(ERROR_INVALID_PARAMETER);
  return WithPort(handle, [&](CommPort& port) { port.SetDtr(function == SETDTR); });
}

bool GetCommModemStatus(HANDLE handle, DWORD* status) {
  // The carrier is the only signal reported, and the other bits stay 0.
  return WithPort(handle, [&](CommPort& port) { *status = port.HasCarrier() ? DWORD{MS_RLSD_ON} : 0; });
}

bool PurgeComm(HANDLE handle, DWORD what) {
  return WithPort(handle, [&](CommPort& port) { port.Purge(what); });
}

bool ClearCommError(HANDLE handle, DWORD* errors, COMSTAT* status) {
  // Either pointer may be null. Of the status only cbInQue is written.
  return WithPort(handle, [&](CommPort& port) {
    if (errors) *errors = 0;
    if (status) status->cbInQue = port.WaitingBytes();
  });
}

bool ReadFile(HANDLE handle, void* buffer, DWORD count, DWORD* done, OVERLAPPED* overlapped) {
  // In an overlapped read the buffer has to live until the operation is complete, beyond this
  // call.
  return Operate(handle, done, overlapped,
                 [&](CommPort& port, OVERLAPPED* record) { port.Read(static_cast<char*>(buffer), count, record); });
}

bool WriteFile(HANDLE handle, const void* buffer, DWORD count, DWORD* done, OVERLAPPED* overlapped) {
  return Operate(handle, done, overlapped, [&](CommPort& port, OVERLAPPED* record) {
    port.Write(static_cast<const char*>(buffer), count, record);
  });
}

bool GetOverlappedResult(HANDLE handle, OVERLAPPED* overlapped, DWORD* done, bool wait) {
  const auto port = PortOf(handle);
  if (!port) return false;
  const DWORD error = port->Result(*overlapped, done, wait);
  // Result has one answer for an unfinished operation, but Windows has two: ERROR_IO_PENDING when
  // it starts and ERROR_IO_INCOMPLETE when it is asked about later.
  return error == ERROR_SUCCESS || Fail(error == ERROR_IO_PENDING ? DWORD{ERROR_IO_INCOMPLETE} : error);
}

bool SetCommMask(HANDLE handle, DWORD mask) {
  return WithPort(handle, [&](CommPort& port) { port.SetMask(mask); });
}

bool WaitCommEvent(HANDLE handle, DWORD* events, OVERLAPPED* overlapped) {
  // There is no byte count to return. The outcome goes to events, which must live as long as the
  // wait.
  return Operate(handle, nullptr, overlapped,
                 [&](CommPort& port, OVERLAPPED* record) { port.WaitForEvent(events, record); });
}

DWORD GetNegotiatedRate(HANDLE handle) {
  const auto port = PortOf(handle);
  // 0 also stands for a port from OpenCommPort, which passes no rate.
  return port ? port->negotiated_rate() : 0;
}
