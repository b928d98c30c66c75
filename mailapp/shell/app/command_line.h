// What the program is started with.
//
//   larkmoor mailto:ann@example.com
//   larkmoor "ann,,/srv/larkmoor/,/srv/larkmoor/MAIL/,/srv/larkmoor/NEWS/,"
//
// The second form names the user and the admin, mail and news paths, or leaves these empty. Its second field is never
// read: a password is not taken from a command line.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/types.h"
#include "store/setup/data_paths.h"

namespace mailapp {

struct CommandLine {
  std::string user;        // "" for the remembered one
  store::DataPaths paths;  // empty for the remembered ones
  std::string command;     // anything else
};
CommandLine ParseCommandLine(std::span<const std::string> arguments);

// "mailto:ann@example.com", or as desktops send it, "mailto mailto:ann@example.com".
struct OutsideCommand {
  enum class Verb { kMailTo, kNews };
  Verb verb;
  std::string argument;  // what follows the colon; "" when the desktop had nothing to put for its "%1"
  bool operator==(const OutsideCommand&) const = default;
};
std::optional<OutsideCommand> ParseOutsideCommand(std::string_view text);

UINT FocusMessage();  // is registered, and goes to all programs

}  // namespace mailapp
