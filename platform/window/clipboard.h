// The clipboard, shared with the other programs of the desktop.
//
// Opened, it belongs to one thread; everybody else's OpenClipboard fails meanwhile. Text is Windows-1252 with CR LF
// here and the desktop's own form outside; other formats stay in the program.
#pragma once

#include <optional>
#include <string>

#include "platform/base/types.h"

enum : UINT { CF_TEXT = 1, CF_OEMTEXT = 7 };

bool OpenClipboard(HWND window);
bool CloseClipboard();
bool EmptyClipboard();  // sends WM_DESTROYCLIPBOARD to the previous owner; the window that opened it is the new one
// Without data the owner promises the format: WM_RENDERFORMAT (wParam: the format) asks for it, at the latest when
// somebody reads it; the owner answers with SetClipboardData, without opening the clipboard.
bool SetClipboardData(UINT format, std::optional<std::string> data);
std::optional<std::string> GetClipboardData(UINT format);
bool IsClipboardFormatAvailable(UINT format);
HWND GetClipboardOwner();
