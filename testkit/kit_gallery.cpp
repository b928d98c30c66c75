// A program with what the mail programs' window kit offers, to look at and to try by hand:
//
//   scripts/picture out/quick/bin/kit_gallery alert -- alert.png
//
// The argument names what is shown first: see kShows.
#include <functional>
#include <map>

#include "platform/display/app_main.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/win_app.h"
#include "platform/window/dialog_table.h"
#include "testkit/name_list.h"
#include "uikit/bars/about_box.h"
#include "uikit/bars/button_bar.h"
#include "uikit/bars/color_dialog.h"
#include "uikit/bars/date_page.h"
#include "uikit/bars/file_icon.h"
#include "uikit/bars/name_dialog.h"
#include "uikit/bars/owner_draw_menu.h"
#include "uikit/bars/path_dialog.h"
#include "uikit/bars/progress_status_bar.h"
#include "uikit/bars/tips.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/dialogs/fault_dialog.h"
#include "uikit/dialogs/list_edit_field.h"
#include "uikit/dialogs/progress_box.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/draw/draw_image.h"
#include "uikit/lists/entry_list_box.h"
#include "uikit/lists/letter_bar.h"
#include "uikit/lists/mouse_options_dialog.h"
#include "uikit/lists/text_view_edit.h"
#include "uikit/lists/track_list_box.h"
#include "uikit/mdi/xproperty_sheet.h"

namespace {

using namespace uikit;

// ---- A dialog with every bound control

const DialogTable kFields{
    100,
    "New mailing list",
    layout::Row{layout::Label{"&Name:"}, layout::Edit{301}},
    layout::Row{layout::Label{"&Server:"}, layout::Combo{302}.Editable()},
    layout::Row{layout::Label{"&Keep for:"}, layout::Edit{303}.Width(6), layout::Label{304, "days"}},
    layout::Row{layout::Label{"&Description:"}, layout::Edit{305}.Lines(4).Width(40)},
    layout::Row{layout::Label{"Address:"}, layout::Edit{306}.ReadOnly()},
    layout::Group{"New messages", layout::Radio{307, "&Announce at once"}, layout::Radio{308, "A&nnounce daily"},
                  layout::Radio{309, "D&on't announce"}},
    layout::Check{310, "S&how in the mail window"},
    layout::Buttons{IDOK, IDCANCEL, ID_HELP},
};

// Tries the bound controls: each member ties itself to the control of kFields with the same
// number, and 100 is the number of that table.
class Fields : public XModalDialog {
 public:
  explicit Fields(HWND owner) : XModalDialog(100, owner) {
    // These texts are set before DoModal makes any window.
    name_.SetText("Birds of the moor");
    days_.SetText("30");
    description_.SetLines({"Sightings, walks, and the yearly count.", "Please keep pictures small."});
    address_.SetText("birds@lists.example.com");
    unit_.SetText("days");
  }

 protected:
  bool OnInitDialog() override {
    // The base class goes first, so that the controls have their windows when the list is filled.
    const bool result = XModalDialog::OnInitDialog();
    for (const char* server : {"news.example.net", "lists.example.com"}) server_.AddRecent(server);
    return result;
  }
  // Names what keeps the dialog from closing: an empty name, or days that aren't a number or
  // exceed 365. The field takes three digits, so 999 can be typed and is refused only here.
  void GetInvalidControl(InvalidField& invalid) override {
    name_.RequireText(invalid, 29248, 27971, name_.GetText());
    days_.RequireNumber(invalid, {.title = 29248, .range_message = 27971, .number_message = 27971, .maximum = 365});
  }
  void OnOK() override {
    // While a field is invalid the dialog stays open.
    if (Validate()) EndDialog(IDOK);
  }

