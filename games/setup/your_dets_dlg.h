// The player's details that the server keeps: as the sign-up form of a new player, or as a page of the setup hub.
//
// The page sends its details when the hub asks it to finish.
#pragma once

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CYourDetsDlg : public CTSDialog {
 public:
  enum Result : LPARAM {
    kFinished = 0,
    kNotFinished = 1
  };  // not finished: cancelled, or the page's input is not valid
  enum : unsigned {
    kOptOut = 12011,
    kNicknameBox = 12013,
    kPasswordBox = 12014,
    kFirstNameBox = 12015,
    kLastNameBox = 12016,
    kAddress1Box = 12017,
    kPostcodeBox = 12018,
    kResumeBox = 12019,
    kCallBackBox = 12020,
    kPhoneBox = 12021,
    kEmailBox = 12022,
    kRegisterButton = 12024,
    kCancelButton = 12025,
    kAddress2Box = 12026,
    kAddress3Box = 12027,
    kCountyBox = 12028,
  };

  CYourDetsDlg(CWnd* parent, bool new_user);
  const MessageMap& Messages() override;

 private:
  // A box with the member of the details that it edits.
  struct Entry {
    CTSEditBox& box;
    std::string CTSPlayerDetails::*member;
    int length;
    std::string filter;
  };

  std::vector<Entry> Entries();
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void LoadPlayer(const CTSPlayerDetails& details);
  CTSPlayerDetails SystemDefaults() const;
  CTSPlayerDetails EditedDetails();
  void KeepForLater();
  void GoOnWithUnsent();
  bool UsesCallBack() const;

  void OnWelcome();
  void OnBoxFocus(UINT id);
  LRESULT OnQuit(WPARAM id, LPARAM code);
  void OnClickYourdetCancel() { ReportToParent(kNotFinished); }
  void FinishPage();
  void OnClickYourdetRegister();
  bool CheckInput();
  bool Refuse(const std::string& message, CTSEditBox& box);
  LRESULT Register(WPARAM, LPARAM);
  void Send();

  const bool new_user_;
  CTSPlayerDetails shown_;  // before the player changed anything
  CTSEditBox nickname_, password_, first_name_, last_name_, address1_, address2_, address3_, county_, postcode_;
  CTSEditBox phone_, call_back_, email_, resume_;
  CTSRadio opt_out_;
};

}  // namespace games
