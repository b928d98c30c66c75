// Telephony: one line device for each installed modem, on which a program makes a data call and then takes the port.
//
// The calls answer 0 or a negative LINEERR_ number. What happens on a line is reported to the callback through the
// message queue of the thread that made the call, which has to dispatch its messages.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

using HLINEAPP = HANDLE;
using HLINE = HANDLE;
using HCALL = HANDLE;

enum : LONG {
  LINEERR_BADDEVICEID = LONG(0x80000002),
  LINEERR_CALLUNAVAIL = LONG(0x80000005),
  LINEERR_INCOMPATIBLEAPIVERSION = LONG(0x8000000C),
  LINEERR_INIFILECORRUPT = LONG(0x8000000E),  // no location is set
  LINEERR_INVALADDRESS = LONG(0x80000010),
  LINEERR_INVALAPPHANDLE = LONG(0x80000014),
  LINEERR_INVALCALLHANDLE = LONG(0x80000018),
  LINEERR_INVALCALLSTATE = LONG(0x8000001C),
  LINEERR_INVALDEVICECLASS = LONG(0x80000023),
  LINEERR_INVALLINEHANDLE = LONG(0x8000002B),
  LINEERR_INVALPARAM = LONG(0x80000032),
  LINEERR_OPERATIONFAILED = LONG(0x80000048),
  LINEERR_RESOURCEUNAVAIL = LONG(0x8000004B),  // the port is in use or missing
  TAPIERR_REQUESTFAILED = -16,
};

// LINE_REPLY brings a request's id and its result, LINE_CALLSTATE a state and, for a disconnection, its mode.
enum : DWORD { LINE_CALLSTATE = 2, LINE_REPLY = 12 };
enum : DWORD {
  LINECALLSTATE_IDLE = 0x1,
  LINECALLSTATE_DIALING = 0x10,
  LINECALLSTATE_BUSY = 0x40,
  LINECALLSTATE_CONNECTED = 0x100,
  LINECALLSTATE_DISCONNECTED = 0x4000,
};
enum : DWORD {
  LINEDISCONNECTMODE_NORMAL = 0x1,
  LINEDISCONNECTMODE_BUSY = 0x20,
  LINEDISCONNECTMODE_NOANSWER = 0x40,
  LINEDISCONNECTMODE_UNAVAIL = 0x800,
  LINEDISCONNECTMODE_NODIALTONE = 0x1000,
};
using LINECALLBACK = std::function<void(HCALL call, DWORD message, DWORD first, DWORD second)>;

// The callback may be empty.
LONG lineInitialize(HLINEAPP* application, LINECALLBACK callback, std::string_view name, DWORD* devices);
LONG lineShutdown(HLINEAPP application);  // closes its lines
LONG lineNegotiateAPIVersion(HLINEAPP application, DWORD device, DWORD lowest, DWORD highest, DWORD* version);

enum : DWORD { LINEMEDIAMODE_INTERACTIVEVOICE = 0x4, LINEMEDIAMODE_DATAMODEM = 0x10 };
enum : DWORD { LINEFEATURE_MAKECALL = 0x8 };
struct LINEDEVCAPS {
  std::string line_name;
  DWORD dwMediaModes = 0, dwMaxRate = 0, dwLineFeatures = 0;
};
LONG lineGetDevCaps(HLINEAPP application, DWORD device, LINEDEVCAPS* capabilities);

// A configuration begins with its length as a u32. It holds the DCB that the call's port gets; a changed one lasts
// until the program ends.
constexpr std::string_view kDataModemClass = "comm/datamodem";
constexpr std::size_t kConfigEventChar = 45;  // the place of the DCB's EvtChar
LONG lineGetDevConfig(DWORD device, std::string* configuration, std::string_view device_class);
LONG lineSetDevConfig(DWORD device, std::string_view configuration, std::string_view device_class);

LONG lineOpen(HLINEAPP application, DWORD device, HLINE* line);
LONG lineClose(HLINE line);  // drops its call, and returns when the modem has hung up

// Both answer a positive request id when they have begun. The address is dialled as it stands.
LONG lineMakeCall(HLINE line, HCALL* call, std::string_view address);
LONG lineDrop(HCALL call);
// The port of a connected call, for the calls of serial_port.h. The caller closes it, before it drops the call.
LONG lineGetID(HCALL call, HANDLE* port, std::string_view device_class);

// What is dialled from the current location for "+44 (171) 4960000"; any other address stays as it is.
LONG lineTranslateAddress(std::string_view address, std::string* dialable);
// TAPIERR_REQUESTFAILED when no location is set.
LONG tapiGetLocationInfo(std::string* country_code, std::string* city_code);
