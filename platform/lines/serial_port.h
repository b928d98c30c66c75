// Serial ports. "COMn" is the device of the modem that was installed with that number.
//
// A pseudo-terminal has no modem lines: DTR does nothing there, and the other end's closing is the carrier's loss.
// Every call answers true for success; GetLastError tells why it failed. CloseHandle closes a port and aborts what is
// pending on it.
#pragma once

#include <string_view>

#include "platform/base/file.h"

enum : DWORD {
  ERROR_OPERATION_ABORTED = 995,
  ERROR_IO_INCOMPLETE = 996,
  ERROR_IO_PENDING = 997,
  ERROR_DEVICE_NOT_CONNECTED = 1167,  // the device is gone, or the pseudo-terminal's other end has closed
};

// For this caller alone: a port in use answers ERROR_ACCESS_DENIED. INVALID_HANDLE_VALUE on failure.
HANDLE OpenCommPort(std::string_view name);
bool IsCommPort(HANDLE handle);

enum : BYTE { NOPARITY = 0, ODDPARITY = 1, EVENPARITY = 2, ONESTOPBIT = 0, TWOSTOPBITS = 2 };
enum : DWORD { DTR_CONTROL_DISABLE = 0, DTR_CONTROL_ENABLE = 1 };

// The registry and TAPI hold these 28 bytes as they are.
struct DCB {
  DWORD DCBlength = 28;
  DWORD BaudRate = 115200;
  DWORD fBinary : 1 = 1, fParity : 1 = 0, fOutxCtsFlow : 1 = 1, fOutxDsrFlow : 1 = 0;
  DWORD fDtrControl : 2 = DTR_CONTROL_ENABLE, fReserved : 26 = 0;
  WORD wReserved = 0, XonLim = 0, XoffLim = 0;
  BYTE ByteSize = 8, Parity = NOPARITY, StopBits = ONESTOPBIT;
  char XonChar = 0, XoffChar = 0, ErrorChar = 0, EofChar = 0;
  char EvtChar = 0;  // raises EV_RXFLAG
  WORD wReserved1 = 0;
};
static_assert(sizeof(DCB) == 28);
bool GetCommState(HANDLE port, DCB* state);
bool SetCommState(HANDLE port, const DCB& state);  // a speed that the host lacks becomes its next higher one

// In milliseconds. A read or write ends after its multiplier times its count plus its constant; both 0: never.
// With ReadIntervalTimeout at MAXDWORD a read ends as soon as it has any byte, and with no total time-out at once.
constexpr DWORD MAXDWORD = 0xFFFFFFFF;
struct COMMTIMEOUTS {
  DWORD ReadIntervalTimeout = 0, ReadTotalTimeoutMultiplier = 0, ReadTotalTimeoutConstant = 0;
  DWORD WriteTotalTimeoutMultiplier = 0, WriteTotalTimeoutConstant = 0;
};
bool SetCommTimeouts(HANDLE port, const COMMTIMEOUTS& timeouts);
bool SetupComm(HANDLE port, DWORD in_queue, DWORD out_queue);

enum : DWORD { SETDTR = 5, CLRDTR = 6 };
bool EscapeCommFunction(HANDLE port, DWORD function);
enum : DWORD { MS_RLSD_ON = 0x80 };  // carrier
bool GetCommModemStatus(HANDLE port, DWORD* status);

enum : DWORD { PURGE_TXABORT = 1, PURGE_RXABORT = 2, PURGE_TXCLEAR = 4, PURGE_RXCLEAR = 8 };
bool PurgeComm(HANDLE port, DWORD what);

struct COMSTAT {
  DWORD cbInQue = 0;
};
bool ClearCommError(HANDLE port, DWORD* errors, COMSTAT* status);  // either may be null

// The record and the buffer of an operation must live until it has ended. The event is reset at its start and set at
// its end.
struct OVERLAPPED {
  DWORD Internal = 0;      // the error; ERROR_IO_PENDING until the end
  DWORD InternalHigh = 0;  // the bytes done
  HANDLE hEvent = nullptr;
};
// With a record, what can't be done at once answers false and ERROR_IO_PENDING. With null the call waits. `done` may be
// null. The calls of file.h without the last argument don't take ports.
bool ReadFile(HANDLE port, void* buffer, DWORD count, DWORD* done, OVERLAPPED* overlapped);
bool WriteFile(HANDLE port, const void* buffer, DWORD count, DWORD* done, OVERLAPPED* overlapped);
bool GetOverlappedResult(HANDLE port, OVERLAPPED* overlapped, DWORD* done, bool wait);

enum : DWORD { EV_RXCHAR = 0x01, EV_RXFLAG = 0x02, EV_RLSD = 0x20, EV_ERR = 0x80 };
// Ends a pending wait with no events.
bool SetCommMask(HANDLE port, DWORD mask);
// Events of the mask that came since the last wait end it at once, and so does a lost carrier. A new wait takes the
// place of one that is still pending.
bool WaitCommEvent(HANDLE port, DWORD* events, OVERLAPPED* overlapped);

// The rate that the modem reported for the call whose port this is; 0 when it is unknown.
DWORD GetNegotiatedRate(HANDLE port);
