// A program with everything that frames offer, to look at and to try by hand:
//
//   scripts/picture out/quick/bin/frame_gallery -- gallery.png
//
// The argument says what it shows first: "zoomed", "sheet", "wizard" or "preview".
#include <algorithm>

#include "platform/display/app_main.h"
#include "platform/frame/mdi_child_wnd.h"
#include "platform/frame/print_info.h"
#include "platform/frame/property_sheet.h"
#include "platform/frame/splitter_wnd.h"
#include "platform/frame/status_bar.h"
#include "platform/frame/strings.h"
#include "platform/frame/win_app.h"
#include "platform/window/bevel.h"

namespace {

// Counts on from the last value given: kOpen is 57601, kClose 57602 and kWizard 601.
enum : unsigned { kNew = 57600, kOpen, kClose, kExit = 57665, kSheet = 600, kWizard };

const Accelerators kKeys{1, {{"Ctrl+N", kNew}, {"Ctrl+P", ID_FILE_PRINT}}};

struct Letters : CDocument {
  std::vector<std::string> lines;
};

// Needs a Letters as its document, for it casts GetDocument() without a check. The screen goes
// through OnDraw, paper and preview through OnPrint, page by page.
class LetterList : public CView {
 public:
  const MessageMap& Messages() override {
    // Made once, at the first call, and handed out by reference. Commands without an entry here go
    // on to the base class's map.
    static const MessageMap map{CView::Messages(),
                                {
                                    OnCommand(ID_FILE_PRINT, &LetterList::OnFilePrint),
                                    OnCommand(ID_FILE_PRINT_PREVIEW, &LetterList::OnFilePrintPreview),
                                }};
    return map;
  }
  bool OnPreparePrinting(CPrintInfo* info) override {
    // Before DoPreparePrinting, which is given the page count in `info`.
    info->SetMaxPage(3);
    return DoPreparePrinting(info);
  }
  void OnPrint(HDC dc, CPrintInfo* info) override {
    const int dots = GetDeviceCaps(dc, LOGPIXELSY);
    // Negative for the height of the letters alone. 12 points are 12/72 inch, so 600 dots an inch
    // give -100; multiplying first matters, as 12 / 72 is 0 in whole numbers.
    const HFONT font = CreateFontIndirect({.lfHeight = -dots * 12 / 72, .lfFaceName = "Arial"});
    const HFONT before = SelectObject(dc, font);
    SetBkMode(dc, TRANSPARENT);
    // One inch down, as the lines also start one inch in. Every page gets all lines, a quarter
    // inch apart; only the number at their ends differs.
    int y = info->m_rectDraw.top + dots;
    for (const std::string& line : static_cast<Letters*>(GetDocument())->lines) {
      TextOut(dc, dots, y, line + ", on page " + std::to_string(info->m_nCurPage));
      y += dots / 4;
    }
    // The font must leave the context before it is deleted.
    SelectObject(dc, before);
    DeleteObject(font);
  }
  void OnDraw(HDC dc) override {
    const auto& lines = static_cast<Letters*>(GetDocument())->lines;
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetBkMode(dc, TRANSPARENT);
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    int y = 4;
    for (const std::string& line : lines) {
      TextOut(dc, 8, y, line);
      y += metrics.tmHeight + 3;
    }
  }
};

// A list above the text of a letter.
class SplitFrame : public CMDIChildWnd {
 public:
  bool OnCreateClient(CREATESTRUCT&, CCreateContext* context) override {
    // The panes need the splitter's window first. Two rows, one column; the upper row starts 130
    // high, with a minimum of 20. Both views share one context.
    if (!splitter_.CreateStatic(m_hWnd, 2, 1)) return false;
    splitter_.SetRowInfo(0, 130, 20);
    return splitter_.CreateView(0, 0, *context) && splitter_.CreateView(1, 0, *context);
  }

