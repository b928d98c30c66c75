// Input as if it came from the user, and pictures of the windows. For tests and benchmarks.
//
// Each call returns once the display has passed the input on; the window's thread then finds it in its queue.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/window.h"

namespace inject {

enum class Button { kNone, kLeft, kRight };
void MoveMouse(POINT screen);
void PressMouse(POINT screen, Button button = Button::kLeft);
void ReleaseMouse(POINT screen, Button button = Button::kLeft);
void TurnWheel(POINT screen, int notches);  // downwards: positive

// modifiers: MK_SHIFT, MK_CONTROL and kAlt, which are pressed before and released after the key.
constexpr unsigned kAlt = 0x100;
void PressKey(int code, unsigned modifiers = 0);  // VK_...
void TypeText(std::string_view text);

void CloseWindow(HWND window);  // as by the button in its caption
void DropFiles(HWND window, POINT client, const std::vector<std::string>& files);

void SetClipboard(const std::string& text);  // as another program
std::string GetClipboard();

// One window, or all that show. PNG.
bool SavePicture(const std::string& path, HWND window = 0);

}  // namespace inject
