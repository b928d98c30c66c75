// Lists the senders whose pages are ignored. It is modal, and saves each change at once.
#pragma once

#include "games/client/dialogs/ts_dialog.h"
#include "games/lobby/people/squelch_book.h"

namespace games {

class CSquelchList : public CTSDialog {
 public:
  enum : unsigned { kClose = 18022, kEntryList = 18026, kAdd = 18031, kRemoveAll = 18054 };

  CSquelchList(CWnd* parent, SquelchBook& book)
      : CTSDialog(parent, kKeepOnTopStyle | kDragStyle, kIdSquelchList), book_(book) {}
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void Fill();
  void OnEdit(UINT control);
  void OnRemoveAll();
  void OnChanged();
  void OnCancel() override { EndDialog(IDOK); }

  SquelchBook& book_;
  std::vector<SquelchEntry> entries_;  // one for each row
  CTSListBox list_;
  CTSButton remove_all_;
};

}  // namespace games
