/*
 * Connects a Duel to the line and to the controls. One timer polls the line for the opponent's
 * frames, the other sends all our hands again, which makes up for frames that were lost. A button
 * or key ends in Choose, which reads the line, adds the hand and sends it. ShowState then writes
 * the result to the comm string and brings the controls in step with the duel.
 */
#include "games/sample/game_window.h"

#include "core/base/format.h"
#include "games/sample/pictures.h"
#include "games/sample/strings.h"
#include "outside/line/comm_string.h"
#include "platform/draw/icon.h"

namespace games::sample {
namespace {

using State = Duel::State;

enum ControlId : unsigned { kStoneButton = 100, kPaperButton, kScissorsButton };
enum Timer : unsigned { kReceiveTimer = 1, kRepeatTimer };
constexpr unsigned kReceiveMs = 50, kRepeatMs = 1000;
constexpr int kProposerSeat = 1;

}  // namespace

const MessageMap& GameWindow::Messages() {
  static const MessageMap map{Dialog::Messages(),
                              {
                                  On(WM_TIMER, &GameWindow::OnTimer),
                                  OnCommand(kStoneButton, &GameWindow::OnStone),
                                  OnCommand(kPaperButton, &GameWindow::OnPaper),
                                  OnCommand(kScissorsButton, &GameWindow::OnScissors),
                              }};
  return map;
}

skin::Form GameWindow::Layout() {
  using namespace skin;
  // std::tie gives references, so Put gets the buttons in hands_ themselves and not copies. The
  // names fit because hands_ is in the order of Hand.
  const auto& [stone, paper, scissors] = std::tie(hands_[0], hands_[1], hands_[2]);
  return Popup(
      Title(text::kSampleTitle),
      {table_, verdict_, status_,
       Row({Put(stone, kStoneButton, text::kSampleStone).Focused(), Put(paper, kPaperButton, text::kSamplePaper),
            Put(scissors, kScissorsButton, text::kSampleScissors)}),
       Row({Label(core::FormatRes(text::kSampleBestOf, duel_.rounds())), Space(),
            Put(leave_, IDCANCEL, text::kSampleLeave)})},
      {});
}

bool GameWindow::OnInitDialog() {
  const int seat = std::atoi(line_.GetEntry(outside::comm_string::kSeat).value_or("").c_str());
  SetWindowText(core::FormatRes(text::kSampleWindowTitle, seat));
  // Two players who share a screen get their windows side by side.
  const RECT place = GetWindowRect();
  // Each window moves by half its width and one kGrid. If both start at the same place, they end
  // up with a gap of two kGrid between them.
  const int aside = Width(place) / 2 + skin::kGrid;
  MoveWindow(OffsetRect(place, seat == kProposerSeat ? -aside : aside, 0));
  SendMessage(WM_SETICON, 0, LPARAM(LoadIcon(picture::kSampleScissors)));
  SetTimer(kReceiveTimer, kReceiveMs);
  SetTimer(kRepeatTimer, kRepeatMs);
  // The service passes on the opponent's frames only after our first one.
  SendHands();
  // This also writes the first result, "left 0-0", before a hand is played.
  ShowState();
  return true;
}

// Runs before the dialog handles the key, so a hand can be played whichever control has the focus.
// A digit counts from the main keys and from the number pad: '1' and VK_NUMPAD1 are the same hand.
bool GameWindow::PreTranslateMessage(const MSG& message) {
  if (message.message == WM_KEYDOWN)
    for (HandButton& button : hands_) {
      const WPARAM key = message.wParam;
      if (key != WPARAM(KeyOf(button.hand())) && key != VK_NUMPAD0 + WPARAM(KeyOf(button.hand()) - '0')) continue;
      if (button.GetEnabled()) button.SetFocus();
      button.DoClick();
      return true;
    }
  return Dialog::PreTranslateMessage(message);
}

// It has no frame, so it is dragged by its ground.
LRESULT GameWindow::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  const LRESULT result = Dialog::WindowProc(message, wparam, lparam);
  return message == WM_NCHITTEST && result == HTCLIENT ? LRESULT{HTCAPTION} : result;
}

void GameWindow::OnCancel() {
  // While the duel runs, the first call only sets the flag and shows the question; a second one
  // closes the window. Once the duel is over, one call is enough.
  if (duel_.IsOver() || std::exchange(asked_to_leave_, true)) return EndDialog(IDCANCEL);
  ShowState();
}

