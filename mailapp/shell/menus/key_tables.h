// The keys that give commands. Those of the active document window come before the main window's.
#pragma once

#include "mailapp/shell/frame/window_kind.h"
#include "platform/menus/menu.h"

class Accelerators;

namespace mailapp {

const Accelerators* KeyTable(WindowKind kind);

// The windows share their menu items, but not all keys. Takes the key off each item that it doesn't choose in that kind
// of window: in a mail box, Ctrl+I moves the message and inserts no file.
void HideKeysOfOtherWindows(HMENU popup, WindowKind kind);

}  // namespace mailapp
