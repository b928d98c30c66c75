// A small program with everything that the mail programs' window kit offers, to look at and to try by hand:
//
//   scripts/picture out/quick/bin/kit_gallery wizard -- wizard.png
//
// The argument names the menu command that it begins with: see kMenus.
#include "platform/dialogs/dialog_table.h"
#include "platform/display/app_main.h"
#include "platform/frame/win_app.h"
#include "platform/menus/accelerators.h"
#include "samples/gallery/kit_gallery_dialogs.h"
#include "testkit/letter_list.h"
#include "uikit/bars/button_bar.h"
#include "uikit/bars/progress_status_bar.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/draw/draw_image.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"
#include "uikit/settings/strings.h"
#include "uikit/views/styled_layout.h"
#include "uikit/views/xmdi_document.h"
#include "uikit/views/xmdi_view.h"

namespace gallery {
namespace {

using namespace uikit;

// The ids of a person and of a dialog are ranges that MainFrame's message map catches whole: 1100
// to 1199 and 1200 to 1279. The two button rows lie above them, at 1281 and 1283, so a new id must
// stay out of both ranges.
enum : unsigned {
  kNewList = 1000,
  kNewText,
  kNewGlyphs,
  kClose,
  kExit,
  kPeople,
  kFirstPerson = 1100,
  kFirstDialog = 1200,
  kListButtons = 1283,
  kTextButtons = 1281,
};

// ---- Menus

struct Item {
  const char* name;  // as an argument
  const char* text;  // null: a separator
  // Ignored when `show` is set, since ForEachItem then hands out a number of its own.
  unsigned command = 0;
  void (*show)(HWND frame) = nullptr;  // in place of a command
};
// With a null name it can't be picked by an argument, and with a null text MakeMenuBar turns it
// into a separator.
constexpr Item kLine{nullptr, nullptr};
struct Menu {
  const char* title;
  std::vector<Item> items;
};
// The order matters, because items with a `show` function are numbered from kFirstDialog as they
// come: "save" gets 1200, "wizard" 1201 and "about" 1221. Moving an item changes its number, which
// does no harm as long as nothing else stores it.
const std::vector<Menu> kMenus{
    {"&File",
     {{"list", "New &list of letters\tCtrl+N", kNewList},
      {"text", "New &text\tCtrl+T", kNewText},
      {"glyphs", "&Pictures", kNewGlyphs},
      {"close", "&Close\tCtrl+F4", kClose},
      kLine,
      {"save", "&Save as...", 0, ShowSave},
      {"print", "P&rint...\tCtrl+P", ID_FILE_PRINT},
      {"preview", "Print pre&view", ID_FILE_PRINT_PREVIEW},
      kLine,
      {"exit", "E&xit", kExit}}},
    {"&Dialogs",
     {{"wizard", "&Set up a mail box...", 0, ShowWizard},
      {"sheet", "Mail box &options...", 0, ShowSheet},
      {"fields", "&New mailing list...", 0, ShowFields},
      {"groups", "Newsgroup s&ubscription...", 0, ShowGroups},
      {"people", "&Recipients...", 0, ShowPeople},
      {"lists", "&Folders and address books...", 0, ShowLists},
      kLine,
      {"dates", "&Dates...", 0, ShowDates},
      {"colors", "&Colours...", 0, ShowColors},
      {"mouse-options", "&Mouse...", 0, ShowMouseOptions},
      {"folder", "F&older...", 0, ShowFolder},
      {"name", "Full n&ame...", 0, ShowName}}},
    {"&Alerts",
     {{"alert", "A &question", 0, ShowAlert},
      {"alert-long", "A &long one", 0, ShowLongAlert},
      {"alert-choice", "Buttons of its &own", 0, ShowAlertChoice},
      {"alert-two", "&Two at once, from two threads", 0, ShowTwoAlerts},
      {"alert-late", "One while you are &elsewhere", 0, ShowLateAlert},
      {"fault", "After a &fault", 0, ShowFault},
      kLine,
      {"busy", "&Busy", 0, ShowBusy},
      {"progress", "&Progress", 0, ShowProgress}}},
    {"&Window",
     {{"cascade", "&Cascade", ID_WINDOW_CASCADE},
      {"tile", "&Tile", ID_WINDOW_TILE_HORZ},
      {"arrange", "&Arrange icons", ID_WINDOW_ARRANGE},
      {"line-up", "&Line up icons", ID_LINE_UP_ICONS},
      {"minimize", "&Minimize all", ID_MINIMIZE_ALL}}},
    {"&Help", {{"tips", "&Hints and tips...", 0, ShowTips}, {"about", "&About...", 0, ShowAbout}}},
};
// What follows the tab in a menu text is only for show. A key works through this table, so a new
// shortcut has to be entered in both places.
const Accelerators kKeys{1006, {{"Ctrl+N", kNewList}, {"Ctrl+T", kNewText}, {"Ctrl+P", ID_FILE_PRINT}}};

// Calls `visit` with each item and its command.
template <class Visit>
void ForEachItem(Visit visit) {
  // Starts afresh at each call and runs on across the menus. This is why the menu bar, OnDialog
  // and the argument at the start agree on an item's number without storing it anywhere.
  unsigned dialog = kFirstDialog;
  for (const Menu& menu : kMenus)
    for (const Item& item : menu.items) visit(menu, item, item.show ? dialog++ : item.command);
}

HMENU MakeMenuBar() {
  const HMENU bar = CreateMenu();
  HMENU popup = nullptr;
  // The menu of the item before. ForEachItem passes references into kMenus, so comparing addresses
  // is enough to see where a new menu begins.
  const Menu* last = nullptr;
  ForEachItem([&](const Menu& menu, const Item& item, unsigned command) {
    // The popup is made and hung into the bar before its first item is added. A menu without items
    // is never visited and so wouldn't appear at all.
    if (last != &menu) AppendMenu(bar, MF_STRING, popup = CreatePopupMenu(), menu.title);
    last = &menu;
    if (item.text)
      AppendMenu(popup, MF_STRING, command, item.text);
    else
      AppendMenu(popup, MF_SEPARATOR);
  });
  return bar;
}

// ---- Views

class TextView : public LScrollView {
 public:
  // Only sets the text. The lines are broken in OnViewSized, as the width isn't known yet.
  TextView() {
    layout_.SetText(
        "<h2>Welcome to the moor</h2>This text is <b>laid out</b> anew whenever the window changes its width. It knows "
        "<i>italics</i>, <u>lines</u> and <a href=\"http://www.example.com/\">links that are "
        "never "
        "broken</a>.<ul><li>A list item that is long enough to go on in a second line, below its own text and not "
        "below "
        "the mark.<li>Another one</ul><ol><li>First, open the box.<li>Then read what is in it, and take your time with "
        "that, since there may be quite a lot of it.</ol><p align=center>In the middle<p align=right>And at the right");
  }
  // The new height depends on the new width, so the text is laid out first and the scroll range
  // follows from the result. The horizontal extent is given as 0.
  void OnViewSized(UINT, SIZE size) override { SetScrollSizes({0, LayOut(size.cx)}); }

