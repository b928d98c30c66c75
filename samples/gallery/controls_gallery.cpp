// A program that shows every standard control in its states, to look at and to try by hand:
//
//   scripts/picture out/default/bin/controls_gallery -- gallery.png
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/display/app_main.h"
#include "platform/menus/menu.h"
#include "platform/window/bevel.h"

namespace {

const DialogTable kFrame{1, "Standard controls", {.width = 508, .height = 300}};

// The constructor does all the work. The dialog comes first, as Add needs it for the parent;
// Fields sets `combo` and `focused`, so the calls that use them come last.
class Gallery {
 public:
  Gallery() {
    // Before the first control, whose class CreateWindowEx finds by name.
    RegisterStandardControls();
    RegisterMenus();
    window = CreateDialog(1, 0, [](HWND dialog, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
      // Only the owner-drawn button that Bars makes asks for this, so the item's id is not looked
      // at.
      if (message == WM_DRAWITEM) DrawStatusBar(*reinterpret_cast<const DRAWITEMSTRUCT*>(lparam));
      // Compares the whole wparam, so a command with a notification code in the high word does not
      // match.
      if (message == WM_COMMAND && wparam == IDCANCEL) DestroyWindow(dialog);
      if (message == WM_DESTROY) PostQuitMessage(0);
      return 0;
    });
    // Order matters: Tab goes through the controls as they were made, and a label's Alt key leads
    // to the control after it.
    Buttons();
    Fields();
    Lists();
    Trees();
    Bars();
    SetToolTip(combo, "Where the message is kept");
    ShowWindow(window, SW_SHOWNORMAL);
    SetFocus(focused);
    // Characters 11 to 18, the word "selected" in the first field; the end, 19, is not included.
    SendMessage(focused, EM_SETSEL, 11, 19);
  }

  HWND window = 0;

 private:
  // `place` gives the edges, not the size: 24, 32, 99, 55 makes a control 75 wide and 23 high.
  HWND Add(const char* class_name, const char* text, DWORD style, RECT place, DWORD ex_style = 0) {
    // Compared as string_view, since == on two char pointers would compare addresses. Labels take
    // no focus, so Tab passes them by.
    if (std::string_view(class_name) != "Static") style |= WS_TABSTOP;
    return CreateWindowEx({.class_name = class_name,
                           .name = text,
                           .style = WS_CHILD | WS_VISIBLE | style,
                           .ex_style = ex_style,
                           .x = place.left,
                           .y = place.top,
                           .cx = Width(place),
                           .cy = Height(place),
                           .parent = window});
  }

  static void DrawStatusBar(const DRAWITEMSTRUCT& item) {
    RECT bar = item.rcItem;
    FillSolidRect(item.hDC, bar, GetSysColor(COLOR_BTNFACE));
    // Laid out from the right, with 16 left for the grip. In a bar from 0 to 434 the panes run
    // from 0 to 276, 278 to 346 and 348 to 418.
    int right = bar.right - 16, left = right - 70, middle = left - 70;
    DrawStatusText(item.hDC, {bar.left, bar.top, middle - 2, bar.bottom}, "For help, press F1", 0);
    // One tab centres the text, two put it on the right.
    DrawStatusText(item.hDC, {middle, bar.top, left - 2, bar.bottom}, "\tcentred", 0);
    DrawStatusText(item.hDC, {left, bar.top, right, bar.bottom}, "\t\t42 %", SBT_POPOUT);
    DrawSizeGrip(item.hDC, bar);
  }

  void Buttons() {
    Add("Button", "Buttons", BS_GROUPBOX, {12, 10, 252, 196});
    Add("Button", "&Send", BS_DEFPUSHBUTTON, {24, 32, 99, 55});
    Add("Button", "Cancel", BS_PUSHBUTTON, {105, 32, 180, 55});
    Add("Button", "Disabled", BS_PUSHBUTTON | WS_DISABLED, {24, 62, 99, 85});
    HWND held = Add("Button", "Held", BS_PUSHBUTTON, {105, 62, 180, 85});
    SendMessage(held, BM_SETSTATE, true);
    const char* checks[] = {"&Checked", "Unchecked", "Some of them", "Disabled, checked"};
    for (int i = 0; i < 4; ++i) {
      // The | binds tighter than the ?:, so WS_DISABLED belongs to the second branch, where only i
      // == 3 gets it. Rows are 22 apart: that box spans 162 to 180.
      HWND check = Add("Button", checks[i], i == 2 ? BS_AUTO3STATE : BS_AUTOCHECKBOX | DWORD(i == 3) * WS_DISABLED,
                       {24, 96 + 22 * i, 140, 114 + 22 * i});
      // Gives 1, 0, 2, 1 down the column: checked, clear, undetermined, checked.
      SendMessage(check, BM_SETCHECK, i == 1 ? 0 : i == 2 ? 2 : 1);
    }
    const char* radios[] = {"This &one", "Or that", "Disabled"};
    for (int i = 0; i < 3; ++i) {
      HWND radio = Add("Button", radios[i], BS_AUTORADIOBUTTON | DWORD(i == 2) * WS_DISABLED,
                       {146, 96 + 22 * i, 240, 114 + 22 * i});
      // BM_SETCHECK clears no other button of the group, so the first and the last are both
      // checked, one enabled and one disabled.
      SendMessage(radio, BM_SETCHECK, i != 1);
    }
    Add("Button", "Text left", BS_AUTOCHECKBOX | BS_LEFTTEXT, {146, 162, 240, 180});
  }