 private:
  XEdit name_{*this, 301, {.limit = 40}};
  XComboBox server_{*this, 302, {.list_limit = 6}};
  XEdit days_{*this, 303, {.limit = 3, .filter = kFilterDigits}};
  XStatic unit_{*this, 304};
  XEdit description_{*this, 305};
  XEdit address_{*this, 306, {.grey_read_only = true}};
  // Bound to the first of three radio buttons; 308 and 309 have no member of their own.
  XRadioButton announce_{*this, 307, 1};
  XCheckBox show_{*this, 310, 1};
};

// ---- Lists that are edited in place

const DialogTable kPeople{
    101,
    "Recipients",
    layout::Row{layout::Label{310, "&To:"}, layout::Edit{301}.Width(44)},
    layout::Row{layout::Label{311, "&Addresses:"}, layout::Edit{302}.Lines(6)},
    layout::Buttons{IDOK, IDCANCEL},
};

// Shows two lists that are edited in place, one that drops down and one with a second column.
class People : public XModalDialog {
 public:
  explicit People(HWND owner) : XModalDialog(101, owner) {}

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // Takes the number of an edit field that the table has already made, and that of its label.
    // Both exist only after the base class's OnInitDialog.
    to_.Create(m_hWnd, 301, {.drop_down = true, .label = 310});
    for (const char* address : {"ann@example.com", "birds@lists.example.com", "warden@example.org"})
      to_.AddEntry(address);
    to_.SelectEntry(0);
    known_.Create(m_hWnd, 302, {.sorted = true, .second_column = 70, .label = 311});
    known_.AddEntry("ann@example.com", "Ann Fletcher");
    known_.AddEntry("warden@example.org", "The warden");
    // Entries count from 0. These two are added in sorted order already, so 1 is the warden.
    known_.SelectEntry(1);
    return result;
  }

 private:
  ListEditField to_, known_;
};

// ---- Long lists

const DialogTable kGroups{
    102,
    "Newsgroup subscription",
    layout::Row{layout::Label{"&Newsgroup:"}, layout::Edit{301}, layout::Button{303, "&Find"},
                layout::Button{304, "Find ne&xt"}},
    layout::Label{305, "A"},
    layout::List{302}.Multiple().Lines(16).Width(64).Style(LBS_OWNERDRAWFIXED),
    layout::Buttons{IDOK, IDCANCEL},
};

// Shows how a list copes with 50,000 names, together with a search field, find buttons and a bar
// of letters.
class Groups : public XModalDialog {
 public:
  explicit Groups(HWND owner) : XModalDialog(102, owner), names_(testkit::ManyNames(50'000)) {}
  const MessageMap& Messages() override {
    // Built at the first call and shared by all dialogs of this class. Messages that aren't listed
    // here fall to the map of XModalDialog.
    static const MessageMap map{XModalDialog::Messages(),
                                {
                                    OnControl(301, EN_CHANGE, &Groups::OnName),
                                    OnCommand(303, &Groups::OnFind),
                                    OnCommand(304, &Groups::OnFindNext),
                                    OnUpdate(303, &Groups::OnUpdateFind),
                                    OnUpdate(304, &Groups::OnUpdateFindNext),
                                }};
    return map;
  }

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    // Puts the letter bar in the place of the label 305.
    letters_.Attach(305, m_hWnd);
    // The list needs the dialog, the field to search by and a flag to work with, all of which are
    // members here and live as long as it does.
    list_.SetEditField(this, &name_, &found_);
    list_.AttachList();
    // The names stay in names_, and the list is only given a pointer to them.
    list_.SetModel(&names_);
    // Comes last, so that the find buttons start in the state that fits the finished list.
    UpdateDialogControls(*this, false);
    return result;
  }

 private:
  // The handlers hold no logic of their own: the list does the searching and also decides when the
  // two buttons can be used.
  void OnName() { list_.OnEditChange(); }
  void OnFind() { list_.FindFirst(); }
  void OnFindNext() { list_.FindNext(); }
  void OnUpdateFind(CCmdUI& ui) { list_.OnUpdateFind(ui); }
  void OnUpdateFindNext(CCmdUI& ui) { list_.OnUpdateFindNext(ui); }

  // Declared before the list and therefore destroyed after it. For the same reason the letter bar,
  // which refers to the list, comes after it.
  testkit::NameList names_;
  XEdit name_{*this, 301};
  EntryListBox list_{*this, 302};
  LetterBar letters_{list_};
  bool found_ = false;
};

// ---- Short ones, and a text to read

const DialogTable kLists{
    103,
    "Folders",
    layout::Row{layout::Column{layout::Label{"&Show in the mail window:"},
                               layout::List{301}.Lines(7).Width(30).Style(LBS_OWNERDRAWFIXED)},
                layout::Column{layout::Label{"&Address books:"},
                               layout::List{302}.Multiple().Lines(7).Width(40).Style(LBS_OWNERDRAWFIXED)}},
    layout::Label{"Hints and tips:"},
    layout::Edit{303}.Lines(7).Width(72),
    layout::Buttons{IDOK, IDCANCEL},
};

// Adjacent literals are joined without anything between them, so each piece has to bring the space
// at its end.
constexpr char kTip[] =
    "<h3>Sort your letters by themselves</h3><p>A <b>rule</b> looks at each letter that arrives and puts it where you "
    "want it. Begin with one for every mailing list that you read, so that the in tray is left for letters to "
    "<i>you</i>.</p><ul><li>Open a letter of the list.<li>Choose <b>New rule</b> from the Letter menu.<li>Choose a "
    "box, or type the name of a new one.</ul><p>Rules are tried from top to bottom. The first one that suits the "
    "letter "
    "decides, unless it says that others may follow. You can change their order with the arrows beside the list, and "
    "try them out on letters that came long ago.</p>";

// Shows a list with marks, a list with columns and a formatted text to read.
class Lists : public XModalDialog {
 public:
  explicit Lists(HWND owner) : XModalDialog(103, owner) {}

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    unsigned value = 0;
    for (const char* name : {"In tray", "Out tray", "Sent letters", "Birds of the moor", "Waste basket"}) {
      // Counts from 1 to 5, so the last argument alternates: 1, 0, 1, 0, 1.
      value++;
      folders_.AddItem(name, value, value % 2);
    }
    // Counts from 0, so this selects the fourth row.
    folders_.SetCurSel(3);
    // Two stops for three columns: each row below has two tabs.
    const int stops[] = {90, 150};
    books_.tab_stops().Set(stops, false);
    bool failed;
    for (const char* row : {"Friends\t42\tann@example.com", "The walking club and its guests\t118\tclub@example.org",
                            "Wardens\t7\twardens@moor.example.net"})
      books_.AddAndSelect(m_hWnd, row, 0, &failed);
    return result;
  }