 protected:
  void DrawContent(PaintContext& context) override {
    for (const LayoutLine& line : layout_.lines()) {
      // Skips lines that lie wholly outside the part to be drawn. Edges that merely touch count as
      // outside: with bounds from 34 on, a line from 20 to 34 is left out.
      if (line.top >= context.bounds.bottom || line.bottom <= context.bounds.top) continue;
      context.SelectObject(line.font->font);
      context.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
      // Text stands on the lower edge of its line, so that small and large fonts can share one. In
      // a line from 0 to 30, a font 16 high is drawn at 14.
      context.TextOut(line.x, line.bottom - line.font->line_height, line.text);
    }
  }

 private:
  // Breaks the text for this width and returns the height that results. DrawContent uses the lines
  // that this leaves behind, so it must have run before anything is drawn.
  int LayOut(int width) {
    DrawContext context = GetDrawContext();
    layout_.LayoutText(context.dc(), GetStockObject(SYSTEM_FONT), width);
    return layout_.Height();
  }
  StyledLayout layout_;
};

// Every glyph, as it is and greyed, and the programs' icons.
class Glyphs : public XMDIView {
 public:
  void OnDraw(HDC dc) override {
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetBkMode(dc, TRANSPARENT);
    // At least one column, since a very narrow window would otherwise give 0 and the divisions
    // below would fail. A width of 650 gives (650 - 10) / 64 = 10 columns.
    const int columns = std::max(1, int(GetClientRect().right - 10) / 64);
    int count = 0;
    // Tries each number and passes over those without a picture. Only pictures that exist raise
    // `count`, so the grid has no gaps.
    for (unsigned id = 0; id < 8000; id++) {
      const DrawImage glyph(id);
      if (!glyph) continue;
      // With 10 columns, the picture with count 13 goes to column 3 of row 1: x = 10 + 3 * 64 =
      // 202, y = 10 + 44 = 54.
      const int x = 10 + count % columns * 64, y = 10 + count / columns * 44;
      glyph.Draw(dc, x, y);
      glyph.Draw(dc, x + 30, y, true);
      TextOut(dc, x, y + 18, std::to_string(id));
      count++;
    }
    // The loop ends before 8000, so this one isn't in the grid. It is drawn last, over whatever
    // the grid has put into that corner.
    DrawImage(8000).DrawInRect(dc, GetClientRect(), kAlignRight | kAlignBottom);
  }
};

// ---- Windows

const DialogTable kListButtonRow{
    kListButtons,
    "",
    {.height = 28},
    layout::Button{kPeople, "Address\nbook"}.At(1, 3, 43, 22),
    layout::Button{kNewList, "New\nlist"}.At(47, 3, 43, 22),
    layout::Button{ID_FILE_PRINT_PREVIEW, "Print\npreview"}.At(93, 3, 43, 22),
    layout::Button{ID_FILE_PRINT, "Print"}.At(139, 3, 43, 22),
};
// The ids are those of the menu commands, so no handlers are needed for the buttons alone. "New
// text" and "Pictures" are 13 high and stand one above the other, at 1 and 14, in the place of one
// tall button.
const DialogTable kTextButtonRow{
    kTextButtons,
    "",
    {.height = 28},
    layout::Button{kNewList, "New\nlist"}.At(1, 3, 43, 22),
    layout::Button{kNewText, "New text"}.At(47, 1, 43, 13),
    layout::Button{kNewGlyphs, "Pictures"}.At(47, 14, 43, 13),
    layout::Custom{ID_WINDOW_CASCADE, "1853"}.At(93, 3, 26, 16),
    layout::Custom{ID_WINDOW_TILE_HORZ, "1854"}.At(122, 3, 26, 16),
};

class MainFrame : public XMDIFrameWnd {
 public:
  // The frame keeps a pointer, which holds because kKeys lives as long as the program.
  MainFrame() { m_pAccelTable = &kKeys; }
  const MessageMap& Messages() override {
    static const MessageMap map{XMDIFrameWnd::Messages(),
                                {
                                    OnCommand(kNewList, &MainFrame::OnNewList),
                                    OnCommand(kNewText, &MainFrame::OnNewText),
                                    OnCommand(kNewGlyphs, &MainFrame::OnNewGlyphs),
                                    OnCommand(kClose, &MainFrame::OnCloseChild),
                                    OnCommand(kExit, &MainFrame::OnExit),
                                    OnCommand(kPeople, &MainFrame::OnPeople),
                                    OnUpdate(kClose, &MainFrame::OnUpdateClose),
                                    OnCommandRange(kFirstPerson, kFirstPerson + 99, &MainFrame::OnPerson),
                                    OnCommandRange(kFirstDialog, kFirstDialog + 79, &MainFrame::OnDialog),
                                }};
    return map;
  }
  // Needs the frame's window as a parent for the bars, so it is called after Create. The layout is
  // computed anew once both bars exist.
  void MakeBars() {
    constexpr unsigned kRows[] = {kListButtons, kTextButtons};
    buttons_.Create(*this, kRows);
    status_.Create(m_hWnd, 3, CBRS_BOTTOM, AFX_IDW_STATUS_BAR);
    status_.SetPane(0, SBPS_STRETCH | SBPS_NOBORDERS, {"Ready"});
    status_.SetPane(1, SBPS_NORMAL, {"3 unread", "100 unread"});
    status_.SetPane(2, SBPS_CENTER, {"off line", "connected"});
    RecalcLayout();
    AppendMenu(people_, MF_STRING, kFirstPerson, "Ann Fletcher");
    AppendMenu(people_, MF_STRING, kFirstPerson + 1, "The birdwatchers of the moor");
    // Greyed, so it can't be chosen. OnPerson relies on this when it takes each id but the first
    // for the birdwatchers.
    AppendMenu(people_, MF_GRAYED, kFirstPerson + 2, "The warden");
  }
  void ShowButtons(unsigned row) { buttons_.Activate(row); }

