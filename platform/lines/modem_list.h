// The installed modems. They stand in the registry, where the programs also read them, under HKEY_LOCAL_MACHINE:
//
//   System\CurrentControlSet\Services\Class\Modem\0000    Model, DeviceType, DCB, Reset, AttachedTo, Device,
//                                                         LinkCommand, and the keys Init, Hangup and Settings
//   Enum\Root\Modem\0000                                  Class, FriendlyName, Driver, PortName
//
// The NT family's places for the second key and for AttachedTo are filled as well.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

// See link_command.h for what such a command gets and what it must print.
constexpr std::string_view kDefaultLinkCommand = "pppd nodetach local noipdefault usepeerdns file /dev/fd/3";
constexpr std::size_t kLongestModemName = 128;

struct ModemInfo {
  std::string name;
  std::string port;          // "COM1"
  std::string device;        // "/dev/ttyUSB0"
  std::string link_command;  // empty: the call counts as up, and traffic takes the existing network
  DWORD speed = 0;           // of the port, in bits per second

  // Commands without their line end.
  std::vector<std::string> init_commands;
  std::string dial_command;  // the number follows it
  std::string hang_up_command;
};

std::vector<ModemInfo> InstalledModems();
std::optional<ModemInfo> FindModem(std::string_view name);

// Gives the modem the next COM number. A modem of the same name is replaced and keeps its number.
[[nodiscard]] bool AddModem(std::string_view name, std::string_view device, std::string_view link_command);

// Puts the dial-up adapter under "Enum\Root\Net", bound to TCP/IP, unless it is there. A program that looks for the
// adapter calls this at its start.
void InstallDialUpAdapter();
