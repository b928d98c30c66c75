// The end of the user's session: windows get WM_QUERYENDSESSION and WM_ENDSESSION, and message loops end.
#pragma once

#include <chrono>

// A program that still runs so long after that is ended by force.
constexpr std::chrono::seconds kSessionEndGrace{8};
