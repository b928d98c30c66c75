// Chooses the modem of a serial connection and how it is driven, or a TAPI line in its place. It ends with OK only.
#pragma once

#include <array>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

// The connection page filters its own prefix box with the same set, so both places accept the same
// prefixes.
inline constexpr std::string_view kDialPrefixCharacters = "0123456789 #*";

class CModemSetupDlg : public CTSDialog {
 public:
  // kPrefixBox has the same number as the box on the connection page. That does no harm, as an id
  // is looked up within its own window.
  enum : unsigned {
    kInitLabel = 4001,
    kSpeedLabel = 4003,
    kModemList = 4005,
    kInitBox = 4006,
    kPortLabel = 4007,
    kSpeed115200 = 4008,
    kSpeed19200 = 4009,
    kSpeed38400 = 4010,
    kSpeed57600 = 4011,
    kCompatibilityLabel = 4012,
    kCompatibilityText = 4014,
    kPortText = 4015,
    kPrefixBox = 4016,
    kModemsButton = 4017,
    kRefreshButton = 4018,
    kCompression = 4019,
    kSpeed9600 = 4020,
    kMaxSpeedLabel = 4021,
    kMaxSpeedText = 4022,
    kSpeed14400 = 4023,
    kUseTapi = 4024,
    kOkButton = 4027,
  };

  explicit CModemSetupDlg(CWnd* page) : CTSDialog(page, kDisableParentStyle | kDragStyle, kIdModemSetup) {}
  const MessageMap& Messages() override;

 private:
  // Ties a rate to its radio button, so that drawing, enabling and reading the choice can run over
  // one array.
  struct Speed {
    DWORD rate;
    unsigned id;
    CTSRadio radio{1};
  };

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void RefreshModems();
  void RefreshTapiOption();
  CTSLineDevice* SelectedModem();
  // With true the modem brings its own init string, compression and highest usable speed. With
  // false the stored ones stay, except a speed that the modem can't reach.
  void ShowModemInfo(bool new_selection);
  void ShowSpeeds(DWORD max_speed, bool new_selection);

  void OnClickModemslist() { ShowModemInfo(true); }
  void OnClickModemAdd();
  void OnClickModemCompression();
  void OnClickUseTapi();
  void OnClickModemClose();
  void OnGotFocusModemDialprefix() { prefix_.SelectAll(); }
  void OnGotFocusInitstring() { init_.SelectAll(); }

  std::vector<CTSLineDevice> modems_;  // by row
  CTSListBox list_;
  CTSEditBox prefix_, init_;
  CTSText port_, compatibility_, max_speed_;
  CTSBitmapButton refresh_{"Refresh"};
  CTSRadio compression_, tapi_;
  // The rates ascend, and the buttons appear in this order. The ids don't follow it: 9600 has 4020
  // and 115200 has 4008, so neither can be worked out from the other.
  std::array<Speed, 6> speeds_{{{9600, kSpeed9600},
                                {14400, kSpeed14400},
                                {19200, kSpeed19200},
                                {38400, kSpeed38400},
                                {57600, kSpeed57600},
                                {115200, kSpeed115200}}};
};

}  // namespace games
