// Sets when, and for how long, parental control allows a connection.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

inline constexpr int kMinutesInHour = 60;

class CTimeLimitsDlg : public CTSDialog {
 public:
  enum : unsigned {
    kDailyHours = 1028,
    kWeeklyHours = 1029,
    kFromHours = 1030,
    kWeekendsOnly = 1032,
    kDailyMinutes = 1035,
    kWeeklyMinutes = 1036,
    kFromMinutes = 1037,
    kToHours = 1057,
    kToMinutes = 1060,
    kOkButton = 3046,
    kCancelButton = 3048,
    kResetButton = 3152,
  };

  explicit CTimeLimitsDlg(CWnd* page) : CTSDialog(page, kDragStyle, kIdTimeLimits) {}
  const MessageMap& Messages() override;

 private:
  // Two boxes for hours and minutes, which together do not exceed `most_hours`.
  struct Time {
    skin::Item Boxes(skin::Caption after_hours, skin::Caption after_minutes);
    WORD Get() const;
    void Set(WORD all_minutes);
    void Correct(unsigned edited_box);

    unsigned hours_id, minutes_id;
    unsigned most_hours;
    int width;  // to which the numbers are padded with zeros
    CTSEditBox hours, minutes;
  };
  static constexpr unsigned kDay = 24, kWeek = 7 * kDay;

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void LoadBoxes();
  void OnBoxFocus(UINT id) { Find<CTSEditBox>(id)->SelectAll(); }
  void OnBoxLeft(UINT id);
  void OnReset();
  void OnOK() override;
  void OnClickCancel() { SendQuit(0); }

  Time from_{kFromHours, kFromMinutes, kDay, 2}, to_{kToHours, kToMinutes, kDay, 2};
  Time daily_{kDailyHours, kDailyMinutes, kDay, 0}, weekly_{kWeeklyHours, kWeeklyMinutes, kWeek, 0};
  CTSRadio weekends_;
};

}  // namespace games
