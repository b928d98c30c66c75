// Dialkit's window. OK writes the chosen modem, its configuration and the service's numbers into both entries.
#pragma once

#include "games/dialup/chooser/modem_chooser.h"

namespace games::dialup {

class DialkitDialog : public ModemChooser {
 private:
  Start Prepare() override;
  void OnOK() override;
  Start Refuse(const std::string& reason) const;
};

}  // namespace games::dialup