void GameWindow::OnTimer(UINT timer) { timer == kReceiveTimer ? ReceiveFrames() : SendHands(); }

void GameWindow::Choose(Hand hand) {
  // Frames that are waiting come first, so that the duel judges the hand by the newest state. If
  // the opponent's answer to our last hand were still unread, Choose would refuse the next one.
  ReceiveFrames();
  asked_to_leave_ = false;
  if (duel_.Choose(hand)) SendHands();
  // Needed even when the hand was refused, because the question about leaving may have to go from
  // the status line.
  ShowState();
}

// Also called by the repeat timer, which runs on after the duel is decided: an opponent who missed
// our last hand still gets it while this window is open.
void GameWindow::SendHands() {
  // A line that is lost shows when frames are received.
  (void)line_.Send(duel_.Frame());
}

void GameWindow::ReceiveFrames() {
  using Received = outside::GameLine::Received;
  bool changed = false;
  outside::GameFrame frame;
  Received received;
  // Empties the queue at each call. The |= matters: it calls Receive for each frame, whereas a ||
  // would skip the rest after the first change.
  while ((received = line_.Receive(frame)) == Received::kFrame)
    if (frame.source != outside::GameFrame::kService) changed |= duel_.Receive(frame.payload);
  // The timers stop, as there is nothing left to poll or repeat. LoseLine keeps an earlier reason,
  // so an opponent who had already left is still shown as such.
  if (received == Received::kLineLost) {
    KillTimer(kReceiveTimer);
    KillTimer(kRepeatTimer);
    duel_.LoseLine();
    changed = true;
  }
  if (changed) ShowState();
}

void GameWindow::ShowState() {
  // Written at each change, so that the client has it however the program ends.
  (void)line_.SetEntry(outside::comm_string::kResult, duel_.Result());
  table_.Update();
  verdict_.SetCaption(Verdict());
  status_.SetForeColor(duel_.state() == State::kWon ? skin::color::kAccent : skin::color::kText);
  status_.SetCaption(Status());
  if (!duel_.IsOver()) return;
  leave_.SetCaption(LoadString(text::kSampleClose));
  // The focus moves before the hand buttons are disabled; otherwise it could stay on a disabled
  // button and the keyboard would go dead.
  leave_.SetFocus();
  SetDefaultButton(IDCANCEL);
  for (HandButton& button : hands_) button.SetEnabled(false);
}

std::string GameWindow::Status() const {
  // The question about leaving hides the state of the game until a hand is chosen or the duel
  // ends.
  if (asked_to_leave_ && !duel_.IsOver()) return LoadString(text::kSampleLeaveAgain);
  switch (duel_.state()) {
    case State::kWaitingForArrival:
      return LoadString(text::kSampleWaitingForArrival);
    case State::kWaitingForHand:
      return LoadString(text::kSampleWaitingForHand);
    case State::kWon:
      return LoadString(text::kSampleWon);
    case State::kLost:
      return LoadString(text::kSampleLost);
    case State::kOpponentLeft:
      return LoadString(text::kSampleOpponentLeft);
    case State::kLineLost:
      return LoadString(text::kSampleLineLost);
    case State::kChoosing:
      break;
  }
  // The round is the number of points so far plus one. A draw gives no point, so at 1-0 it stays
  // round 2 until somebody wins it.
  return core::FormatRes(duel_.OpponentHasChosen() ? text::kSampleOpponentIsReady : text::kSampleChoose,
                         duel_.score().own + duel_.score().other + 1);
}

// What the hands on the table mean.
std::string GameWindow::Verdict() const {
  constexpr unsigned kWins[kHands] = {text::kSampleStoneWins, text::kSamplePaperWins, text::kSampleScissorsWin};
  const std::optional<Duel::Throw> last = duel_.LastThrow();
  // With a hand of ours on the table, the verdict on the throw before no longer fits what is
  // shown.
  if (duel_.PendingHand()) return "";
  if (!last) return duel_.IsOver() ? "" : LoadString(text::kSampleKeys);
  // Draws must be dealt with first: Beats is false for equal hands, and the next line would name a
  // winner.
  if (last->own == last->other) return LoadString(text::kSampleDraw);
  // The winning hand is the index. Stone against the opponent's paper doesn't beat it, so the
  // index is paper, 1.
  return LoadString(kWins[int(Beats(last->own, last->other) ? last->own : last->other)]);
}

}  // namespace games::sample
