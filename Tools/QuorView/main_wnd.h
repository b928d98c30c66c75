// The main window: a banner, the tree of games, servers and players on the left, the pages about the selected one on
// the right, two buttons and the status line below.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace quorview {

constexpr UINT SM_EVENT = WM_APP + 1;  // a socket's notice: wParam the socket, lParam the event

HWND CreateMainWindow();  // hidden
HWND MainWindow();

// These may be called from any thread, and don't wait for the window.
void SetStatus(std::string_view text, bool good);
void EnableRefresh(bool on);
void TreeChanged();  // nodes were made or removed

}  // namespace quorview
