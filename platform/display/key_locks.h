// Whether the keyboard's locks are on, which Qt doesn't tell.
#pragma once

void ReportLocks();          // to the programs; nothing happens without an X server
void ReleaseCapitalsLock();  // likewise
