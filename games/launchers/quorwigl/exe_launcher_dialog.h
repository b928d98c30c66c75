// QuorWigl's dialog, which is never shown: it runs the game while it is being initialised.
#pragma once

#include <span>
#include <string>

#include "platform/frame/dialog.h"

namespace games {

// DoModal answers IDOK when the game has run.
class ExeLauncherDialog : public CDialog {
 public:
  explicit ExeLauncherDialog(std::span<const std::string> arguments);

 private:
  bool OnInitDialog() override;
  bool RunGame() const;

  std::string game_path_;
};

}  // namespace games
