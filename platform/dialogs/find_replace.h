// The dialog for finding and replacing text. It stays open beside the text.
//
// Each button that the user presses goes to the owner as the registered message "commdlg_FindReplace", with the
// FINDREPLACE in lParam; its flags say what is wanted. FR_DIALOGTERM is the last one: then the dialog is gone.
#pragma once

#include <functional>
#include <string>

#include "platform/dialogs/dialog.h"

enum : DWORD {
  FR_DOWN = 0x1,
  FR_WHOLEWORD = 0x2,
  FR_MATCHCASE = 0x4,
  FR_FINDNEXT = 0x8,
  FR_REPLACE = 0x10,
  FR_REPLACEALL = 0x20,
  FR_DIALOGTERM = 0x40,
};

// The controls, which programs enable and read. IDOK finds the next place.
enum : unsigned {
  FIND_TEXT = 1152,
  REPLACE_TEXT = 1153,
  FIND_REPLACE = 1024,
  FIND_REPLACE_ALL = 1025,
  FIND_WHOLE_WORD = 1040,
  FIND_MATCH_CASE = 1041,
  FIND_UP = 1056,
  FIND_DOWN = 1057,
};

struct FINDREPLACE {  // lives as long as the dialog
  HWND hwndOwner = 0;
  DWORD Flags = FR_DOWN;
  std::string lpstrFindWhat, lpstrReplaceWith;
  DLGPROC hook;  // Sees each message first, but WM_INITDIALOG last. A nonzero result consumes it.
};
HWND FindText(FINDREPLACE* request);
HWND ReplaceText(FINDREPLACE* request);
