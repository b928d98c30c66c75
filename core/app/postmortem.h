// The crash report: what happened, where, and what the user was doing.
//
// At start-up a program calls InstallPostmortem. When it crashes, it is started once more as "PROGRAM --postmortem"
// and only calls RunPostmortem, which adds a report to the file, newest first.
//
// The report shows some memory of the program. It is readable by the user alone, and sent by nobody but the user.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/fault.h"

namespace core {

inline constexpr char kPostmortemArgument[] = "--postmortem";

struct PostmortemSettings {
  std::string report;                     // path of the file, in the user's folder
  std::vector<std::string> header_lines;  // at the top of each report: the program and its version
  int generations = 10;                   // reports to keep
};

// `command` is what runs after a crash. It defaults to this program; tests pass another one.
void InstallPostmortem(const PostmortemSettings& settings, std::vector<std::string> command = {});

// Asks the user for a description; gets the line that says what happened, and the path of the report.
using AskForComments = std::function<std::string(const std::string& fault, const std::string& report)>;
// Returns the exit code for main.
int RunPostmortem(const AskForComments& ask = {});

// The parts of a report, without the file.
std::string FormatFaultLocation(const FaultReport& fault);  // "" outside of every module
std::string FormatFault(const FaultReport& fault);
std::vector<std::string> WrapComments(std::string_view text);
std::string KeepReports(std::string_view file, int count);

}  // namespace core
