// The range of the system menu's commands (SC_...).
#pragma once

#include "platform/base/types.h"

constexpr unsigned kFirstSystemCommand = 0xF000;

// Returns the SC_... value in the wParam of WM_SYSCOMMAND, whose low four bits are reserved.
constexpr UINT SystemCommandOf(WPARAM wparam) { return wparam & 0xFFF0; }
