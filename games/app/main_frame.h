// The main window's frame and backdrop.
#pragma once

#include "platform/draw/gdi.h"

namespace games {

constexpr int kFrameBorder = 5;

struct MainFrame {
  void Paint(HDC dc, const RECT& client) const;

  int band_height = 0;   // 0: neither title band nor border
  bool in_game = false;  // the window is tiny
};

}  // namespace games