 private:
  CSplitterWnd splitter_;
};

using namespace layout;
// The numbers 610 to 613 are the ones that OnSheet and OnWizard give to their pages. Control ids
// such as 301 need to differ only within one page.
const DialogTable kGeneral{610,
                           "General",
                           {.page = true},
                           Row{Label{"&Name"}, Edit{301}},
                           Row{Label{"&Organisation"}, Edit{302}},
                           Group{"When a letter arrives", Check{303, "Play a &sound"}, Check{304, "Show a &message"}}};
const DialogTable kWriting{611,
                           "Writing",
                           {.page = true},
                           Group{"Answers", Radio{301, "Quote the &whole letter"}, Radio{302, "Quote &nothing"}},
                           Row{Label{"&Signature"}, Edit{303}.Lines(4)}};
const DialogTable kWelcome{612,
                           "Welcome",
                           {.page = true, .width = 260, .height = 120},
                           Label{"This sets up your mail box. Please have your account's name at hand."},
                           Row{Label{"Your &name"}, Edit{301}}};
const DialogTable kServer{613,
                          "Server",
                          {.page = true},
                          Label{"Where does your mail come from?"},
                          Row{Label{"&Server"}, Edit{301}},
                          Row{Label{"&Account"}, Edit{302}}};

// Flat buttons with texts, for the main frame's upper edge.
class CommandBar : public CControlBar {
 public:
  struct Item {
    unsigned id;
    const char* text;
  };
  bool Make(HWND frame) {
    if (!Create({.style = WS_CHILD | WS_VISIBLE | CBRS_TOP, .parent = frame, .id = AFX_IDW_CONTROLBAR_FIRST}))
      return false;
    // Buttons are 68 wide and 71 apart, so they start at 6, 77, 148 and so on up to 361.
    int x = 6;
    for (const Item& item : {Item{kNew, "New"}, Item{ID_FILE_PRINT, "Print"}, Item{ID_FILE_PRINT_PREVIEW, "Preview"},
                             Item{kSheet, "Options"}, Item{kWizard, "Set up"}, Item{999, "Forward"}}) {
      const HWND button = CreateWindowEx({.class_name = "Button",
                                          .name = item.text,
                                          .style = WS_CHILD | WS_VISIBLE,
                                          .x = x,
                                          .y = 4,
                                          .cx = 68,
                                          .cy = 23,
                                          .parent = m_hWnd,
                                          .id = item.id});
      ::SendMessage(button, WM_SETFONT, WPARAM(GetStockObject(DEFAULT_GUI_FONT)));
      x += 71;
    }
    return true;
  }
  // As wide as there is room for. The height is the button's 23 with 4 above and 6 below.
  SIZE CalcFixedLayout(bool, bool) override { return {32767, 23 + 10}; }
  // With `disable`, greys a button whose command has no handler; 999 has no entry in the maps of
  // MainFrame and LetterList.
  void OnUpdateCmdUI(CFrameWnd* frame, bool disable) override { UpdateDialogControls(*frame, disable); }
  bool OnWmCommand(WPARAM wparam, LPARAM) override {
    // The buttons report to the bar, their parent. Passes on the id alone, without the
    // notification code and the button's handle, so the frame sees it like a menu command.
    GetParentFrame()->SendMessage(WM_COMMAND, LOWORD(wparam));
    return true;
  }
};

class MainFrame : public CMDIFrameWnd {
 public:
  MainFrame() { m_pAccelTable = &kKeys; }
  const MessageMap& Messages() override {
    static const MessageMap map{CMDIFrameWnd::Messages(),
                                {
                                    On(WM_CREATE, &MainFrame::OnCreate),
                                    OnCommand(kNew, &MainFrame::OnNew),
                                    OnCommand(kExit, &MainFrame::OnExit),
                                    OnCommand(kSheet, &MainFrame::OnSheet),
                                    OnCommand(kWizard, &MainFrame::OnWizard),
                                }};
    return map;
  }
  int OnCreate(CREATESTRUCT& window) {
    // The base class first, then the bars, which need m_hWnd. The || stops at the first failure,
    // and -1 makes the creation of the window fail.
    if (CMDIFrameWnd::OnCreate(window) == -1 || !bar_.Make(m_hWnd) || !status_.Create(m_hWnd)) return -1;
    const unsigned panes[] = {0, ID_INDICATOR_CAPS, ID_INDICATOR_NUM};
    status_.SetIndicators(panes);
    SetMessageText(LoadString(text::kIdlePrompt));
    return 0;
  }
  void OnNew() {
    // On the heap, as the views go on reading its lines after this call. Filled before a view
    // exists.
    auto* letters = new Letters;
    const int number = ++count_;
    for (int i = 1; i <= 30; i++)
      letters->lines.push_back("Letter " + std::to_string(i) + " of box " + std::to_string(number));
    // No factory for the document, which is made above. The second box gets the split frame, the
    // others a plain one.
    CMultiDocTemplate kind(1, {nullptr, [number] { return number == 2 ? new SplitFrame : new CMDIChildWnd; },
                               [] { return new LetterList; }});
    // The frame and its views are made, then the title is set, and only then are the views updated
    // for the first time.
    CFrameWnd* child = kind.CreateNewFrame(letters);
    letters->SetTitle("Box " + std::to_string(number));
    kind.InitialUpdateFrame(child, letters);
  }
  // Posted, so that this command is over before the window closes.
  void OnExit() { PostMessage(WM_CLOSE); }
  void OnSheet() {
    CPropertySheet sheet("Options", m_hWnd);
    // AddPage gets pointers, so the pages must live until DoModal returns. Their order is the
    // order of the tabs.
    CPropertyPage general(610), writing(611);
    sheet.AddPage(&general);
    sheet.AddPage(&writing);
    sheet.DoModal();
  }
  void OnWizard() {
    CPropertySheet wizard("Mail box set-up", m_hWnd);
    wizard.SetWizardMode();
    CPropertyPage welcome(612), server(613);
    wizard.AddPage(&welcome);
    wizard.AddPage(&server);
    wizard.DoModal();
  }

