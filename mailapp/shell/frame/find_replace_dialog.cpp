/*
 * Runs the common find and replace dialogs and remembers their texts and options for the next one.
 * Prepare fills the request from the shared state, and OnMessage writes it back when the window
 * goes.
 */
#include "mailapp/shell/frame/find_replace_dialog.h"

#include "platform/controls/controls.h"
#include "uikit/dialogs/xdialog.h"

namespace mailapp {
namespace {

// Only these options are remembered; other flags belong to a single request.
constexpr DWORD kOptionFlags = FR_DOWN | FR_WHOLEWORD | FR_MATCHCASE;

FindDialogState find_state;

}  // namespace

const FindDialogState& GetFindState() { return find_state; }
void SetFindState(FindDialogState state) { find_state = std::move(state); }

FindReplaceDialog::~FindReplaceDialog() {
  // This sends WM_NCDESTROY before it returns, so OnMessage can still store the state while the
  // members exist.
  if (window_) DestroyWindow(window_);
}

bool FindReplaceDialog::CreateFind(HWND owner) {
  Prepare(owner);
  return FindText(&request_);
}

bool FindReplaceDialog::CreateReplace(HWND owner) {
  Prepare(owner);
  return ReplaceText(&request_);
}

void FindReplaceDialog::Prepare(HWND owner) {
  // The dialog is modeless and goes on using the request after the call, so it has to be a member.
  request_ = {owner, find_state.flags, find_state.find_text, find_state.replace_text,
              [this](HWND dialog, UINT message, WPARAM wparam, LPARAM) { return OnMessage(dialog, message, wparam); }};
}

bool FindReplaceDialog::OnMessage(HWND dialog, UINT message, WPARAM wparam) {
  switch (message) {
    case WM_INITDIALOG:
      window_ = dialog;
      UpdateButtons();
      uikit::FitWindowToDesktop(dialog, GetWindowRect(view_));
      return true;
    case WM_COMMAND:
      // Only a change of the search text matters here; other commands are left to the dialog.
      if (LOWORD(wparam) != FIND_TEXT || HIWORD(wparam) != EN_CHANGE) return false;
      UpdateButtons();
      return true;
    case WM_NCDESTROY:  // the request has its last values by now
      find_state = {request_.lpstrFindWhat, request_.lpstrReplaceWith, request_.Flags & kOptionFlags};
      window_ = 0;
  }
  return false;
}

void FindReplaceDialog::UpdateButtons() {
  if (!window_) return;
  const bool has_text = GetWindowTextLength(GetDlgItem(window_, FIND_TEXT)) > 0;
  EnableWindow(GetDlgItem(window_, IDOK), has_text);
  // The find dialog has no such button.
  if (const HWND replace_all = GetDlgItem(window_, FIND_REPLACE_ALL)) EnableWindow(replace_all, has_text);
  DisableReplace();
}

void FindReplaceDialog::EnableReplace(bool enable) {
  // Does nothing without a window or in a dialog that has no Replace button.
  if (const HWND button = window_ ? GetDlgItem(window_, FIND_REPLACE) : 0) EnableWindow(button, enable);
}

}  // namespace mailapp
