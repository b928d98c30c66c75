// What only an X server can tell or do. Its headers stay in this one file, since their macros collide with ours.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/base/types.h"

class QWindow;

// Null if no server answers. The connection stays open as long as the result lives, since a server that loses its last
// client starts anew.
std::shared_ptr<void> ConnectToXServer();

// Null if the keyboard is with none of this program's windows, or the desktop is not X.
QWindow* WindowWithKeyboard();

// False also if the desktop is not X.
bool IsOtherProgramActive();

// What the user does past the program's windows, and Qt doesn't tell. Called as long as the program runs.
struct InputWatch {
  // The desktop takes the keyboard for a command of its own, such as Alt+Tab or moving a window with Alt and the mouse.
  std::function<void()> keyboard_taken;
  // A button is pressed or the wheel turned, in whatever window, even if the desktop keeps it to itself.
  std::function<void()> mouse_used;
};
void WatchInput(const InputWatch& watch);

// Whether the user's last click was in another program or on the desktop. The server tells it before the desktop has
// moved the keyboard there.
bool HasPressedElsewhere();
void ForgetPressElsewhere();
// Whether the last press in our windows had waited while the user went on to another program. The desktop may still
// give its window the keyboard for a moment.
bool IsPressOutOfDate();
// Whether the keyboard comes to one of our windows because of the mouse: by a click, or by moving there, on desktops
// whose focus follows it.
bool HasComeWithMouse();

// When the user made the input that the server has stamped with that time, as GetTickCount counts. None if it has no
// stamp, or one of another computer's clock.
std::optional<DWORD> TimeOfInput(std::uint64_t stamp);

// The server's time of the last key press that has been read; -1: none.
std::int64_t LastKeyStamp();

// The letter, A to Z, that the key types in another of the keyboard's layouts. 0: none, or the desktop is not X.
int LatinLetterOf(unsigned scan_code);

// Whether the desktop shows the window, neither minimised nor withdrawn. False if the desktop is not X.
bool IsNormalOnDesktop(const QWindow& window);

// Asks the desktop for the keyboard as a task list does, for a user who has called the window from another program. The
// time of the last input here is older than that, and GNOME would go by it.
void ActivateForUser(const QWindow& window);

// Tells the desktop that the user hasn't asked for a window, and that it has lost its owner, if so. Qt does this when
// it shows one, but one that was an icon appears before that.
void PrepareToAppearQuietly(const QWindow& window);

// Tells the desktop the owner of a window that is showing. Qt does so only when it shows one.
void SetOwnerHint(const QWindow& window, const QWindow& owner);

// Tells the desktop whether a window that is showing keeps its owner from taking input.
void SetModalHint(QWindow& window, bool is_modal);
