// The buttons at the right of a caption, and those of a zoomed child in its frame's menu bar.
#pragma once

#include "platform/draw/gdi.h"

// The sign shows what the button does: SC_MINIMIZE, SC_MAXIMIZE, SC_RESTORE or SC_CLOSE.
void DrawCaptionButton(HDC dc, const RECT& area, int command, bool held);
