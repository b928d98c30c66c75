// Dialsmith's window. OK writes the chosen modem's name into two entries. The developers' test area, which lists the
// phone book and the details of an entry, lies below the window's edge.
#pragma once

#include "games/dialup/chooser/modem_chooser.h"

namespace games::dialup {

enum : unsigned { kDetailsList = 1000, kTestButton = 1001, kDialerList = 1003, kNewEntryButton = 1005 };

class DialsmithDialog : public ModemChooser {
 public:
  const MessageMap& Messages() override;

 private:
  Start Prepare() override;
  void FillDialers();
  void OnOK() override;
  void OnListDetails();
  void OnNewEntry();

  CComboBox dialers_;
  CListBox details_;
};

}  // namespace games::dialup