 private:
  CommandBar bar_;
  CStatusBar status_;
  int count_ = 0;
};

HMENU MakeMenu() {
  const HMENU bar = CreateMenu(), file = CreatePopupMenu(), tools = CreatePopupMenu(), windows = CreatePopupMenu();
  // The text after the tab is only shown; kKeys makes the shortcut work. The command bar's buttons
  // use the same ids, so one handler serves both.
  AppendMenu(file, MF_STRING, kNew, "&New box\tCtrl+N");
  AppendMenu(file, MF_STRING, kClose, "&Close");
  AppendMenu(file, MF_SEPARATOR);
  AppendMenu(file, MF_STRING, ID_FILE_PRINT, "&Print...\tCtrl+P");
  AppendMenu(file, MF_STRING, ID_FILE_PRINT_PREVIEW, "Print pre&view");
  AppendMenu(file, MF_SEPARATOR);
  AppendMenu(file, MF_STRING, kExit, "E&xit");
  AppendMenu(tools, MF_STRING, kSheet, "&Options...");
  AppendMenu(tools, MF_STRING, kWizard, "&Set up...");
  AppendMenu(windows, MF_STRING, ID_WINDOW_CASCADE, "&Cascade");
  AppendMenu(windows, MF_STRING, ID_WINDOW_TILE_HORZ, "Tile &horizontally");
  AppendMenu(windows, MF_STRING, ID_WINDOW_TILE_VERT, "Tile &vertically");
  AppendMenu(bar, MF_STRING, file, "&File");
  AppendMenu(bar, MF_STRING, tools, "&Tools");
  AppendMenu(bar, MF_STRING, windows, "&Window");
  return bar;
}

class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new MainFrame;
    m_pMainWnd = frame;
    if (!frame->Create({.name = "Frames",
                        .style = WS_OVERLAPPEDWINDOW,
                        .x = 60,
                        .y = 50,
                        .cx = 900,
                        .cy = 640,
                        .menu = MakeMenu()}))
      return false;
    frame->ShowWindow(SW_SHOW);
    // The second call makes box 2, the split one, so there are two child windows to tile and an
    // active one for MDIGetActive.
    frame->OnNew();
    frame->OnNew();
    const std::string first = m_arguments.empty() ? std::string() : m_arguments[0];
    if (first == "zoomed") frame->MDIGetActive()->MDIMaximize();
    if (first == "tiled") frame->SendMessage(WM_COMMAND, ID_WINDOW_TILE_VERT);
    // Posted, not sent: sheet and wizard stay in DoModal until they are closed, and InitInstance
    // has to return first. Tiling, above, is done at once.
    if (first == "sheet") frame->PostMessage(WM_COMMAND, kSheet);
    if (first == "wizard") frame->PostMessage(WM_COMMAND, kWizard);
    if (first == "preview") frame->PostMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
    return true;
  }
};

}  // namespace

// The temporary lives until Main has returned, which is after the message loop.
int AppMain(std::span<const std::string> arguments) { return Gallery().Main(arguments); }