 private:
  TrackListBox folders_{*this, 301};
  XListBox books_{*this, 302, {.multiple = true}};
  TextViewEdit tip_{*this, 303, kTip};
};

// ---- Bars

const DialogTable kReaderButtons{
    1283,
    "",
    {.height = 28},
    layout::Button{1300, "Address\nbook"}.At(1, 3, 43, 22),
    layout::Button{1150, "Move to\nIn Tray"}.At(47, 3, 43, 22),
    layout::Button{1151, "Move to\nPending"}.At(93, 3, 43, 22),
    layout::Button{1152, "Forward\nMessage"}.At(139, 3, 43, 22),
    layout::Button{1142, "Reply"}.At(185, 3, 43, 22),
    layout::Button{1154, "Delete\nMessage"}.At(231, 3, 43, 22),
};
// Previous and Next share one column: the first reaches from 1 to 14, where the second begins. The
// wide buttons stand 46 apart with a width of 43, the two narrow fields 29 apart with 26.
const DialogTable kStandButtons{
    1281,
    "",
    {.height = 28},
    layout::Button{1043, "Redisplay\nnewsgroup"}.At(1, 3, 43, 22),
    layout::Button{1120, "Previous"}.At(47, 1, 43, 13),
    layout::Button{1121, "Next"}.At(47, 14, 43, 13),
    layout::Button{1122, "Next\nunread"}.At(93, 3, 43, 22),
    layout::Custom{1105, "1853"}.At(139, 3, 26, 16),
    layout::Custom{1106, "1854"}.At(168, 3, 26, 16),
    layout::Button{1107, "Keep"}.At(197, 3, 43, 22),
};