  template <class View>
  XMDIChildWnd* Open(const std::string& title, unsigned buttons, bool summary = false);

 private:
  // The count is raised before use, so the first title is "Letters 1". It never goes down: the
  // number of a closed window isn't given again.
  void OnNewList() { Open<testkit::LetterList>("Letters " + std::to_string(++lists_), kListButtons, true); }
  void OnNewText() { Open<TextView>("Welcome", kTextButtons); }
  void OnNewGlyphs() { Open<Glyphs>("Pictures", kTextButtons); }
  // Needs an active child, and OnUpdateClose enables the command only while there is one. The
  // message is posted, so the child closes after this handler has returned.
  void OnCloseChild() { MDIGetActive()->PostMessage(WM_CLOSE); }
  void OnUpdateClose(CCmdUI& ui) { ui.Enable(MDIGetActive()); }
  void OnExit() { PostMessage(WM_CLOSE); }
  void OnPeople() {
    // Screen coordinates, as TrackPopupMenu wants them. The menu opens right below the button bar.
    const RECT bar = buttons_.GetWindowRect();
    TrackPopupMenu(people_, TPM_LEFTALIGN, {bar.left + 4, bar.bottom}, m_hWnd);
  }
  void OnPerson(UINT id) { status_.SetPaneText(0, id == kFirstPerson ? "To Ann Fletcher" : "To the birdwatchers"); }
  // Finds the item again by counting as MakeMenuBar did, then calls its function with the frame as
  // owner.
  void OnDialog(UINT id) {
    ForEachItem([&](const Menu&, const Item& item, unsigned command) {
      if (command == id && item.show) item.show(m_hWnd);
    });
  }

