// The system version that is reported to the programs. Some of them behave differently depending on it.
#pragma once

#include "platform/base/types.h"

enum : DWORD { VER_PLATFORM_WIN32_WINDOWS = 1, VER_PLATFORM_WIN32_NT = 2 };

struct OSVERSIONINFO {
  DWORD dwMajorVersion = 4, dwMinorVersion = 0;
  DWORD dwBuildNumber = 1381;
  DWORD dwPlatformId = VER_PLATFORM_WIN32_NT;
};
void GetVersionEx(OSVERSIONINFO* version);
// Overrides the reported version from a program's settings. Call it before starting threads.
void SetReportedVersion(const OSVERSIONINFO& version);
