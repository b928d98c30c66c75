// The standard controls: their styles, messages and notifications.
//
// A control tells its parent by WM_COMMAND (low word of wParam: the control's id, high word: the notification, lParam:
// the control's window), the common controls from the tree view on by WM_NOTIFY (wParam: the id, lParam: an NMHDR*).
// Notifications are sent, not posted. Texts in lParam are `const char*`.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/window/window.h"

// Registers the classes "Button", "Static", "Edit", "ListBox", "ComboBox", "ScrollBar", "SysTreeView32",
// "SysTabControl32", "SysListView32" and "msctls_progress32". It may be called more than once.
void RegisterStandardControls();

// ---- All controls

enum : DWORD {  // results of WM_GETDLGCODE, whose lParam is the MSG* in question, or 0
  DLGC_WANTARROWS = 0x01,
  DLGC_WANTTAB = 0x02,
  DLGC_WANTMESSAGE = 0x04,
  DLGC_HASSETSEL = 0x08,  // takes EM_SETSEL; its text is selected when Tab comes to it
  DLGC_DEFPUSHBUTTON = 0x10,
  DLGC_UNDEFPUSHBUTTON = 0x20,
  DLGC_RADIOBUTTON = 0x40,
  DLGC_WANTCHARS = 0x80,
  DLGC_STATIC = 0x100,
  DLGC_BUTTON = 0x2000,
};

enum : UINT { ODT_MENU = 1, ODT_LISTBOX = 2, ODT_BUTTON = 4 };
enum : UINT { ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4 };
enum : UINT {
  ODS_SELECTED = 0x01,
  ODS_GRAYED = 0x02,
  ODS_DISABLED = 0x04,
  ODS_CHECKED = 0x08,
  ODS_FOCUS = 0x10,
};
struct DRAWITEMSTRUCT {  // lParam of WM_DRAWITEM; wParam: the control's id, 0 for a menu
  UINT CtlType = 0, CtlID = 0;
  int itemID = -1;
  UINT itemAction = 0, itemState = 0;
  HWND hwndItem = 0;
  HMENU menu = nullptr;
  HDC hDC = nullptr;
  RECT rcItem;
  std::uintptr_t itemData = 0;
};
struct MEASUREITEMSTRUCT {  // lParam of WM_MEASUREITEM
  UINT CtlType = 0, CtlID = 0;
  int itemID = -1, itemWidth = 0, itemHeight = 0;
  std::uintptr_t itemData = 0;
};

// ---- Button

enum : DWORD {
  BS_PUSHBUTTON = 0x00,
  BS_DEFPUSHBUTTON = 0x01,
  BS_CHECKBOX = 0x02,
  BS_AUTOCHECKBOX = 0x03,
  BS_RADIOBUTTON = 0x04,
  BS_3STATE = 0x05,
  BS_AUTO3STATE = 0x06,
  BS_GROUPBOX = 0x07,
  BS_AUTORADIOBUTTON = 0x09,
  BS_OWNERDRAW = 0x0B,
  BS_TYPEMASK = 0x0F,
  BS_LEFTTEXT = 0x20,
  BS_MULTILINE = 0x2000,
  BS_NOTIFY = 0x4000,
};
enum : UINT {
  BM_GETCHECK = 0xF0,
  BM_SETCHECK = 0xF1,
  BM_GETSTATE = 0xF2,
  BM_SETSTATE = 0xF3,
  BM_SETSTYLE = 0xF4,
  BM_CLICK = 0xF5,
};
enum { BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8 };
enum { BN_CLICKED = 0, BN_SETFOCUS = 6, BN_KILLFOCUS = 7 };

// ---- Static

enum : DWORD {
  SS_LEFT = 0x00,
  SS_CENTER = 0x01,
  SS_RIGHT = 0x02,
  SS_ICON = 0x03,  // the window's first text is "#" and the picture's number
  SS_LEFTNOWORDWRAP = 0x0C,
  SS_BITMAP = 0x0E,  // likewise
  SS_ETCHEDHORZ = 0x10,
  SS_ETCHEDFRAME = 0x12,
  SS_TYPEMASK = 0x1F,
  SS_NOPREFIX = 0x80,
  SS_NOTIFY = 0x100,
  SS_CENTERIMAGE = 0x200,  // also centres a text's single line from top to bottom
  SS_SUNKEN = 0x1000,
};
enum : UINT {
  STM_SETICON = 0x170,
  STM_GETICON = 0x171,
  STM_SETIMAGE = 0x172,  // wParam: IMAGE_BITMAP or IMAGE_ICON; the caller keeps the picture
  STM_GETIMAGE = 0x173,
};
enum { IMAGE_BITMAP = 0, IMAGE_ICON = 1 };
enum { STN_CLICKED = 0, STN_DBLCLK = 1 };

