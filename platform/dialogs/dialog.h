// Dialogs: windows that are made from a template and walked through with the keyboard.
//
// A template is a block of 16-bit units in little-endian order, every record starting at a multiple of 4 bytes:
//
//   u32 style, u32 extended style, u16 number of items, i16 x, y, width, height
//   name menu, name class, text title, and with DS_SETFONT: u16 points, text face
//   each item: u32 style, u32 extended style, i16 x, y, width, height, u16 id, name class, name title,
//              u16 length of further data, which nothing here has
//
// A text ends with a 0 and holds one Windows-1252 character a unit; a name is a text, or 0xFFFF and a number. Places
// are in dialog units: a quarter of the font's average width, an eighth of its height. Nobody writes templates by
// hand: dialog_table.h makes them from readable tables.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/window.h"

enum : DWORD {
  DS_ABSALIGN = 0x01,  // a mark for the program's own use
  DS_SETFONT = 0x40,
  DS_MODALFRAME = 0x80,
  DS_CONTROL = 0x400,  // a page: the keys of its controls belong to the dialog around it
  DS_CENTER = 0x800,   // on the owner, or on the screen without one
};

// ---- Templates

struct DialogTemplate {
  struct Name {
    std::string text;
    WORD number = 0;  // used instead of the text, unless 0
    bool operator==(const Name&) const = default;
  };
  struct Item {
    DWORD style = 0, ex_style = 0;
    int x = 0, y = 0, cx = 0, cy = 0;
    WORD id = 0;
    Name class_name;  // or one of the ITEM_ numbers
    Name title;
    bool operator==(const Item&) const = default;
  };

  DWORD style = 0, ex_style = 0;
  int x = 0, y = 0, cx = 0, cy = 0;
  Name menu, class_name;
  std::string title;
  int points = 0;  // with DS_SETFONT
  std::string face;
  std::vector<Item> items;

  std::vector<BYTE> Write() const;
  static std::optional<DialogTemplate> Read(std::span<const BYTE> block);  // nothing for a damaged block
  bool operator==(const DialogTemplate&) const = default;
};
enum : WORD {
  ITEM_BUTTON = 0x80,
  ITEM_EDIT = 0x81,
  ITEM_STATIC = 0x82,
  ITEM_LISTBOX = 0x83,
  ITEM_SCROLLBAR = 0x84,
  ITEM_COMBOBOX = 0x85,
};

// ---- Making and running

enum { IDOK = 1, IDCANCEL, IDABORT, IDRETRY, IDIGNORE, IDYES, IDNO, IDCLOSE, IDHELP };
constexpr unsigned ID_HELP = 0xE146;

// Returns 0 to let DefDlgProc handle the message. For messages with a result of their own (colours, item queries,
// WM_INITDIALOG) the procedure's result is the message's.
using DLGPROC = std::function<LRESULT(HWND, UINT, WPARAM, LPARAM)>;

// The template is a block, or the number of a DialogTable. WM_INITDIALOG is sent last, with `parameter` as lParam. If
// the procedure returns 0 for it, the focus stays where the procedure put it.
HWND CreateDialog(std::span<const BYTE> block, HWND owner, DLGPROC procedure, LPARAM parameter = 0);
HWND CreateDialog(unsigned number, HWND owner, DLGPROC procedure, LPARAM parameter = 0);
// Runs the dialog until EndDialog and returns its result; -1 when it couldn't be made. The owner is disabled meanwhile.
std::intptr_t DialogBox(std::span<const BYTE> block, HWND owner, DLGPROC procedure, LPARAM parameter = 0);
std::intptr_t DialogBox(unsigned number, HWND owner, DLGPROC procedure, LPARAM parameter = 0);
bool EndDialog(HWND dialog, std::intptr_t result);
// Runs DialogBox's modal loop for a dialog that CreateDialog made. `translate` is called for each queued message in
// place of IsDialogMessage.
std::intptr_t RunModalDialog(HWND dialog, const std::function<bool(const MSG&)>& translate = nullptr);

void RegisterDialogs();  // Registers the dialog class and the controls. Creating a dialog also does.
LRESULT DefDlgProc(HWND dialog, UINT message, WPARAM wparam, LPARAM lparam);
// Handles a dialog's keyboard navigation and returns true if it took the message. Every loop that serves modeless
// dialogs calls it first.
bool IsDialogMessage(HWND dialog, const MSG& message);
bool IsDialog(HWND window);

enum : UINT {
  DM_GETDEFID = 0x400,  // the default button's id in the low word, DC_HASDEFID in the high one
  DM_SETDEFID = 0x401,
};
constexpr WORD DC_HASDEFID = 0x534B;

HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous);
HWND GetNextDlgGroupItem(HWND dialog, HWND control, bool previous);

// ---- Dialog units

SIZE GetDialogBaseUnits();          // of the system font, in pixels for 4 by 8 units
SIZE GetFontBaseUnits(HFONT font);  // of any font
HFONT CreateDialogFont(std::string_view face, int points);
RECT MapDialogRect(HWND dialog, const RECT& units);  // to pixels

// ---- Controls by their ids

bool SetDlgItemText(HWND dialog, unsigned id, std::string_view text);
std::string GetDlgItemText(HWND dialog, unsigned id);
bool SetDlgItemInt(HWND dialog, unsigned id, int value);
std::optional<int> GetDlgItemInt(HWND dialog, unsigned id);  // nothing unless the text is a number
LRESULT SendDlgItemMessage(HWND dialog, unsigned id, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);
bool CheckDlgButton(HWND dialog, unsigned id, unsigned state);  // BST_...
unsigned IsDlgButtonChecked(HWND dialog, unsigned id);
bool CheckRadioButton(HWND dialog, unsigned first, unsigned last, unsigned checked);

// ---- Message boxes

enum : UINT {
  MB_OK = 0,
  MB_OKCANCEL = 1,
  MB_ABORTRETRYIGNORE = 2,
  MB_YESNOCANCEL = 3,
  MB_YESNO = 4,
  MB_RETRYCANCEL = 5,
  MB_TYPEMASK = 0x0F,
  MB_ICONSTOP = 0x10,
  MB_ICONERROR = 0x10,
  MB_ICONQUESTION = 0x20,
  MB_ICONEXCLAMATION = 0x30,
  MB_ICONWARNING = 0x30,
  MB_ICONINFORMATION = 0x40,
  MB_ICONMASK = 0xF0,
  MB_DEFBUTTON2 = 0x100,
  MB_DEFBUTTON3 = 0x200,
  MB_DEFMASK = 0xF00,
};
// The id of the pressed button; 0 when the box couldn't be made.
int MessageBox(HWND owner, std::string_view text, std::string_view caption, UINT type = MB_OK);
