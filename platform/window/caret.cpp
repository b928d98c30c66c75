// The caret: one for each thread, drawn by inverting, and blinking while its thread waits for messages.
#include "platform/window/window_tree.h"

namespace {

struct Caret {
  HWND window = 0;
  HBITMAP shape = nullptr;
  int width = 0, height = 0;
  POINT place;
  int hidden = 1;      // how many times; a new caret is hidden once
  bool drawn = false;  // as it is on the screen
  unsigned timer = 0;
};
Caret& Mine() {
  thread_local Caret caret;
  return caret;
}

constexpr unsigned kBlink = 530;

// Inverting twice restores the pixels, so the same call draws and erases. This holds only while
// place, size and shape stay as they were, hence whoever changes them calls Erase first.
void Toggle() {
  Caret& caret = Mine();
  HDC dc = GetDC(caret.window);
  const RECT area{caret.place.x, caret.place.y, caret.place.x + caret.width, caret.place.y + caret.height};
  if (caret.shape == GrayCaret()) {
    for (int y = area.top; y < area.bottom; y++)
      for (int x = area.left + (y & 1); x < area.right; x += 2) InvertRect(dc, {x, y, x + 1, y + 1});
  } else if (caret.shape) {
    HDC from = CreateCompatibleDC(dc);
    SelectObject(from, caret.shape);
    BitBlt(dc, area.left, area.top, caret.width, caret.height, from, 0, 0, SRCINVERT);
    DeleteDC(from);
  } else {
    InvertRect(dc, area);
  }
  ReleaseDC(caret.window, dc);
  caret.drawn = !caret.drawn;
}

void Erase() {
  if (Mine().drawn) Toggle();
}

void Appear() {
  Caret& caret = Mine();
  // The test of drawn matters: a second Toggle would erase the caret instead of showing it.
  if (caret.window && caret.hidden <= 0 && !caret.drawn) Toggle();
}

// Starts the blinking anew, so that the caret shows right after each keystroke.
void Blink() {
  Caret& caret = Mine();
  if (caret.timer) KillTimer(0, caret.timer);
  caret.timer = SetThreadTimer(kBlink, [] {
    // The timer keeps running while the caret is hidden, but then leaves the screen alone.
    if (Mine().window && Mine().hidden <= 0) Toggle();
  });
}

}  // namespace

HBITMAP GrayCaret() {
  // Serves only as a mark here: Toggle compares the handle and draws the pattern itself, without
  // reading the bitmap.
  static HBITMAP mark = CreateMonochromeBitmap(1, 1);
  return mark;
}

bool CreateCaret(HWND window, HBITMAP shape, int width, int height) {
  // A thread has one caret, so the former is erased and its timer stopped before the fields are
  // overwritten.
  DestroyCaret();
  Caret& caret = Mine();
  caret.window = window;
  caret.shape = shape;
  caret.width = width ? width : 1;
  caret.height = height;
  // A real bitmap brings its own size, which replaces the width and height passed in.
  if (BITMAP size; shape && shape != GrayCaret() && GetObject(shape, &size)) {
    caret.width = size.width;
    caret.height = size.height;
  }
  Blink();
  return true;
}

bool DestroyCaret() {
  Caret& caret = Mine();
  if (!caret.window) return false;
  // Must come before the reset, which forgets where the caret stands and in which window.
  Erase();
  KillTimer(0, caret.timer);
  caret = {};
  return true;
}

bool ShowCaret(HWND window) {
  Caret& caret = Mine();
  if (!caret.window || (window && window != caret.window)) return false;
  // Hides add up but shows don't: after two hides it takes two shows, while spare shows stop at 0.
  if (caret.hidden > 0) caret.hidden--;
  Appear();
  return true;
}

bool HideCaret(HWND window) {
  Caret& caret = Mine();
  if (!caret.window || (window && window != caret.window)) return false;
  Erase();
  caret.hidden++;
  return true;
}

bool SetCaretPos(int x, int y) {
  Caret& caret = Mine();
  if (!caret.window) return false;
  // Setting the same place again neither redraws nor restarts the blinking.
  if (caret.place == POINT{x, y}) return true;
  Erase();
  caret.place = {x, y};
  Appear();
  Blink();
  return true;
}

void HideCaretIn(HWND window) {
  if (Mine().window == window && window) HideCaret(window);
}

void ShowCaretIn(HWND window) {
  if (Mine().window == window && window) ShowCaret(window);
}

void DropCaretOf(HWND window) {
  if (Mine().window != window || !window) return;
  // Declares the caret not drawn, so that DestroyCaret doesn't invert pixels in this window once
  // more.
  Mine().drawn = false;
  DestroyCaret();
}
