// Plays the user of the client's message boxes: notes the text of each, and answers it.
#pragma once

#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "games/client/dialogs/message_box_dlg.h"

namespace games::testing_support {

class MessageBoxes {
 public:
  struct Answer {
    bool agree = true;  // YES or OK
    std::string input;  // typed first, if the box has a field
  };

  MessageBoxes() : timer_(SetThreadTimer(kLookEvery, [this] { AnswerBox(); })) {}
  ~MessageBoxes() { Stop(); }
  void Stop() { KillTimer(0, timer_); }

  // The texts since the last call. The card failure box reads "(card failure)".
  std::vector<std::string> Take() { return std::exchange(texts_, {}); }
  bool Any() const { return !texts_.empty(); }

  std::deque<Answer> answers;  // for the boxes with two buttons; without one left they are agreed to

 private:
  static constexpr unsigned kLookEvery = 5;

  void AnswerBox() {
    auto* box = CWnd::FromHandle<CIFMessageBox>(GetActiveWindow());
    if (!box || box->m_hWnd == answered_) return;
    answered_ = box->m_hWnd;
    const bool general = dynamic_cast<CMessageBoxDlg*>(box);
    texts_.push_back(general ? box->Find<CTSText>(CMessageBoxDlg::kMessageText)->GetCaption() : "(card failure)");
    if (!general || !IsWindowVisible(box->GetDlgItem(CMessageBoxDlg::kSecondButton))) return box->EndDialog(IDOK);
    const Answer answer = answers.empty() ? Answer() : answers.front();
    if (!answers.empty()) answers.pop_front();
    if (auto* field = box->Find<CTSEditBox>(CMessageBoxDlg::kInputField)) field->SetText(answer.input);
    box->SendMessage(WM_COMMAND, answer.agree ? CMessageBoxDlg::kFirstButton : CMessageBoxDlg::kSecondButton);
  }

  const unsigned timer_;
  HWND answered_ = 0;
  std::vector<std::string> texts_;
};

}  // namespace games::testing_support
