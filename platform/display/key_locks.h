// Whether the keyboard's locks are on, which Qt doesn't tell.
#pragma once

void ReportLocks();          // Reports them to the programs. Does nothing without an X server.
void ReleaseCapitalsLock();  // Does nothing without an X server.
