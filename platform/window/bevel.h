// The raised and sunken edges of the classic desktop, and the small signs that stand on its controls.
#pragma once

#include "platform/draw/gdi.h"

enum class Bevel {
  kRaised,      // a button
  kPressed,     // a button that is held
  kSunken,      // a field for text, a list
  kThinSunken,  // a pane of a status bar
  kThinRaised,  // a bar
  kEtched,      // a group's frame, a dividing line
};
void DrawBevel(HDC dc, const RECT& area, Bevel bevel);

// A plain frame of one pixel.
void DrawFrame(HDC dc, const RECT& area, COLORREF color);

enum class Arrow { kUp, kDown, kLeft, kRight };
void DrawArrow(HDC dc, const RECT& area, Arrow arrow, COLORREF color);  // in the middle
void DrawCheckMark(HDC dc, const RECT& area, COLORREF color);           // likewise

// A button's face with its edge and an arrow, as scroll bars and drop-down lists have it.
void DrawArrowButton(HDC dc, const RECT& area, Arrow arrow, bool pressed, bool enabled);

// The colour part of the way from one to the other, 0 to 256.
constexpr COLORREF Blend(COLORREF from, COLORREF to, int part) {
  auto mix = [&](int a, int b) { return a + (b - a) * part / 256; };
  return RGB(mix(GetRValue(from), GetRValue(to)), mix(GetGValue(from), GetGValue(to)),
             mix(GetBValue(from), GetBValue(to)));
}
