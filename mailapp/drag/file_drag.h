// Files that another program drops on one of our windows. They go to the window under the mouse as a drag of the kind
// DragKind::kFiles, and to the window that received them if nobody calls GetSingleFile.
#pragma once

#include "platform/window/drop_files.h"

namespace mailapp {

// Hands files that were dropped on the window (WM_DROPFILES) to what lies at that point.
void DropFilesAtPoint(const DroppedFiles& files, HWND window);

}  // namespace mailapp
