// The fields that say how a connection is dialled: modem, ISDN, point of presence and number. The connection editor
// and the first-time wizard both have them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "duvariv/dial/connections/dialler.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"

namespace duvariv {

class LineFields {
 public:
  struct Controls {
    XComboBox& modem;
    XCheckBox& isdn;
    XComboBox& pop;
    XEdit& number;
  };

  LineFields(Configuration& configuration, const Controls& controls)
      : configuration_(configuration), controls_(controls) {}

  // A connection whose modem isn't known, or isn't installed, gets the first one.
  void Show(const ConnectionEntry& connection);
  void InstallModem(HWND owner);
  void OfferToInstall(HWND owner, const std::string& missing);
  void OnModemChosen();
  void OnPopChosen();
  void OnIsdnChanged();                          // the script may have other numbers for it
  void ChangeScript(const std::string& script);  // to another provider's, which has other numbers

  bool IsDirect() const { return controls_.modem.GetCurSel() >= static_cast<int>(modems_.size()); }
  std::string Modem() const {
    const int index = controls_.modem.GetCurSel();
    return index < 0 || IsDirect() ? "" : modems_.at(index);
  }
  std::string Pop() const;
  const std::vector<PointOfPresence>& pops() const { return pops_; }

 private:
  void FillModemCombo(const std::optional<std::string>& selected);
  void SelectNewModem();
  void FillPops(const std::string& selected);

  Configuration& configuration_;
  const Controls controls_;
  std::string script_;
  std::vector<std::string> modems_;  // the direct connection follows them in the list
  std::vector<PointOfPresence> pops_;
};

}  // namespace duvariv
