/*
 * Looks up the tracing process in the kernel's status file at every call, 0 meaning none.
 */
#include "platform/base/debug_output.h"

#include <fstream>
#include <iostream>
#include <string>

void OutputDebugString(std::string_view text) {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);)
    if (line.starts_with("TracerPid:") && line != "TracerPid:\t0") std::cerr << text;
}
