// Adds, changes or deletes one entry of the squelch list. It is modal.
#pragma once

#include <optional>

#include "games/client/dialogs/ts_dialog.h"
#include "games/lobby/base/edit_boxes.h"
#include "games/lobby/people/squelch_book.h"

namespace games {

class CSquelchListEdit : public CTSDialog {
 public:
  enum : unsigned {
    kAnswerBox = 18033,
    kSenderBox,
    kNoAnswer = 18036,
    kAnswer,
    kPermanent = 18039,
    kSave = 18045,
    kOnlyOwner,
    kAllUsers,
    kDelete,
    kEveryone,
  };

  // Without an entry it makes a new one.
  CSquelchListEdit(CWnd* parent, SquelchBook& book, std::optional<SquelchEntry> entry);
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  void OnSenderChanged() { everyone_.SetValue(sender_.GetText().empty()); }
  void OnClickEveryone();
  void OnAnswerChanged();
  void OnClickNoAnswer() { answer_.SetText(""); }
  void OnSave();
  void OnDelete();
  void OnCancel() override { EndDialog(IDCANCEL); }

  SquelchBook& book_;
  const std::optional<SquelchEntry> entry_;
  NicknameBox sender_;
  CTSText sender_text_;
  CTSEditBox answer_;
  CTSRadio everyone_, permanent_, silent_{1}, answers_{1}, all_users_{2}, only_owner_{2};
};

}  // namespace games