// ---- Edit

enum : DWORD {
  ES_CENTER = 0x01,
  ES_RIGHT = 0x02,
  ES_MULTILINE = 0x04,
  ES_PASSWORD = 0x20,
  ES_AUTOVSCROLL = 0x40,
  ES_AUTOHSCROLL = 0x80,
  ES_NOHIDESEL = 0x100,
  ES_READONLY = 0x800,
  ES_WANTRETURN = 0x1000,
  ES_NUMBER = 0x2000,  // takes digits only
};
enum : UINT {
  EM_GETSEL = 0xB0,  // wParam and lParam: int* or 0 for start and end; returns both as words
  EM_SETSEL = 0xB1,  // 0 to -1: all; -1: none
  EM_LINESCROLL = 0xB6,
  EM_SCROLLCARET = 0xB7,
  EM_GETMODIFY = 0xB8,
  EM_SETMODIFY = 0xB9,
  EM_GETLINECOUNT = 0xBA,
  EM_LINEINDEX = 0xBB,
  EM_LINELENGTH = 0xC1,
  EM_REPLACESEL = 0xC2,  // wParam: can be undone
  EM_GETLINE = 0xC4,     // the buffer's first word holds its size; no terminator is written
  EM_LIMITTEXT = 0xC5,   // 0: no limit
  EM_CANUNDO = 0xC6,
  EM_UNDO = 0xC7,
  EM_LINEFROMCHAR = 0xC9,
  EM_SETPASSWORDCHAR = 0xCC,
  EM_EMPTYUNDOBUFFER = 0xCD,
  EM_GETFIRSTVISIBLELINE = 0xCE,
  EM_SETREADONLY = 0xCF,
  EM_GETPASSWORDCHAR = 0xD2,
  EM_GETLIMITTEXT = 0xD5,
  EM_POSFROMCHAR = 0xD6,
  EM_CHARFROMPOS = 0xD7,
};
enum {
  EN_SETFOCUS = 0x100,
  EN_KILLFOCUS = 0x200,
  EN_CHANGE = 0x300,
  EN_UPDATE = 0x400,
  EN_MAXTEXT = 0x501,
  EN_HSCROLL = 0x601,
  EN_VSCROLL = 0x602,
};

// ---- List box

enum : DWORD {
  LBS_NOTIFY = 0x01,
  LBS_SORT = 0x02,
  LBS_MULTIPLESEL = 0x08,
  LBS_OWNERDRAWFIXED = 0x10,
  LBS_HASSTRINGS = 0x40,
  LBS_EXTENDEDSEL = 0x800,
  LBS_DISABLENOSCROLL = 0x1000,
  LBS_NOSEL = 0x4000,
};
enum : UINT {
  LB_ADDSTRING = 0x180,
  LB_INSERTSTRING = 0x181,
  LB_DELETESTRING = 0x182,
  LB_SELITEMRANGEEX = 0x183,  // from high to low: deselects
  LB_RESETCONTENT = 0x184,
  LB_SETSEL = 0x185,
  LB_SETCURSEL = 0x186,
  LB_GETSEL = 0x187,
  LB_GETCURSEL = 0x188,
  LB_GETTEXT = 0x189,
  LB_GETTEXTLEN = 0x18A,
  LB_GETCOUNT = 0x18B,
  LB_SELECTSTRING = 0x18C,
  LB_GETTOPINDEX = 0x18E,
  LB_FINDSTRING = 0x18F,
  LB_GETSELCOUNT = 0x190,
  LB_GETSELITEMS = 0x191,  // wParam: room for so many; lParam: int*
  LB_SETTOPINDEX = 0x197,
  LB_GETITEMRECT = 0x198,
  LB_GETITEMDATA = 0x199,
  LB_SETITEMDATA = 0x19A,
  LB_SELITEMRANGE = 0x19B,
  LB_SETANCHORINDEX = 0x19C,
  LB_GETANCHORINDEX = 0x19D,
  LB_SETCARETINDEX = 0x19E,
  LB_GETCARETINDEX = 0x19F,
  LB_SETITEMHEIGHT = 0x1A0,
  LB_GETITEMHEIGHT = 0x1A1,
  LB_FINDSTRINGEXACT = 0x1A2,
  LB_ITEMFROMPOINT = 0x1A9,
};
constexpr LRESULT LB_OKAY = 0, LB_ERR = -1, LB_ERRSPACE = -2;
enum { LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SELCANCEL = 3, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5 };

