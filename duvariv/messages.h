// The private window messages of the online program.
#pragma once

namespace duvariv::msg {

constexpr unsigned kNetworkWork = 34006;    // To the main window: the network's dispatcher has work waiting.
constexpr unsigned kLineDropped = 34011;    // To the main window.
constexpr unsigned kIdleAnswer = 34013;     // To the main window: wParam is 1 to disconnect, 0 to stay online.
constexpr unsigned kTextChanged = 34040;    // To a text view: its lines have changed.
constexpr unsigned kCloseDocument = 34050;  // To the frame of a connection document.
constexpr unsigned kSignUpEnded = 34072;    // To the main window: wParam is the SignUpOutcome.
constexpr unsigned kStarted = 34090;        // To the main window, once: the rest of the start-up may show dialogs.

}  // namespace duvariv::msg
