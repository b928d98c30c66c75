// The colours in which a text is shown on the screen.
#pragma once

#include "platform/draw/gdi.h"

namespace mailapp {

struct TextColours {
  COLORREF text = RGB(0, 0, 0), background = RGB(255, 255, 255);
  COLORREF highlight_text = RGB(255, 255, 255), highlight_background = RGB(0, 0, 128);
  COLORREF quoted = RGB(0, 0, 128);
  COLORREF header_lines = RGB(0, 0, 128);  // A writer shows them in the colour of quoted text.
  COLORREF signature = RGB(0, 0, 0);       // Only a writer has one.
};

}  // namespace mailapp