// ---- Combo box

enum : DWORD {
  CBS_DROPDOWN = 0x02,
  CBS_DROPDOWNLIST = 0x03,
  CBS_TYPEMASK = 0x03,
  CBS_AUTOHSCROLL = 0x40,
  CBS_SORT = 0x100,
  CBS_DISABLENOSCROLL = 0x800,
};
enum : UINT {
  CB_GETEDITSEL = 0x140,
  CB_LIMITTEXT = 0x141,
  CB_SETEDITSEL = 0x142,
  CB_ADDSTRING = 0x143,
  CB_DELETESTRING = 0x144,
  CB_GETCOUNT = 0x146,
  CB_GETCURSEL = 0x147,
  CB_GETLBTEXT = 0x148,
  CB_GETLBTEXTLEN = 0x149,
  CB_INSERTSTRING = 0x14A,
  CB_RESETCONTENT = 0x14B,
  CB_FINDSTRING = 0x14C,
  CB_SELECTSTRING = 0x14D,
  CB_SETCURSEL = 0x14E,
  CB_SHOWDROPDOWN = 0x14F,
  CB_GETITEMDATA = 0x150,
  CB_SETITEMDATA = 0x151,
  CB_GETDROPPEDCONTROLRECT = 0x152,
  CB_SETITEMHEIGHT = 0x153,
  CB_GETITEMHEIGHT = 0x154,
  CB_SETEXTENDEDUI = 0x155,
  CB_GETEXTENDEDUI = 0x156,
  CB_GETDROPPEDSTATE = 0x157,
  CB_FINDSTRINGEXACT = 0x158,
  CB_GETDROPPEDWIDTH = 0x15F,
  CB_SETDROPPEDWIDTH = 0x160,
};
constexpr LRESULT CB_OKAY = 0, CB_ERR = -1, CB_ERRSPACE = -2;
enum {
  CBN_SELCHANGE = 1,
  CBN_DBLCLK = 2,
  CBN_SETFOCUS = 3,
  CBN_KILLFOCUS = 4,
  CBN_EDITCHANGE = 5,
  CBN_EDITUPDATE = 6,
  CBN_DROPDOWN = 7,  // before the list opens: its height may be set now
  CBN_CLOSEUP = 8,
  CBN_SELENDOK = 9,
  CBN_SELENDCANCEL = 10,
};

// ---- Scroll bar

enum : DWORD { SBS_HORZ = 0, SBS_VERT = 1 };
enum : UINT {  // what the functions for SB_CTL send
  SBM_SETPOS = 0xE0,
  SBM_GETPOS = 0xE1,
  SBM_SETRANGE = 0xE2,
  SBM_SETSCROLLINFO = 0xE9,  // wParam: redraw; lParam: const SCROLLINFO*
  SBM_GETSCROLLINFO = 0xEA,  // lParam: SCROLLINFO*
};

// ---- Common controls

struct NMHDR {
  HWND hwndFrom = 0;
  unsigned idFrom = 0;
  int code = 0;
};
enum { NM_CLICK = -2, NM_DBLCLK = -3, NM_RETURN = -4, NM_RCLICK = -5, NM_SETFOCUS = -7, NM_KILLFOCUS = -8 };

// ---- Tree view

// An item; unique within its tree and not reused, so that a stale one fails.
using HTREEITEM = std::uint32_t;
constexpr HTREEITEM TVI_ROOT = 0xFFFF0000, TVI_FIRST = 0xFFFF0001, TVI_LAST = 0xFFFF0002;