// A frame with a button bar and a summary bar at the top, and a status bar at the bottom. Most
// commands only write their number into the status bar, so that one can see what a click sends.
class BarFrame : public CFrameWnd {
 public:
  const MessageMap& Messages() override {
    // The range 1100 to 1200 takes most buttons of both tables and the entries of the people menu.
    // Number 2542 comes from the hot spot; it is given as a range of one because OnSome wants to
    // be told the number.
    static const MessageMap map{CFrameWnd::Messages(),
                                {
                                    On(WM_MEASUREITEM, &BarFrame::OnMeasureItem),
                                    On(WM_DRAWITEM, &BarFrame::OnDrawItem),
                                    OnCommandRange(1100, 1200, &BarFrame::OnSome),
                                    OnCommand(1300, &BarFrame::OnPeople),
                                    OnCommandRange(2542, 2542, &BarFrame::OnSome),
                                    OnUpdate(1151, &BarFrame::OnUpdateNever),
                                }};
    return map;
  }
  // Needs the frame's window, so Create must come first.
  void ShowBars() {
    // Both tables go into one bar, and Activate picks the one to be seen.
    constexpr unsigned kTables[] = {1283, 1281};
    buttons_.Create(*this, kTables);
    summary_.Create(m_hWnd, 5, CBRS_TOP, 0xE810);
    // Makes the combo box's window, so the names can only be added after it.
    summary_.AddComboBox(owner_, CBS_DROPDOWNLIST, 2540);
    for (const char* name : {"Ann Fletcher", "The warden", "Everyone"}) owner_.AddString(name);
    owner_.SetCurSel(0);
    summary_.SetPane(0, SBPS_NOBORDERS, {"&Owner:"});
    // Comes after the names, so that the box already has its text when the pane is fitted to it.
    summary_.SizePaneToText(1, owner_);
    summary_.SetPane(2, SBPS_NORMAL, {"12 messages", "10000 messages"});
    summary_.SetPane(3, SBPS_STRETCH, {"Tags: birds, moor"});
    summary_.SetPane(4, SBPS_NORMAL, {"Some tags..."});
    tags_.Enable(true);
    // Lays the hot spot over pane 4, the one with "Some tags...".
    summary_.AddItem(tags_, 4, 65465);
    status_.Create(m_hWnd, 3, CBRS_BOTTOM, AFX_IDW_STATUS_BAR);
    status_.SetPane(0, SBPS_STRETCH | SBPS_NOBORDERS, {"Ready"});
    status_.SetPane(1, SBPS_NORMAL, {"3 unread", "100 unread"});
    status_.SetPane(2, SBPS_CENTER, {"off line", "connected"});
    // Places the bars once all of them exist.
    RecalcLayout();
    buttons_.Activate(1283);
  }
  ButtonBar& buttons() { return buttons_; }

 private:
  // Windows sends these two messages to the menu's owner, not to the menu, so the frame passes
  // them on.
  void OnMeasureItem(UINT, MEASUREITEMSTRUCT& item) { people_.MeasureItem(item); }
  void OnDrawItem(UINT, DRAWITEMSTRUCT& item) { people_.DrawItem(item); }
  // Replaces "Ready" or the number of the command before.
  void OnSome(UINT id) { status_.SetPaneText(0, "Command " + std::to_string(id)); }
  void OnPeople() {
    // The menu is filled when it is first opened. Without this test its entries would be added
    // again each time.
    if (!GetMenuItemCount(people_)) {
      people_.AppendItem(1160, "Ann Fletcher");
      people_.AppendItem(1161, "The birdwatchers of the moor");
      // Greyed, so it can't be chosen; the other two arrive as commands 1160 and 1161 in OnSome.
      people_.AppendItem(1162, "The warden", MF_GRAYED);
    }
    // The menu wants a point on the screen, so the one in the frame is converted.
    TrackPopupMenu(people_, TPM_LEFTALIGN, ClientToScreen({4, 60}), m_hWnd);
  }
  // Keeps "Move to Pending" disabled, to show how such a button looks.
  void OnUpdateNever(CCmdUI& ui) { ui.Enable(false); }

  ButtonBar buttons_;
  ProgressStatusBar summary_, status_;
  CComboBox owner_;
  HotSpot tags_{2542};
  OwnerDrawMenu people_;
};

// The frame must go on living after this function returns, so it is made with `new`. It is shown
// last, when its bars are complete and the wanted buttons are active.
void ShowBars(unsigned buttons) {
  auto* frame = new BarFrame;
  frame->Create({.name = "Bars", .style = WS_OVERLAPPEDWINDOW, .x = 140, .y = 120, .cx = 680, .cy = 320});
  frame->ShowBars();
  frame->buttons().Activate(buttons);
  frame->ShowWindow(SW_SHOW);
}

// ---- Dialogs with settings

ProfileFile& Settings() {
  // Opened at first use and then shared by all shows that keep settings.
  static ProfileFile settings(GetConfigFolder() + "/gallery.ini");
  return settings;
}

// A property page around the kit's date page, made from that page's own dialog.
class DatesSentPage : public XPropertyPage {
 public:
  explicit DatesSentPage(CPropertySheet& sheet) : XPropertyPage(sheet, DatePage::kDialog) {}
  bool OnCmdMsg(const Command& command) override {
    // The date page is asked first, and the property page gets only what that one doesn't handle.
    return dates_.OnCmdMsg(command) || XPropertyPage::OnCmdMsg(command);
  }

 private:
  DatePage dates_{*this, {}};
};

void ChooseDates(HWND frame) {
  // The page refers to the sheet, so the sheet is declared first and destroyed last. Both stay
  // alive until DoModal returns.
  XPropertySheet sheet("Mailbox time and date format", frame);
  DatesSentPage sent(sheet);
  sheet.AddPage(&sent);
  sheet.DoModal();
}

