// What QuorWgl's command line asks for. README.md lists the options.
#pragma once

#include <span>
#include <string>

#include "games/launchers/settings/helper_table.h"

namespace games {

struct LaunchSettings {
  enum class Mode { kCgi, kFile, kSpecial };
  static constexpr std::string_view kSpecialLaunch = "SPECIAL_LAUNCH";

  explicit LaunchSettings(std::span<const std::string> arguments);  // without the program's name

  std::string StartPage(bool card_billing) const;
  std::string LaunchAddress() const;
  std::string HelperOf(std::string_view address);  // its command; empty for none

  std::string user_name, player_id, application;
  std::string start_page;  // empty for the local one
  std::string launch_base, launch_query;
  Mode mode = Mode::kSpecial;
  unsigned refresh_milliseconds = 0;  // 0: never
  bool card_start_page = false;
  bool launch_allowed = false;
  bool launch_once = false;
  bool takes_line = false;
  bool debug_controls = false;
  bool reload_button = false;
  bool dial = false;
  HelperTable helpers;
};

}  // namespace games
