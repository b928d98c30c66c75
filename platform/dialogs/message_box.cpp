/*
 * Turns the bits in type into an ordinary dialog table and runs it. AnswersOf picks the buttons,
 * whose ids serve both as commands and as the result. The dialog's procedure ends it with the id
 * that was pressed, and treats Escape apart where there is no Cancel button.
 */
#include "platform/dialogs/dialog_table.h"
#include "platform/window/pictures.h"

namespace {

struct Answers {
  unsigned ids[3];
  int count;
};

Answers AnswersOf(UINT type) {
  switch (type & MB_TYPEMASK) {
    case MB_OKCANCEL:
      return {{IDOK, IDCANCEL}, 2};
    case MB_ABORTRETRYIGNORE:
      return {{IDABORT, IDRETRY, IDIGNORE}, 3};
    case MB_YESNOCANCEL:
      return {{IDYES, IDNO, IDCANCEL}, 3};
    case MB_YESNO:
      return {{IDYES, IDNO}, 2};
    case MB_RETRYCANCEL:
      return {{IDRETRY, IDCANCEL}, 2};
  }
  return {{IDOK}, 1};
}

}  // namespace

int MessageBox(HWND owner, std::string_view text, std::string_view caption, UINT type) {
  const Answers answers = AnswersOf(type);
  // The default button is counted in steps of MB_DEFBUTTON2. Asking for the third of two buttons
  // gives min(2, 1) = 1, the last one.
  const int chosen = std::min(int(type & MB_DEFMASK) / int{MB_DEFBUTTON2}, answers.count - 1);
  layout::Buttons buttons{};
  for (int i = 0; i < answers.count; i++) {
    layout::Buttons::Answer answer{answers.ids[i]};
    if (i == chosen) answer.style |= BS_DEFPUSHBUTTON;
    buttons.parts.push_back(answer);
  }
  layout::Row message{layout::Label{text}.Plain()};
  // The pictures have to follow the order of the MB_ICON values: MB_ICONSTOP gives kStopIcon
  // itself, and twice that value gives kStopIcon + 1.
  if (const UINT icon = type & MB_ICONMASK)
    message.parts.insert(message.parts.begin(), layout::Icon{picture::kStopIcon + icon / MB_ICONSTOP - 1});

  const bool can_cancel = answers.ids[answers.count - 1] == IDCANCEL || answers.count == 1;
  const DialogTable box{0, caption, message, std::move(buttons).Centered()};
  const std::intptr_t answer = DialogBox(box, owner, [&](HWND dialog, UINT event, WPARAM wparam, LPARAM) -> LRESULT {
    if (event == WM_INITDIALOG) {
      SetFocus(GetDlgItem(dialog, answers.ids[chosen]));
      // False keeps the focus that was just set; true would let the dialog choose it.
      return false;
    }
    if (event != WM_COMMAND) return false;
    const unsigned id = LOWORD(wparam);
    // Escape arrives as IDCANCEL even without such a button. A lone OK then counts as the answer,
    // while Yes and No leave the box open.
    if (id != IDCANCEL || GetDlgItem(dialog, IDCANCEL))
      EndDialog(dialog, id);
    else if (can_cancel)
      EndDialog(dialog, answers.ids[0]);
    return true;
  });
  return answer < 0 ? 0 : int(answer);
}