  ButtonBar buttons_;
  PaneStatusBar status_;
  HMENU people_ = CreatePopupMenu();
  int lists_ = 0;
};

// A document's window. Lists have a bar with a summary at the upper edge.
class DocumentWindow : public XMDIChildWnd {
 public:
  DocumentWindow(unsigned buttons, bool summary) : buttons_(buttons), has_summary_(summary) {}
  const MessageMap& Messages() override {
    static const MessageMap map{XMDIChildWnd::Messages(), {On(WM_CREATE, &DocumentWindow::OnCreate)}};
    return map;
  }
  // When the user goes from one document to another, the one that is left does nothing, as the
  // other will show its own row. Only when no document follows does the one that is left switch to
  // row 0.
  void OnMDIActivate(bool activate, HWND activated, HWND deactivated) override {
    XMDIChildWnd::OnMDIActivate(activate, activated, deactivated);
    if (activate || !activated) static_cast<MainFrame*>(GetMDIFrame())->ShowButtons(activate ? buttons_ : 0);
  }

 protected:
  // The summary is a child of this window, so it can't be made in the constructor. During
  // WM_CREATE the handle exists.
  int OnCreate(CREATESTRUCT& window) {
    if (has_summary_) MakeSummary();
    return XMDIChildWnd::OnCreate(window);
  }

