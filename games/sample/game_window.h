// The sample game's window. It plays one duel over the line, and keeps the comm string's result up to date.
#pragma once

#include <array>

#include "games/sample/hand_button.h"
#include "games/sample/table_view.h"
#include "outside/line/game_line.h"
#include "outside/skin/skin.h"

namespace games::sample {

// Holds the line by reference, so the line must outlive the window. The duel belongs to the window
// and is the one source for what the controls show.
class GameWindow : public skin::Dialog {
 public:
  GameWindow(outside::GameLine& line, int rounds) : line_(line), duel_(rounds) {}

  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  // Does nothing, so an IDOK command can't end the game; the window closes through OnCancel.
  void OnOK() override {}
  void OnCancel() override;
  void OnTimer(UINT timer);
  void OnStone() { Choose(Hand::kStone); }
  void OnPaper() { Choose(Hand::kPaper); }
  void OnScissors() { Choose(Hand::kScissors); }

  // The three button handlers meet here, so reading the line, sending and redrawing are the same
  // for each hand.
  void Choose(Hand hand);
  void SendHands();
  void ReceiveFrames();
  void ShowState();
  std::string Status() const;
  std::string Verdict() const;

  outside::GameLine& line_;
  // Must stay above table_, which is built from it: members are initialized in the order of
  // declaration.
  Duel duel_;
  // Set by the first OnCancel of a running duel and cleared by Choose, so after another hand the
  // player is asked again.
  bool asked_to_leave_ = false;

  TableView table_{duel_};
  CTSText verdict_{CTSText::kValue, CTSText::kCentre}, status_{CTSText::kHeading, CTSText::kCentre};
  // In the order of Hand, since Layout picks the buttons by index.
  std::array<HandButton, kHands> hands_{HandButton(Hand::kStone), HandButton(Hand::kPaper),
                                        HandButton(Hand::kScissors)};
  CTSButton leave_;
};

}  // namespace games::sample
