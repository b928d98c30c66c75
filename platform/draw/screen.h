// The screen that windows are shown on, as contexts report it. The display sets it once, before the first window.
#pragma once

#include "platform/base/types.h"

constexpr int kScreenDotsPerInch = 96;

struct ScreenInfo {
  SIZE size{1280, 1024};
  // Programs always count in pixels at 96 dots per inch. On a dense screen, each of those is drawn as this many across
  // and down.
  int fineness = 1;
};
ScreenInfo GetScreen();
void SetScreen(const ScreenInfo& screen);

constexpr int PixelsOfPoints(int points, int dots_per_inch) { return (points * dots_per_inch + 36) / 72; }
