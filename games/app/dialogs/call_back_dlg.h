// Offers a player who is leaving to be called back when somebody challenges them.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CCallBackDlg : public CTSDialog {
 public:
  enum Result : LPARAM { kStay = 0, kGoOn = 1 };
  enum : unsigned {
    kAccept = 1114,
    kNumberBox = 1116,
    kCallMe = 1117,
    kHoursBox = 1118,
    kMinutesBox = 1119,
    kCancelButton = 1124,
  };

  explicit CCallBackDlg(CWnd* main_window) : CTSDialog(main_window, kDisableParentStyle | kDragStyle, kIdCallBack) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void OnAccept();
  void OnCancelButton() { SendQuit(kStay); }
  LRESULT RegisterCallback(WPARAM, LPARAM);
  long Availability() const { return GetEditNumber(hours_) * 60 + GetEditNumber(minutes_); }  // in minutes

  CTSRadio call_me_;
  CTSEditBox number_, hours_, minutes_;
};

}  // namespace games