enum : DWORD {
  TVS_HASBUTTONS = 0x01,
  TVS_HASLINES = 0x02,
  TVS_LINESATROOT = 0x04,
};
enum : UINT { TVIF_TEXT = 0x01, TVIF_PARAM = 0x04, TVIF_STATE = 0x08 };
enum : UINT { TVIS_SELECTED = 0x02, TVIS_EXPANDED = 0x20 };
struct TVITEM {
  UINT mask = 0;
  HTREEITEM item = 0;
  UINT state = 0, state_mask = 0;
  std::string text;
  LPARAM param = 0;
};
struct TVINSERTSTRUCT {
  HTREEITEM parent = TVI_ROOT, after = TVI_LAST;
  TVITEM item;
};
enum : UINT {
  TVM_INSERTITEM = 0x1100,   // lParam: const TVINSERTSTRUCT*; returns the item
  TVM_DELETEITEM = 0x1101,   // lParam: the item, TVI_ROOT for all
  TVM_EXPAND = 0x1102,       // wParam: TVE_...; lParam: the item
  TVM_GETITEMRECT = 0x1104,  // wParam: text only; lParam: RECT*, whose left is the item
  TVM_GETCOUNT = 0x1105,
  TVM_GETNEXTITEM = 0x110A,    // wParam: TVGN_...; lParam: the item
  TVM_SELECTITEM = 0x110B,     // wParam: TVGN_CARET or TVGN_FIRSTVISIBLE; lParam: the item
  TVM_GETITEM = 0x110C,        // lParam: TVITEM*
  TVM_SETITEM = 0x110D,        // lParam: const TVITEM*
  TVM_HITTEST = 0x1111,        // lParam: const POINT*; returns the item
  TVM_ENSUREVISIBLE = 0x1114,  // lParam: the item
};
enum : UINT { TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3 };
enum : UINT {
  TVGN_ROOT = 0,
  TVGN_NEXT = 1,
  TVGN_PREVIOUS = 2,
  TVGN_PARENT = 3,
  TVGN_CHILD = 4,
  TVGN_FIRSTVISIBLE = 5,
  TVGN_NEXTVISIBLE = 6,
  TVGN_PREVIOUSVISIBLE = 7,
  TVGN_CARET = 9,
};
enum {
  TVN_SELCHANGING = -401,
  TVN_SELCHANGED = -402,
  TVN_ITEMEXPANDING = -405,
  TVN_ITEMEXPANDED = -406,
  TVN_DELETEITEM = -409,
};
struct NMTREEVIEW : NMHDR {
  UINT action = 0;  // TVC_... for the selection, TVE_... when expanding
  TVITEM old_item, new_item;
};
enum : UINT { TVC_UNKNOWN = 0, TVC_BYMOUSE = 1, TVC_BYKEYBOARD = 2 };

HTREEITEM TreeView_InsertItem(HWND tree, const TVINSERTSTRUCT& item);
HTREEITEM TreeView_GetSelection(HWND tree);
std::string TreeView_GetItemText(HWND tree, HTREEITEM item);

// ---- Tab control

enum : UINT { TCIF_TEXT = 0x01, TCIF_PARAM = 0x08 };
struct TCITEM {
  UINT mask = 0;
  std::string text;
  LPARAM param = 0;
};
enum : UINT {
  TCM_GETITEMCOUNT = 0x1304,
  TCM_GETITEM = 0x1305,  // wParam: the tab; lParam: TCITEM*
  TCM_SETITEM = 0x1306,
  TCM_INSERTITEM = 0x1307,
  TCM_DELETEITEM = 0x1308,
  TCM_DELETEALLITEMS = 0x1309,
  TCM_GETITEMRECT = 0x130A,
  TCM_GETCURSEL = 0x130B,
  TCM_SETCURSEL = 0x130C,   // tells the parent nothing
  TCM_HITTEST = 0x130D,     // lParam: const POINT*
  TCM_ADJUSTRECT = 0x1328,  // wParam: from the page's area to the control's, else back; lParam: RECT*
};
enum { TCN_SELCHANGE = -551, TCN_SELCHANGING = -552 };  // A nonzero result for TCN_SELCHANGING keeps the tab.

int TabCtrl_InsertItem(HWND tabs, int index, std::string_view text);

