// The setup hub: buttons on the left, and one of six pages on the right. Pages change the settings as the user works;
// SAVE writes them and CANCEL reads them again. It reports whether the credit card registration is to be run.
//
// SAVE first asks the pages that hold unfinished input, one after the other, with kQuitMessage. A page answers with
// its id and 0 when it has finished, or 1 when its input is not valid. kQuitMessage (0, 1) from a page means: save,
// then register the card.
#pragma once

#include <map>

#include "games/client/dialogs/ts_dialog.h"

namespace games {

class CSetupDlg : public CTSDialog {
 public:
  enum : unsigned {
    kModemButton = 1010,
    kGamesButton = 1011,
    kSaveButton = 1012,
    kParentalButton = 1013,
    kCancelButton = 1015,
    kServerButton = 1016,
    kDetailsButton = 1017,
    kRegionalButton = 1019,
    kPageFrame = 1111,
  };

  // kIdGamesSetup starts on the games page, kIdModemSetup with the modem dialog. With any other id the hub chooses.
  CSetupDlg(CWnd* parent, CTSDIALOG_ID start_page);
  const MessageMap& Messages() override;

  void OnClickSetupSave();
  void SaveAndRunGamesWizard();
  CTSDialog* shown_page() const { return chained_child_; }

 private:
  enum SaveStep { kAskDetails, kAskConnection, kAskParental, kWrite, kClosed };

  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnOK() override { OnClickSetupSave(); }
  bool HasConnectionPage() const;

  void OnClickSetupYourdets();
  void OnClickSetupSecurity() { OpenPage(kIdSecurity); }
  void OnClickSetupGamessetup() { OpenPage(kIdGamesSetup); }
  void OnClickSetupModemsetup() { OpenPage(kIdConnectionSetup); }
  void OnClickSetupServersetup() { OpenPage(kIdServerSetup); }
  void OnClickSetupRegionalsetup() { OpenPage(kIdRegionalSetup); }
  void OpenPage(CTSDIALOG_ID id);
  unsigned Refusal(CTSDIALOG_ID id) const;
  CTSDialog* Page(CTSDIALOG_ID id) const;
  CTSDialog* NewPage(CTSDIALOG_ID id);
  void SelectSetup();

  LRESULT OnShow(WPARAM page, LPARAM);
  LRESULT Advise(WPARAM advice, LPARAM);
  LRESULT UpdateAccess(WPARAM enable, LPARAM = 0);
  void EnableAll(bool on);

  LRESULT OnQuit(WPARAM page, LPARAM code);
  void NextSaveStep();
  void Finish();
  void RunGamesWizard();
  void OnClickSetupCancel();
  void DestroyPages();

  const CTSDIALOG_ID start_page_;
  const std::string billing_at_open_;
  std::map<CTSDIALOG_ID, CTSDialog*> pages_;  // those that have been opened; the shown one is the chained child
  int save_step_ = kAskDetails;
  bool register_card_ = false, run_wizard_ = false;
  CTSBitmapButton details_{"Your Details"}, parental_{"Parental"}, games_{"Games Setup"}, modem_;
  CTSFrame frame_;
};

}  // namespace games
