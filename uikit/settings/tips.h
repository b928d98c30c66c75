// Hints and tips: one at a time, when the program starts and from the Help menu.
//
//   Tips tips(settings, "LARKTIPS.RVN");
//   tips.ShowTipsDialog(frame);       // at the start
//   tips.ToggleTipsAtStartup(frame);  // command 370
#pragma once

#include <string>
#include <string_view>

#include "core/file/profile_file.h"
#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

class Tips {
 public:
  // The file is a bundle of marked-up texts.
  Tips(ProfileFile& settings, std::string_view file) : settings_(settings), file_(file) {}

  bool AreShownAtStartup() const;
  void ShowTipsDialog(HWND owner);       // unless they are turned off
  void ToggleTipsAtStartup(HWND owner);  // turned on, they show at once

 private:
  ProfileFile& settings_;
  std::string file_;
};

}  // namespace uikit
