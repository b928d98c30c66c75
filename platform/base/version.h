// The system that the programs believe they run on. Some of them behave differently on its relatives.
#pragma once

#include "platform/base/types.h"

enum : DWORD { VER_PLATFORM_WIN32_WINDOWS = 1, VER_PLATFORM_WIN32_NT = 2 };

struct OSVERSIONINFO {
  DWORD dwMajorVersion = 4, dwMinorVersion = 0;
  DWORD dwBuildNumber = 1381;
  DWORD dwPlatformId = VER_PLATFORM_WIN32_NT;
};
void GetVersionEx(OSVERSIONINFO* version);
// For a program whose settings name another one; before it starts threads.
void SetReportedVersion(const OSVERSIONINFO& version);
