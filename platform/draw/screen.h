// The screen that windows are shown on, as contexts report it. The display sets it once, before the first window.
#pragma once

#include "platform/base/types.h"

struct ScreenInfo {
  SIZE size{1280, 1024};
  int dots_per_inch = 96;
};
ScreenInfo GetScreen();
void SetScreen(const ScreenInfo& screen);

constexpr int PixelsOfPoints(int points, int dots_per_inch) { return (points * dots_per_inch + 36) / 72; }
