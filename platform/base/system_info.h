// What the computer has, and what runs on it.
#pragma once

#include <string>
#include <vector>

#include "platform/base/types.h"

struct MEMORYSTATUS {  // in bytes
  std::uint64_t dwTotalPhys = 0, dwAvailPhys = 0;
  std::uint64_t dwTotalPageFile = 0, dwAvailPageFile = 0;
  std::uint64_t dwAvailVirtual = 0;  // what programs can still use
};
void GlobalMemoryStatus(MEMORYSTATUS* status);

// Lets the program open that many files; false when the system doesn't.
bool SetHandleCount(unsigned count);

std::string GetSystemName();                 // "Linux 6.1.0 x86_64"
std::vector<std::string> GetProgramNames();  // of all that the user runs