void ChooseListColors(HWND frame) {
  // The entries point to these two colors. Being static, they keep what was chosen until the
  // program ends.
  static COLORREF read = RGB(0, 0, 0), unread = RGB(160, 0, 0);
  const ColorEntry entries[] = {{65466, 65461, &read}, {65465, 0, &unread}};
  int chosen = 1;
  ChooseColors(frame, Settings(), "lists", entries, chosen);
}

void ShowFileIcons(HWND frame) {
  // Does any outstanding painting now; otherwise it would come later and wipe out the icons.
  UpdateWindow(frame);
  // Draws straight into the window and not in answer to a paint message, so the icons are gone
  // when the frame is next painted.
  const HDC dc = GetDC(frame);
  FillSolidRect(dc, GetClientRect(frame), GetSysColor(COLOR_BTNFACE));
  int x = 20;
  // Icons stand 40 pixels apart, at 20, 60, 100 and so on. This program's own follows the last one
  // found, so there is one to see even if the folder is empty.
  for (const FoundFile& file : FindFiles("/tmp/programs/*.exe")) {
    LoadFileIcon("/tmp/programs/" + file.name).Draw(dc, x, 20);
    x += 40;
  }
  LoadFileIcon(GetModuleFileName()).Draw(dc, x, 20);
  ReleaseDC(frame, dc);
}

// ---- What can be shown

void ShowLongAlert(HWND frame) {
  AlertRequest request("These messages couldn't be sent, because their recipients are unknown to the server:");
  request.AppendBlankLine();
  for (const char* name : {"ann@example.com", "the birdwatchers of the moor <birds@lists.example.com>",
                           "somebody.with.a.long.name@mail.example.org"})
    request.Append(name, kAlertBlock);
  request.AppendBlankLine();
  request.Append("They are kept in the out tray. Their text is also stored in the file");
  request.Append("/home/ann/letters/a folder with a rather long name/another one/unsent letters.txt", kAlertPath);
  request.AppendBlankLine();
  request.Append("Do you want to correct the addresses now?");
  // The answer isn't used, as with the other alerts here.
  AlertBoxText(frame, MB_YESNOCANCEL | MB_ICONEXCLAMATION, "Sending", request);
}

void ShowChoice(HWND frame) {
  // MB_DEFBUTTON3 makes the third button, "Choose another", the default.
  AlertChoiceText(frame, MB_ICONQUESTION | MB_DEFBUTTON3, true, "Save a file",
                  "letters.txt already exists.\n\nDo you want to overwrite this file, append to it, or choose another?",
                  {"&Overwrite\nfile", "&Append", "&Choose\nanother"});
}

// Pretends to work for about 30 seconds, in 300 steps of 100 ms. With `progress` the box is told
// of each step, otherwise it is only asked whether the user has cancelled; true from either one
// ends the loop early.
void Work(HWND frame, bool progress) {
  ProgressBox box(frame, 0, "Import", "Reading the mail folders", 0);
  // The first number matches the 300 rounds of the loop, so the display is full when the work
  // ends.
  if (progress) box.SetTotal(300, 65400);
  for (int i = 0; i < 300 && !(progress ? box.Step() : box.IsCancelled()); i++) Sleep(100);
}

// Draws each picture that the kit has in two ways, with its number below, to find a number by eye.
void ShowGlyphs(HWND frame) {
  const HDC dc = GetDC(frame);
  FillSolidRect(dc, GetClientRect(frame), GetSysColor(COLOR_WINDOW));
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  int count = 0;
  for (unsigned id = 0; id < 8000; id++) {
    const DrawImage glyph(id);
    // Most numbers may have no picture. `count` grows only for those that do, so the grid has no
    // gaps.
    if (!glyph) continue;
    // Twelve to a row: number 14, counted from 0, is in column 2 of row 1, at x = 10 + 2 * 64 =
    // 138 and y = 10 + 44 = 54.
    const int x = 10 + count % 12 * 64, y = 10 + count / 12 * 44;
    glyph.Draw(dc, x, y);
    glyph.Draw(dc, x + 30, y, true);
    TextOut(dc, x, y + 18, std::to_string(id));
    count++;
  }
  // Lies just beyond the loop's range and is drawn by itself in the lower right corner.
  DrawImage(8000).DrawInRect(dc, GetClientRect(frame), kAlignRight | kAlignBottom);
  ReleaseDC(frame, dc);
}

