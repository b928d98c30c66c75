// Remote access: the phone book, and calls that bring a network link up.
//
// Each call is kept by a process of its own (see keeper/call.h), so every program of the session sees it and can hang
// it up. A target that dials NEEDS linekeeper. All functions answer ERROR_SUCCESS or an error's number, and may be
// called from any thread.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

enum : DWORD {
  ERROR_PORT_ALREADY_OPEN = 602,
  ERROR_DEVICE_DOES_NOT_EXIST = 608,
  ERROR_CANNOT_WRITE_PHONEBOOK = 621,
  ERROR_CANNOT_FIND_PHONEBOOK_ENTRY = 623,
  ERROR_CORRUPT_PHONEBOOK = 625,
  ERROR_REMOTE_DISCONNECTION = 629,
  ERROR_HARDWARE_FAILURE = 630,
  ERROR_USER_DISCONNECTION = 631,
  ERROR_PORT_NOT_AVAILABLE = 633,
  ERROR_CANNOT_START_CALL = 635,
  ERROR_DIAL_MODULE_FAILED = 645,
  ERROR_FROM_DEVICE = 651,
  ERROR_LINE_BUSY = 676,
  ERROR_NO_ANSWER = 678,
  ERROR_NO_CARRIER = 679,
  ERROR_NO_DIALTONE = 680,
  ERROR_AUTHENTICATION_FAILURE = 691,
  ERROR_PPP_TIMEOUT = 718,
  ERROR_LINK_COMMAND_FAILED = 720,
  ERROR_PROTOCOL_NOT_CONFIGURED = 731,
  ERROR_BAD_PHONE_NUMBER = 749,
};
// ERROR_INVALID_PARAMETER for a number without a text.
[[nodiscard]] DWORD RasGetErrorStringA(DWORD error, std::string* text);

// ---- The phone book

enum : DWORD {
  RASEO_UseCountryAndAreaCodes = 0x1,
  RASEO_SpecificNameServers = 0x4,
  RASEO_IpHeaderCompression = 0x8,
  RASEO_RemoteDefaultGateway = 0x10,
  RASEO_DisableLcpExtensions = 0x20,
  RASEO_TerminalBeforeDial = 0x40,
  RASEO_TerminalAfterDial = 0x80,
  RASEO_SwCompression = 0x200,
  RASEO_NetworkLogon = 0x2000,
};
enum : DWORD { RASNP_NetBEUI = 1, RASNP_Ipx = 2, RASNP_Ip = 4 };
enum : DWORD { RASFP_Ppp = 1, RASFP_Ras = 4 };
constexpr std::string_view RASDT_Modem = "modem";

struct RASENTRY {
  DWORD dwfOptions = RASEO_IpHeaderCompression | RASEO_RemoteDefaultGateway;
  DWORD dwCountryID = 0, dwCountryCode = 0;
  std::string szAreaCode, szLocalPhoneNumber;
  std::string ipaddrDns, ipaddrDnsAlt;  // dotted; empty for none
  DWORD dwfNetProtocols = RASNP_Ip;
  DWORD dwFramingProtocol = RASFP_Ppp;
  std::string szAutodialDll, szAutodialFunc;
  std::string szDeviceType{RASDT_Modem}, szDeviceName;
  bool operator==(const RASENTRY&) const = default;
};

[[nodiscard]] DWORD RasEnumEntriesA(std::vector<std::string>* names);
// ERROR_ALREADY_EXISTS for an entry's name, ERROR_INVALID_NAME for one that no entry can have.
[[nodiscard]] DWORD RasValidateEntryNameA(std::string_view name);
[[nodiscard]] DWORD RasGetEntryPropertiesA(std::string_view name, RASENTRY* entry);
// Creates the entry, or changes it and keeps its server type.
[[nodiscard]] DWORD RasSetEntryPropertiesA(std::string_view name, const RASENTRY& entry);
[[nodiscard]] DWORD RasDeleteEntryA(std::string_view name);

// ---- Calls

using HRASCONN = std::uint64_t;  // the same in every program of the session; 0 for none

enum RASCONNSTATE : DWORD {
  RASCS_OpenPort = 0,
  RASCS_PortOpened = 1,
  RASCS_ConnectDevice = 2,
  RASCS_DeviceConnected = 3,
  RASCS_AllDevicesConnected = 4,
  RASCS_Authenticate = 5,
  RASCS_Authenticated = 14,
  RASCS_DONE = 0x2000,  // a bit of the last two
  RASCS_Connected = 0x2000,
  RASCS_Disconnected = 0x2001,
};

struct RASDIALPARAMS {
  std::string szEntryName;
  std::string szPhoneNumber;  // dialled as it stands; empty: the entry's
  std::string szUserName, szPassword;
  bool ends_with_program = false;  // else a call that is up outlives the program that made it
};
// Runs on a thread of its own for each state, the last time for RASCS_Connected, or for RASCS_Disconnected with the
// error. It may hang up. No report begins after this program has called RasHangUpA.
using RASDIALFUNC = std::function<void(RASCONNSTATE state, DWORD error)>;

// Returns once the call has begun. ERROR_PORT_ALREADY_OPEN when the entry's modem is in use. A call that has failed or
// was dropped frees its port, but keeps its handle until it is hung up or its program ends.
[[nodiscard]] DWORD RasDialA(const RASDIALPARAMS& parameters, RASDIALFUNC notifier, HRASCONN* connection);
// Returns at once. The port is free when the handle has become invalid.
DWORD RasHangUpA(HRASCONN connection);

struct RASCONNSTATUS {
  RASCONNSTATE rasconnstate = RASCS_OpenPort;
  DWORD dwError = 0;
};
// ERROR_INVALID_HANDLE when the call is gone.
[[nodiscard]] DWORD RasGetConnectStatusA(HRASCONN connection, RASCONNSTATUS* status);

struct RASCONN {
  HRASCONN hrasconn = 0;
  std::string szEntryName;
};
[[nodiscard]] DWORD RasEnumConnectionsA(std::vector<RASCONN>* connections);

// Both addresses are empty for a modem without a link command.
struct RASPPPIP {
  DWORD dwError = 0;
  std::string szIpAddress, szServerIpAddress;
};
[[nodiscard]] DWORD RasGetProjectionInfoA(HRASCONN connection, RASPPPIP* projection);