  void Fields() {
    struct {
      const char *label, *text;
      DWORD style;
    } fields[] = {{"&Name:", "Some text, selected", ES_AUTOHSCROLL},
                  {"Password:", "secret", ES_AUTOHSCROLL | ES_PASSWORD},
                  {"Read only:", "Can be copied", ES_AUTOHSCROLL | ES_READONLY},
                  {"Disabled:", "Nothing to do here", ES_AUTOHSCROLL | WS_DISABLED},
                  {"Number:", "1200", ES_AUTOHSCROLL | ES_RIGHT | ES_NUMBER}};
    int y = 14;
    for (auto& field : fields) {
      // The label takes over only the disabled bit, so it is greyed with its field; the edit
      // styles would mean something else to a Static.
      Add("Static", field.label, (field.style & WS_DISABLED) | SS_CENTERIMAGE, {266, y, 330, y + 21});
      HWND edit = Add("Edit", field.text, field.style, {334, y, 494, y + 21}, WS_EX_CLIENTEDGE);
      if (!focused) focused = edit;
      y += 26;
    }
    Add("Static", "Folder:", SS_CENTERIMAGE, {266, y, 330, y + 21});
    combo = Add("ComboBox", "", CBS_DROPDOWNLIST | WS_VSCROLL, {334, y, 494, y + 120});
    for (const char* text : {"Inbox", "Outbox", "A folder whose name is much too long", "Drafts", "Archive"})
      SendMessage(combo, CB_ADDSTRING, 0, LPARAM(text));
    SendMessage(combo, CB_SETCURSEL, 0);
    y += 27;
    HWND typed = Add("ComboBox", "", CBS_DROPDOWN, {334, y, 410, y + 120});
    SendMessage(typed, CB_ADDSTRING, 0, LPARAM("Typed"));
    SendMessage(typed, CB_SETCURSEL, 0);
    HWND off = Add("ComboBox", "", CBS_DROPDOWNLIST | WS_DISABLED, {416, y, 494, y + 120});
    SendMessage(off, CB_ADDSTRING, 0, LPARAM("Disabled"));
    SendMessage(off, CB_SETCURSEL, 0);
    Add("Edit",
        "Several lines of text, which are broken where the field ends.\r\n\r\nA blank line stands above this one; "
        "more follows below, as the scroll bar shows.\r\n1\r\n2\r\n3",
        ES_MULTILINE | WS_VSCROLL, {506, 14, 746, 92}, WS_EX_CLIENTEDGE);
    Add("Static", "A longer text that explains something is broken into lines between its words, and it wraps again.",
        0, {506, 100, 746, 130});
    Add("Static", "Centred", SS_CENTER, {506, 134, 626, 150});
    Add("Static", "Right, disabled", SS_RIGHT | WS_DISABLED, {626, 134, 746, 150});
    Add("Static", "", SS_ETCHEDHORZ, {506, 156, 746, 158});
    Add("Static", "Sunken", SS_SUNKEN | SS_CENTERIMAGE, {506, 166, 620, 186});
  }