// The map sorts its names, and the place of a name in that order gives its menu command. A new
// entry therefore shifts the commands after it, which does no harm as long as the menu is built
// from this same map.
const std::map<std::string, std::function<void(HWND)>> kShows{
    {"about", [](HWND frame) { AboutBox(AboutBox::kDialog, frame, "Larkmoor 'Offline' Program").DoModal(); }},
    {"bars", [](HWND) { ShowBars(1283); }},
    {"bars-news", [](HWND) { ShowBars(1281); }},
    {"colors", ChooseListColors},
    {"dates", ChooseDates},
    {"file-icons", ShowFileIcons},
    {"folder",
     [](HWND frame) {
       // Only a start for the dialog; the chosen path is dropped.
       std::string path = "/usr";
       ChoosePath(frame, path);
     }},
    {"name", [](HWND frame) { NameDialog(frame).DoModal(); }},
    {"tips", [](HWND frame) { Tips(Settings(), "LARKTIPS.RVN").ShowTipsDialog(frame); }},
    {"alert", [](HWND frame) { AlertAsk(frame, "Delete", "Do you really want to delete the 12 selected messages?"); }},
    {"alert-long", ShowLongAlert},
    {"alert-choice", ShowChoice},
    {"fault",
     [](HWND) {
       AskForFaultComments("protection fault at 0004:0012AB34 of larkmoor", "/home/ann/larkmoor/fault.txt");
     }},
    {"fields", [](HWND frame) { Fields(frame).DoModal(); }},
    {"busy", [](HWND frame) { Work(frame, false); }},
    {"glyphs", ShowGlyphs},
    {"groups", [](HWND frame) { Groups(frame).DoModal(); }},
    {"lists", [](HWND frame) { Lists(frame).DoModal(); }},
    {"mouse-options", [](HWND frame) { MouseOptionsDialog(frame).DoModal(); }},
    {"list-fields", [](HWND frame) { People(frame).DoModal(); }},
    {"progress", [](HWND frame) { Work(frame, true); }},
};

// The main window. Its menu has one command for each entry of kShows.
class Frame : public CFrameWnd {
 public:
  const MessageMap& Messages() override {
    // Takes the commands 1000 to 1099, so kShows has room for 100 entries.
    static const MessageMap map{CFrameWnd::Messages(), {OnCommandRange(kFirst, kFirst + 99, &Frame::OnShow)}};
    return map;
  }
  // Steps to the entry by its place: 1000 is "about", 1001 "alert", 1002 "alert-choice". The
  // number must belong to an entry, since nothing here checks for the end of the map.
  void OnShow(UINT id) { std::next(kShows.begin(), int(id - kFirst))->second(m_hWnd); }

  static constexpr unsigned kFirst = 1000;
};

// Builds the menu from kShows, opens the main window and starts with the show that was named on
// the command line.
class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new Frame;
    m_pMainWnd = frame;
    HMENU bar = CreateMenu(), menu = CreatePopupMenu();
    // Counts in the order of the map, just as OnShow counts back.
    unsigned id = Frame::kFirst;
    for (const auto& [name, show] : kShows) {
      AppendMenu(menu, MF_STRING, id, name);
      // An unknown name matches nothing, so first_ stays 0 and only the window appears.
      if (!m_arguments.empty() && name == m_arguments[0]) first_ = id;
      id++;
    }
    AppendMenu(bar, MF_STRING, menu, "&Show");
    if (!frame->Create(
            {.name = "Window kit", .style = WS_OVERLAPPEDWINDOW, .x = 100, .y = 60, .cx = 800, .cy = 560, .menu = bar}))
      return false;
    StartAlertThread();
    // Needs the frame's window, so it comes after Create.
    SetDefaultAlertOwner(*frame);
    frame->ShowWindow(SW_SHOW);
    // Posted and not called, so that the show begins in the message loop. A modal dialog called
    // here would hold up InitInstance until it was closed.
    if (first_) frame->PostMessage(WM_COMMAND, first_);
    return true;
  }
  int ExitInstance() override {
    // Ends what InitInstance started, before the base class cleans up.
    StopAlertThread();
    return CWinApp::ExitInstance();
  }

 private:
  CoreWindows core_windows_{MailProgram::kLarkmoor};
  // The command to begin with. 0 means none, which can't be mistaken for a command because those
  // begin at 1000.
  unsigned first_ = 0;
};

}  // namespace

int AppMain(std::span<const std::string> arguments) { return Gallery().Main(arguments); }
