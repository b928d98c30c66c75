// The keys that give commands. Those of the active document window come before the main window's.
#pragma once

#include "mailapp/shell/frame/window_kind.h"

class Accelerators;

namespace mailapp {

const Accelerators* KeyTable(WindowKind kind);

}  // namespace mailapp
