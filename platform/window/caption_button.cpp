/*
 * Paints a caption button in layers: the face, the edge, then a sign chosen by the system command
 * it stands for. Another command leaves the button without a sign.
 */
#include "platform/window/caption_button.h"

#include "platform/window/bevel.h"
#include "platform/window/messages.h"

namespace {

void DrawWindowSign(HDC dc, int x, int y, int width, int height, COLORREF ink) {
  FillSolidRect(dc, {x, y, x + width, y + 2}, ink);
  DrawFrame(dc, {x, y, x + width, y + height}, ink);
}

void DrawSign(HDC dc, const RECT& r, int command, COLORREF ink) {
  // Centres a box of 9 by 8 pixels, in which the signs are laid out.
  const int x = r.left + (Width(r) - 9) / 2, y = r.top + (Height(r) - 8) / 2;
  switch (command) {
    case SC_MINIMIZE:
      return FillSolidRect(dc, {x, y + 6, x + 6, y + 8}, ink);
    case SC_MAXIMIZE:
      return DrawWindowSign(dc, x, y, 9, 8, ink);
    case SC_RESTORE:
      DrawWindowSign(dc, x + 2, y - 1, 7, 6, ink);
      // Blanks the part of the rear window that the front one covers, so its lines don't show
      // through.
      FillSolidRect(dc, {x, y + 2, x + 7, y + 8}, GetSysColor(COLOR_BTNFACE));
      return DrawWindowSign(dc, x, y + 2, 7, 6, ink);
    case SC_CLOSE:
      for (int i = 0; i < 8; i++) {
        // Each row has two runs of 2 pixels, one moving right and one left: columns 0 and 7 at the
        // top, 7 and 0 at the bottom.
        FillSolidRect(dc, {x + i, y + i, x + i + 2, y + i + 1}, ink);
        FillSolidRect(dc, {x + 7 - i, y + i, x + 9 - i, y + i + 1}, ink);
      }
  }
}

}  // namespace

void DrawCaptionButton(HDC dc, const RECT& area, int command, bool held) {
  FillSolidRect(dc, area, GetSysColor(COLOR_BTNFACE));
  DrawBevel(dc, area, held ? Bevel::kPressed : Bevel::kRaised);
  // As a number, held is 0 or 1, so the sign shifts by one pixel while the button is down.
  DrawSign(dc, OffsetRect(area, held, held), command, GetSysColor(COLOR_BTNTEXT));
}
