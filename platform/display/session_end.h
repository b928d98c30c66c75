// Ends a program in good order when the user logs out or a signal tells it to.
#pragma once

// Sends the windows WM_QUERYENDSESSION and WM_ENDSESSION and ends their message loops. A program that has no windows,
// or still runs a few seconds later, is ended by force. Any thread may call this.
void EndSession();

// The desktop starts what was running again at the next log-in. This program works only for the one that started it, so
// it is left out.
void StayOutOfNextSession();
bool StaysOutOfNextSession();

// From now on SIGTERM, SIGHUP and SIGINT do that. A second signal ends the program at once.
void EndSessionOnSignals();
