// Chooses the highest age rating of the games that parental control allows.
#pragma once

#include <array>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CAgeLimitDlg : public CTSDialog {
 public:
  enum : unsigned { kFirstChoice = 3042, kOkButton = 3046 };  // The choices follow one another as the limits do.
  static constexpr DWORD kAdult = 99;
  static constexpr std::array<DWORD, 4> kLimits{10, 14, 17, kAdult};

  explicit CAgeLimitDlg(CWnd* page) : CTSDialog(page, kDragStyle, kIdAgeLimit) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void OnOK() override;

  std::array<CTSRadio, kLimits.size()> choices_{CTSRadio(1), CTSRadio(1), CTSRadio(1), CTSRadio(1)};
};

}  // namespace games
