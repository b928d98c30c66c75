// What only an X server can tell or do. Its headers stay in this one file, since their macros collide with ours.
#pragma once

#include <functional>
#include <memory>

class QWindow;

// Null if no server answers. The connection stays open as long as the result lives, since a server that loses its last
// client starts anew.
std::shared_ptr<void> ConnectToXServer();

// Null if the keyboard is with none of this program's windows, or the desktop is not X.
QWindow* WindowWithKeyboard();

// False also if no program is active, or the desktop is not X.
bool IsOtherProgramActive();

// Calls it, as long as the program runs, whenever the desktop takes the keyboard for a command of its own, such as
// Alt+Tab or moving a window with Alt and the mouse. Qt tells nothing of the short ones.
void WatchKeyboardGrabs(std::function<void()> taken);

// The letter, A to Z, that the key types in another of the keyboard's layouts. 0: none, or the desktop is not X.
int LatinLetterOf(unsigned scan_code);

// Whether the desktop shows the window, neither minimised nor withdrawn. False if the desktop is not X.
bool IsNormalOnDesktop(const QWindow& window);

// Tells the desktop whether a window that is showing keeps its owner from taking input.
void SetModalHint(QWindow& window, bool is_modal);
