// What the forms for a new proposal and for a search share: a game, a club, a player and a range of skill.
#pragma once

#include "games/lobby/base/edit_boxes.h"
#include "games/lobby/base/lobby_dialog.h"
#include "games/lobby/board/proposal_dates.h"

namespace games {

// Two boxes with their labels, in the order in which the player reads dates.
class DateBoxes {
 public:
  // They take this id and the next.
  skin::Items Layout(unsigned first_id, bool month_first);
  MonthDay Get() const { return {month_.Get(), day_.Get()}; }
  void Set(MonthDay date);

 private:
  TwoDigitBox day_, month_;
};
skin::Item NumberWithLabel(TwoDigitBox& box, unsigned id, skin::Caption label);

class ProposalForm : public LobbyDialog {
 public:
  enum : unsigned { kSkill = 7047, kGames, kAccept, kCancel, kClubs, kAnyone = 7057, kPlayer = 7059 };
  // The boxes of dates and times. Typing into one chooses the radio button that they belong to.
  enum : unsigned { kFirstNumber = 7060, kLastNumber = 7063 };

  ProposalForm(CWnd* parent, CTSDIALOG_ID id);
  const MessageMap& Messages() override;

 protected:
  static constexpr int kTimeGroup = 1;

  // `times` stands under the lists.
  skin::Form Panel(unsigned title, unsigned player_label, skin::Items more_details, skin::Items times,
                   skin::Items more_buttons);
  virtual void OnAccept() = 0;
  void OnCancel() override { SendQuit(0); }

  void RefreshClubs();  // with the API held
  void SelectClub(const std::string& club);
  std::string club() const;  // empty: none
  bool IsMonthFirst() const { return settings().HasOption(kOptionMonthFirst); }
  Moment Now() const { return Moment::Local(ServerClock()); }

  CTSListBox games_;
  NicknameBox player_;  // empty: anyone
  CTSSliderCtrl skill_;
  CTSRadio dated_{kTimeGroup};
  CTSButton accept_;

 private:
  void OnClickAnyone();
  void OnPlayerChanged() { anyone_.SetValue(player_.GetText().empty()); }
  void OnNumberChanged(UINT id);
  void OnBoxEntered(UINT id) { Find<CTSEditBox>(id)->SelectAll(); }
  void OnNumberLeft(UINT id);

  std::vector<std::string> club_names_{""};  // one for each row
  CTSListBox clubs_;
  CTSRadio anyone_;
  CTSText expert_{CTSText::kValue, CTSText::kRight}, beginner_;
};

}  // namespace games