 private:
  void MakeSummary() {
    summary_.Create(m_hWnd, 5, CBRS_TOP, 0xE805);
    summary_.AddComboBox(owner_, CBS_DROPDOWNLIST, 2540);
    for (const char* name : {"Ann Fletcher", "The warden", "Everyone"}) owner_.AddString(name);
    owner_.SetCurSel(0);
    summary_.SetPane(0, SBPS_NOBORDERS, {"&Owner:"});
    // The names are already in the box here, and one is chosen, before the pane takes its size
    // from it.
    summary_.SizePaneToText(1, owner_);
    summary_.SetPane(2, SBPS_NORMAL, {"50000 letters"});
    summary_.SetPane(3, SBPS_STRETCH, {"Tags: birds, moor"});
    summary_.SetPane(4, SBPS_NORMAL, {"Address book"});
    people_.Enable(true);
    summary_.AddItem(people_, 4, text::kFullNameTitle);
    people_.SetText("Address book");
  }

  const unsigned buttons_;
  const bool has_summary_;
  ProgressStatusBar summary_;
  CComboBox owner_;
  HotSpot people_{kPeople};
};

// Defined down here because it creates a DocumentWindow, which must be complete by then. The
// template object lasts only for this call, and the functions in it hold copies of the arguments.
// The title is set before the first update of the view.
template <class View>
XMDIChildWnd* MainFrame::Open(const std::string& title, unsigned buttons, bool summary) {
  auto* document = new XMDIDocument;
  CMultiDocTemplate kind(
      1, {nullptr, [=] { return new DocumentWindow(buttons, summary); }, []() -> CView* { return new View; }});
  CFrameWnd* child = kind.CreateNewFrame(document);
  document->SetTitle(title);
  kind.InitialUpdateFrame(child, document);
  // Holds because the function given to the template makes a DocumentWindow.
  return static_cast<XMDIChildWnd*>(child);
}

class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new MainFrame;
    m_pMainWnd = frame;
    if (!frame->Create({.name = "Window kit",
                        .style = WS_OVERLAPPEDWINDOW,
                        .x = 60,
                        .y = 40,
                        .cx = 960,
                        .cy = 700,
                        .menu = MakeMenuBar()}))
      return false;
    frame->MakeBars();
    StartAlertThread();
    SetDefaultAlertOwner(*frame);
    frame->ShowWindow(SW_SHOW);
    // These start as icons. The two windows below are opened after them, with "In tray" last.
    for (const char* title : {"Out tray", "Waste basket", "comp.infosystems.announce",
                              "Re: Re: The meeting about the new letterheads has been put off"})
      frame->Open<testkit::LetterList>(title, kListButtons)->ShowFrame(SW_MINIMIZE);
    frame->Open<TextView>("Welcome", kTextButtons)->MoveWindow({420, 200, 900, 470});
    frame->Open<testkit::LetterList>("In tray", kListButtons, true)->MoveWindow({10, 10, 740, 360});
    ForEachItem([&](const Menu&, const Item& item, unsigned command) {
      // Posted rather than sent, so that a modal dialog opens only when the message loop runs and
      // not in the middle of the start. The name is tested for null first because of the
      // separators. "wizard" posts 1201; an unknown argument does nothing.
      if (!m_arguments.empty() && item.name && m_arguments[0] == item.name) frame->PostMessage(WM_COMMAND, command);
    });
    return true;
  }
  int ExitInstance() override {
    StopAlertThread();
    return CWinApp::ExitInstance();
  }
  // Message boxes that the framework asks for become alerts of the kit too.
  int DoMessageBox(std::string_view text, UINT type) override { return AlertBoxText(0, type, {}, text); }

 private:
  // A member, so it is built before InitInstance makes the first window and goes only with the
  // application object.
  CoreWindows core_windows_{MailProgram::kLarkmoor};
};

}  // namespace
}  // namespace gallery

int AppMain(std::span<const std::string> arguments) { return gallery::Gallery().Main(arguments); }