// ---- List view, in report mode

enum : DWORD {
  LVS_REPORT = 0x01,
  LVS_SINGLESEL = 0x04,
  LVS_NOCOLUMNHEADER = 0x4000,
  LVS_NOSORTHEADER = 0x8000,
};
enum : UINT { LVIF_TEXT = 0x01, LVIF_PARAM = 0x04, LVIF_STATE = 0x08 };
enum : UINT { LVIS_FOCUSED = 0x01, LVIS_SELECTED = 0x02 };
struct LVITEM {
  UINT mask = 0;
  int item = 0, column = 0;
  UINT state = 0, state_mask = 0;
  std::string text;
  LPARAM param = 0;
};
enum : UINT { LVCF_FMT = 1, LVCF_WIDTH = 2, LVCF_TEXT = 4 };
enum { LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2 };
struct LVCOLUMN {
  UINT mask = 0;
  int format = LVCFMT_LEFT, width = 0;
  std::string text;
};
constexpr int LVSCW_AUTOSIZE = -1, LVSCW_AUTOSIZE_USEHEADER = -2;  // as widths of LVM_SETCOLUMNWIDTH
enum : UINT {
  LVM_GETITEMCOUNT = 0x1004,
  LVM_GETITEM = 0x1005,
  LVM_SETITEM = 0x1006,
  LVM_INSERTITEM = 0x1007,
  LVM_DELETEITEM = 0x1008,
  LVM_DELETEALLITEMS = 0x1009,
  LVM_GETNEXTITEM = 0x100C,    // wParam: after this one, -1 from the start; lParam: LVNI_...
  LVM_GETITEMRECT = 0x100E,    // wParam: the item; lParam: RECT*
  LVM_HITTEST = 0x1012,        // lParam: const POINT*; returns the item
  LVM_ENSUREVISIBLE = 0x1013,  // wParam: the item
  LVM_INSERTCOLUMN = 0x101B,
  LVM_DELETECOLUMN = 0x101C,
  LVM_GETCOLUMNWIDTH = 0x101D,
  LVM_SETCOLUMNWIDTH = 0x101E,
  LVM_GETTOPINDEX = 0x1027,
  LVM_GETCOUNTPERPAGE = 0x1028,
  LVM_SETITEMSTATE = 0x102B,  // wParam: the item, -1 for all; lParam: const LVITEM*
  LVM_GETITEMSTATE = 0x102C,
  LVM_GETSELECTEDCOUNT = 0x1032,
};
enum : UINT { LVNI_ALL = 0, LVNI_FOCUSED = 1, LVNI_SELECTED = 2 };
enum { LVN_ITEMCHANGED = -101, LVN_DELETEITEM = -103, LVN_COLUMNCLICK = -108 };
struct NMLISTVIEW : NMHDR {
  int item = -1, column = 0;
  UINT new_state = 0, old_state = 0;
  LPARAM param = 0;
};

int ListView_InsertColumn(HWND list, int index, std::string_view text, int width, int format = LVCFMT_LEFT);
int ListView_InsertItem(HWND list, int index, std::string_view text, LPARAM param = 0);
void ListView_SetItemText(HWND list, int index, int column, std::string_view text);
std::string ListView_GetItemText(HWND list, int index, int column);

// ---- Progress bar and status bar

enum : UINT {
  PBM_SETRANGE = 0x401,  // lParam: minimum and maximum as words
  PBM_SETPOS = 0x402,    // returns the previous position
  PBM_DELTAPOS = 0x403,
  PBM_SETSTEP = 0x404,
  PBM_STEPIT = 0x405,
  PBM_SETRANGE32 = 0x406,
  PBM_GETPOS = 0x408,
};

// One pane of a status bar with its edge. A tab in front of the text centres it, two put it to the right.
enum : UINT { SBT_NOBORDERS = 0x100, SBT_POPOUT = 0x200 };
void DrawStatusText(HDC dc, const RECT& area, std::string_view text, UINT flags);
// The ridges in a bar's lower right corner, by which a window is sized.
void DrawSizeGrip(HDC dc, const RECT& bar);

// ---- Tool tips

// The short text that shows while the mouse rests on the window; "" takes it away.
void SetToolTip(HWND tool, std::string text);
