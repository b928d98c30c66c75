// The setup page for parental control, which is on exactly while the settings hold its password. The page only edits
// the limits; it asks for the password once, before the first change.
#pragma once

#include "games/setup/hub_page.h"

namespace games {

class CSecurityDlg : public HubPage {
 public:
  enum : unsigned {
    kStateText = 1023,
    kSwitchButton = 1100,
    kAgeButton = 1103,
    kPasswordButton = 1104,
    kTimesButton = 1106,
    kUsedTodayText = 1107,
    kUsedThisWeekText = 1109,
    kHoursText = 3050,
    kQuotaText = 3051,
    kAgeText = 3053,
  };

  explicit CSecurityDlg(CWnd* hub) : HubPage(hub, kIdSecurity) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void ShowSettings();
  ParentalControl& parental() const { return settings().parental; }

  bool CheckPassword();
  void NewPassword();
  void OnSwitch();
  void OnTimeLimits();
  void OnAgeLimit();
  LRESULT OnQuit(WPARAM child, LPARAM);

  std::string entered_password_;
};

}  // namespace games
