// With SKIN_PICTURES set to a folder, tests leave pictures of their windows there, for a person to look at.
#pragma once

#include <cstdlib>
#include <string>

#include "testkit/windows.h"

inline void KeepPicture(const std::string& name, HWND window = 0) {
  const char* const folder = std::getenv("SKIN_PICTURES");
  if (!folder) return;
  RedrawWindow(window, nullptr, RDW_UPDATENOW);
  inject::SavePicture(std::string(folder) + "/" + name + ".png", window);
}
