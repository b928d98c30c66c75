/*
 * Keeps one version for the whole program, without a lock; callers get a copy.
 */
#include "platform/base/version.h"

namespace {
constinit OSVERSIONINFO g_version;
}

void GetVersionEx(OSVERSIONINFO* version) { *version = g_version; }
void SetReportedVersion(const OSVERSIONINFO& version) { g_version = version; }
