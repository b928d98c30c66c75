// Which program opens a page's file. All but the built-in types come from HKEY_CLASSES_ROOT:
//
//   .qvx                            the type's name, such as WorldFile
//   WorldFile\Shell\play\command    /opt/worlds/viewer %1
//   WorldFile\Shell\open\command    used when there is no play command
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace games {

class HelperTable {
 public:
  HelperTable();
  std::string CommandFor(std::string_view address);  // empty for a page that is shown

 private:
  std::map<std::string, std::string> commands_;  // by extension, in small letters with its dot
};

// The file is one argument, and never the program. Empty when the command names no program.
std::vector<std::string> HelperArguments(std::string_view command, const std::string& file);

// The program that is stored for "Unreal://" addresses; empty when its command is, and nothing without a command.
std::optional<std::string> UnrealProgram();

}  // namespace games