  void Lists() {
    HWND list = Add("ListBox", "", LBS_NOTIFY | WS_VSCROLL, {12, 210, 132, 330}, WS_EX_CLIENTEDGE);
    for (const char* text : {"Alpha", "Beta", "Gamma, a name that is too long", "Delta", "Epsilon", "Zeta", "Eta",
                             "Theta", "Iota", "Kappa", "Lambda"})
      SendMessage(list, LB_ADDSTRING, 0, LPARAM(text));
    // Counted from 0 in the order added, as the list is not sorted: Beta.
    SendMessage(list, LB_SETCURSEL, 1);
    HWND many = Add("ListBox", "", LBS_EXTENDEDSEL | WS_DISABLED, {140, 210, 252, 330}, WS_EX_CLIENTEDGE);
    for (const char* text : {"Disabled", "list"}) SendMessage(many, LB_ADDSTRING, 0, LPARAM(text));

    HWND report = Add("SysListView32", "", LVS_REPORT, {266, 210, 494, 330}, WS_EX_CLIENTEDGE);
    ListView_InsertColumn(report, 0, "Parameter", 90);
    ListView_InsertColumn(report, 1, "Value", 80);
    ListView_InsertColumn(report, 2, "Ping", 50, LVCFMT_RIGHT);
    const char* rows[][3] = {
        {"hostname", "A server with a long name", "42"}, {"map", "dm17", "7"}, {"players", "3", ""}};
    for (int i = 0; i < 3; ++i) {
      // Makes the row with its first column; the other two are set afterwards, as they need a row
      // to belong to.
      ListView_InsertItem(report, i, rows[i][0]);
      for (int column : {1, 2}) ListView_SetItemText(report, i, column, rows[i][column]);
    }
    // The mask limits the change to the selected bit. The message's wparam is the row, 1: "map".
    LVITEM state{.state = LVIS_SELECTED, .state_mask = LVIS_SELECTED};
    SendMessage(report, LVM_SETITEMSTATE, 1, LPARAM(&state));
  }

  void Trees() {
    HWND tree = Add("SysTreeView32", "", TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT, {506, 210, 746, 330},
                    WS_EX_CLIENTEDGE);
    // Returns the new item, so calls can nest: "player" goes under the server that the inner call
    // made.
    auto insert = [&](HTREEITEM parent, const char* text) {
      return TreeView_InsertItem(tree, {.parent = parent, .item = {.text = text}});
    };
    HTREEITEM root = insert(TVI_ROOT, "Games"), first = insert(root, "First game"), other = insert(root, "Second game");
    insert(insert(first, "server.example.com"), "player");
    insert(first, "other.example.com:27015, with more text than there is room for");
    insert(other, "closed");
    insert(TVI_ROOT, "Settings");
    // Only after the children are in, for an item without any does not expand. The server and
    // "Second game" stay closed.
    for (HTREEITEM item : {root, first}) SendMessage(tree, TVM_EXPAND, TVE_EXPAND, item);
    SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, first);
  }

  void Bars() {
    HWND tabs = Add("SysTabControl32", "", 0, {12, 340, 252, 470});
    for (const char* text : {"Game Details", "Game Setup", "More"}) TabCtrl_InsertItem(tabs, 9, text);
    HWND bar = Add("ScrollBar", "", SBS_HORZ, {266, 344, 494, 360});
    // The thumb covers 20 of 101 steps, so it can go up to 81; the upright bar below, with a page
    // of 5, up to 96.
    SetScrollInfo(bar, SB_CTL, {.nMax = 100, .nPage = 20, .nPos = 30});
    Add("ScrollBar", "", SBS_HORZ | WS_DISABLED, {266, 366, 494, 382});
    HWND progress = Add("msctls_progress32", "", 0, {266, 392, 494, 408});
    SendMessage(progress, PBM_SETPOS, 60);
    // Owner-drawn, so the dialog gets WM_DRAWITEM and paints a status bar in its place; disabled,
    // so it takes no clicks.
    Add("Button", "", BS_OWNERDRAW | WS_DISABLED, {266, 430, 700, 450});
    HWND narrow = Add("SysTabControl32", "", 0, {506, 340, 706, 420});
    for (const char* text : {"General", "Servers", "Addresses", "Signature"}) TabCtrl_InsertItem(narrow, 9, text);
    HWND down = Add("ScrollBar", "", SBS_VERT, {716, 340, 732, 470});
    SetScrollInfo(down, SB_CTL, {.nMax = 100, .nPage = 5, .nPos = 90});
  }

  HWND focused = 0, combo = 0;
};

}  // namespace

int AppMain(std::span<const std::string>) {
  Gallery gallery;
  MSG message;
  while (GetMessage(&message)) {
    // Keys for moving between the controls are used up here; dispatching such a message too would
    // act on it twice.
    if (IsDialogMessage(gallery.window, message)) continue;
    TranslateMessage(message);
    DispatchMessage(message);
  }
  return 0;
}
