// What is looked for in texts. There is one find state for all windows, and at most one dialog; the main frame owns it
// (FrameOff::OpenFind).
#pragma once

#include <string>

#include "platform/dialogs/find_replace.h"

namespace mailapp {

struct FindDialogState {
  std::string find_text, replace_text;
  DWORD flags = FR_DOWN;  // FR_DOWN, FR_WHOLEWORD and FR_MATCHCASE
};
// What the next dialog begins with, and what the last one was left with.
const FindDialogState& GetFindState();
void SetFindState(FindDialogState state);

class FindReplaceDialog {
 public:
  explicit FindReplaceDialog(HWND view) : view_(view) {}  // the dialog opens beside it
  ~FindReplaceDialog();                                   // closes it
  FindReplaceDialog(const FindReplaceDialog&) = delete;
  FindReplaceDialog& operator=(const FindReplaceDialog&) = delete;

  [[nodiscard]] bool CreateFind(HWND owner);
  [[nodiscard]] bool CreateReplace(HWND owner);
  HWND window() const { return window_; }  // 0 once the user has closed it

  // The texts and options, and the button that was pressed last.
  const FINDREPLACE& request() const { return request_; }
  // Replace can be pressed only after something was found.
  void EnableReplace(bool enable = true);
  void DisableReplace() { EnableReplace(false); }

 private:
  void Prepare(HWND owner);
  bool OnMessage(HWND dialog, UINT message, WPARAM wparam);
  void UpdateButtons();

  const HWND view_;
  HWND window_ = 0;
  FINDREPLACE request_;
};

}  // namespace mailapp
