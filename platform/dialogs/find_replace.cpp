/*
 * Builds the find and the replace dialog from two tables and runs both with the same procedure.
 * Open creates the window and ties it to the caller's FINDREPLACE. From then on Run handles the
 * messages: it fills the controls from the request at the start and, through Report, writes them
 * back before the owner is told of a button. Cancel merely destroys the window, and the last
 * report follows from WM_DESTROY.
 */
#include "platform/dialogs/find_replace.h"

#include "platform/dialogs/dialog_table.h"

namespace {

using namespace layout;

constexpr int kTextWidth = 32;

// Both tables use this row, so the options have the same ids in each and Run needn't know which
// dialog it serves.
Row Options() {
  return Row{
      Column{Check{FIND_WHOLE_WORD, "Match &whole word only"}, Check{FIND_MATCH_CASE, "Match &case"}},
      Group{"Direction", Row{Radio{FIND_UP, "&Up"}, Radio{FIND_DOWN, "&Down"}}},
  };
}

const DialogTable kFind{
    0,
    "Find",
    Row{
        Column{Row{Label{"Fi&nd what:"}, Edit{FIND_TEXT}.Width(kTextWidth)}, Options()},
        Buttons{Button{IDOK, "&Find Next"}, IDCANCEL}.Stacked(),
    },
};

const DialogTable kReplace{
    0,
    "Replace",
    Row{
        Column{
            Row{Label{"Fi&nd what:"}, Edit{FIND_TEXT}.Width(kTextWidth)},
            Row{Label{"Re&place with:"}, Edit{REPLACE_TEXT}.Width(kTextWidth)},
            Options(),
        },
        Buttons{
            Button{IDOK, "&Find Next"},
            Button{FIND_REPLACE, "&Replace"},
            Button{FIND_REPLACE_ALL, "Replace &All"},
            IDCANCEL,
        }
            .Stacked(),
    },
};

void Report(HWND dialog, FINDREPLACE& request, DWORD wish) {
  static const UINT message = RegisterWindowMessage("commdlg_FindReplace");
  request.lpstrFindWhat = GetDlgItemText(dialog, FIND_TEXT);
  request.lpstrReplaceWith = GetDlgItemText(dialog, REPLACE_TEXT);
  // The flags are built anew, so a wish from an earlier report doesn't linger. Searching upwards
  // has no flag and shows as FR_DOWN missing. Find Next with whole words, downwards, gives 0x8 |
  // 0x1 | 0x2 = 0xB.
  request.Flags = wish;
  for (auto [id, flag] :
       {std::pair{FIND_DOWN, FR_DOWN}, {FIND_WHOLE_WORD, FR_WHOLEWORD}, {FIND_MATCH_CASE, FR_MATCHCASE}})
    if (IsDlgButtonChecked(dialog, id)) request.Flags |= flag;
  // The owner has handled the request when this returns. It has to copy what it wants to keep, as
  // the next report overwrites the same object.
  SendMessage(request.hwndOwner, message, 0, reinterpret_cast<LPARAM>(&request));
}

// There is nothing to look for without a text.
void EnableButtons(HWND dialog) {
  const bool on = GetWindowTextLength(GetDlgItem(dialog, FIND_TEXT)) > 0;
  // The find dialog has no replace buttons, so an id without a control is passed over.
  for (unsigned id : {unsigned{IDOK}, unsigned{FIND_REPLACE}, unsigned{FIND_REPLACE_ALL}})
    if (HWND button = GetDlgItem(dialog, id)) EnableWindow(button, on);
}

LRESULT Run(FINDREPLACE& request, HWND dialog, UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, FIND_TEXT, request.lpstrFindWhat);
    SetDlgItemText(dialog, REPLACE_TEXT, request.lpstrReplaceWith);
    CheckDlgButton(dialog, FIND_WHOLE_WORD, request.Flags & FR_WHOLEWORD ? BST_CHECKED : BST_UNCHECKED);
    CheckDlgButton(dialog, FIND_MATCH_CASE, request.Flags & FR_MATCHCASE ? BST_CHECKED : BST_UNCHECKED);
    CheckRadioButton(dialog, FIND_UP, FIND_DOWN, request.Flags & FR_DOWN ? FIND_DOWN : FIND_UP);
    EnableButtons(dialog);
    return request.hook ? request.hook(dialog, message, wparam, lparam) : true;
  }
  if (request.hook)
    if (LRESULT answer = request.hook(dialog, message, wparam, lparam)) return answer;
  if (message == WM_DESTROY) {
    // The controls still exist during WM_DESTROY, so their last contents can go along. A hook that
    // answers this message with a nonzero value keeps the report from being sent.
    Report(dialog, request, FR_DIALOGTERM);
    return false;
  }
  if (message != WM_COMMAND) return false;
  switch (LOWORD(wparam)) {
    case IDOK:
      Report(dialog, request, FR_FINDNEXT);
      return true;
    case FIND_REPLACE:
      Report(dialog, request, FR_REPLACE);
      return true;
    case FIND_REPLACE_ALL:
      Report(dialog, request, FR_REPLACEALL);
      return true;
    case IDCANCEL:
      DestroyWindow(dialog);
      return true;
    case FIND_TEXT:
      if (HIWORD(wparam) == EN_CHANGE) EnableButtons(dialog);
  }
  return false;
}

HWND Open(const DialogTable& table, FINDREPLACE* request) {
  // Only the pointer is captured, so the request must stay at its address, and a hook that is
  // changed later takes effect with the next message.
  HWND dialog =
      CreateDialog(table, request->hwndOwner, [request](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
        return Run(*request, window, message, wparam, lparam);
      });
  if (dialog) ShowWindow(dialog, SW_SHOW);
  return dialog;
}

}  // namespace

HWND FindText(FINDREPLACE* request) { return Open(kFind, request); }
HWND ReplaceText(FINDREPLACE* request) { return Open(kReplace, request); }
