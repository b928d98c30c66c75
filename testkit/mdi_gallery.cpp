// The mail programs' document windows, wizards and option sheets, to look at and to try by hand:
//
//   scripts/picture out/quick/bin/mdi_gallery -- mdi.png
//
// The argument says what it shows first: "icons" (the default), "lined-up", "wizard" or "sheet".
#include "platform/display/app_main.h"
#include "platform/frame/status_bar.h"
#include "platform/frame/win_app.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/mdi/wizard_sheet.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"
#include "uikit/mdi/xproperty_sheet.h"
#include "uikit/views/xmdi_document.h"
#include "uikit/views/xmdi_view.h"

using namespace uikit;

namespace {

// Those without a value count on from the one before: kSheet is 601, and the page tables run from
// 20911 to 20914. Controls are numbered from kText within each page, so pages can use the same
// numbers.
enum : unsigned { kNew = 57600, kWizard = 600, kSheet, kWelcome = 20911, kServer, kGeneral, kTimes, kText = 301 };
constexpr unsigned kSidePicture = 9000;

using namespace layout;
// The first field must keep the number kText, here and in kServerTable, because TextPage looks for
// it there.
const DialogTable kWelcomeTable{
    kWelcome,
    "Welcome",
    {.page = true},
    Row{Picture{kSidePicture, kSidePicture},
        Column{Label{"This sets up a new mail box. You can change everything later."},
               Row{Label{"&Name of the box"}, Edit{kText}}, Row{Label{"&Owner"}, Edit{kText + 1}},
               Check{kText + 2, "&Keep letters for a month"}}},
};
const DialogTable kServerTable{
    kServer,
    "Server",
    {.page = true},
    Row{Picture{kSidePicture, kSidePicture},
        Column{Label{"Where do the letters come from?"}, Row{Label{"&Server"}, Edit{kText}},
               Row{Label{"&Account"}, Edit{kText + 1}}}},
};
const DialogTable kGeneralTable{
    kGeneral,
    "General",
    {.page = true},
    Row{Label{"&Name"}, Edit{kText}},
    Row{Label{"&Keep"}, Edit{kText + 1}.Width(6), Label{"days"}},
    Group{"When a letter arrives", Check{kText + 2, "&Play a sound"}, Check{kText + 3, "&Show a message"}},
};
// The two choices have consecutive numbers and stand in one group.
const DialogTable kTimesTable{
    kTimes,
    "Dates",
    {.page = true},
    Group{"Times", Radio{kText, "&Local time"}, Radio{kText + 1, "&As written"}},
};

// Stands in for a list of letters with twenty fixed lines, 16 pixels apart. The last one starts at
// 310, so a lower window cuts some off.
struct Letters : XMDIView {
  void OnDraw(HDC dc) override {
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    for (int i = 0; i < 20; i++) TextOut(dc, 8, 6 + 16 * i, "Letter " + std::to_string(i + 1));
  }
};

// Serves both wizard pages, since each has its first field at kText. Only that field is checked;
// the others may stay empty.
struct TextPage : WizardPage {
  using WizardPage::WizardPage;
  void GetInvalidControl(InvalidField& invalid) override {
    // With text in the field, `invalid` is left as it came. Otherwise it gets the message and the
    // number of the field at fault.
    if (text.GetCollapsedText().empty())
      text.SetError(invalid, 0, 0, "Please fill in the first field."), invalid.id = text.id();
  }
  XEdit text{*this, kText};
};

// The pages are members, so they live as long as the wizard. They are added in the order in which
// the user meets them.
struct BoxWizard : WizardSheet {
  explicit BoxWizard(HWND owner) : WizardSheet(0, owner) {
    SetTitle("Mailbox Setup Wizard");
    AddPage(&welcome);
    AddPage(&server);
  }
  TextPage welcome{*this, kWelcome}, server{*this, kServer};
};

class MainFrame : public XMDIFrameWnd {
 public:
  const MessageMap& Messages() override {
    // Built once, at the first call, and shared by all frames. Commands not listed here go on to
    // the map of XMDIFrameWnd.
    static const MessageMap map{XMDIFrameWnd::Messages(),
                                {
                                    OnCommand(kNew, &MainFrame::OnNew),
                                    OnCommand(kWizard, &MainFrame::OnWizard),
                                    OnCommand(kSheet, &MainFrame::OnSheet),
                                }};
    return map;
  }
  // Makes a child window with its own document and a Letters view. The title is set after the
  // frame exists and before the initial update.
  XMDIChildWnd* Open(const std::string& title) {
    auto* document = new XMDIDocument;
    CMultiDocTemplate kind(1, {nullptr, [] { return new XMDIChildWnd; }, [] { return new Letters; }});
    CFrameWnd* child = kind.CreateNewFrame(document);
    document->SetTitle(title);
    kind.InitialUpdateFrame(child, document);
    // The cast holds because the frame factory above makes nothing but XMDIChildWnd.
    return static_cast<XMDIChildWnd*>(child);
  }
  // Counts before use, so the first new window is "Box 1". The number never goes down, even when
  // boxes are closed.
  void OnNew() { Open("Box " + std::to_string(++count_)); }
  void OnWizard() { BoxWizard(m_hWnd).DoModal(); }
  void OnSheet() {
    XPropertySheet sheet("Mail box", m_hWnd);
    // The pages are declared after the sheet they refer to, so they are destroyed before it. All
    // three stay alive until DoModal returns.
    XPropertyPage general(sheet, kGeneral), times(sheet, kTimes);
    sheet.AddPage(&general);
    sheet.AddPage(&times);
    sheet.DoModal();
  }

 private:
  int count_ = 0;
};

HMENU MakeMenu() {
  const HMENU bar = CreateMenu(), file = CreatePopupMenu(), windows = CreatePopupMenu();
  AppendMenu(file, MF_STRING, kNew, "&New box");
  AppendMenu(file, MF_STRING, kWizard, "&Set up...");
  AppendMenu(file, MF_STRING, kSheet, "&Options...");
  // MainFrame has no handlers of its own for the commands of this popup; they are left to its base
  // class.
  AppendMenu(windows, MF_STRING, ID_WINDOW_CASCADE, "&Cascade");
  AppendMenu(windows, MF_STRING, ID_WINDOW_TILE_HORZ, "&Tile");
  AppendMenu(windows, MF_STRING, ID_WINDOW_ARRANGE, "&Arrange icons");
  AppendMenu(windows, MF_STRING, ID_LINE_UP_ICONS, "&Line up icons");
  AppendMenu(windows, MF_STRING, ID_MINIMIZE_ALL, "&Minimize all");
  // From here on the popups belong to the bar and are destroyed with it.
  AppendMenu(bar, MF_STRING, file, "&File");
  AppendMenu(bar, MF_STRING, windows, "&Window");
  return bar;
}

class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new MainFrame;
    m_pMainWnd = frame;
    if (!frame->Create({.name = "Document windows",
                        .style = WS_OVERLAPPEDWINDOW,
                        .x = 60,
                        .y = 50,
                        .cx = 800,
                        .cy = 560,
                        .menu = MakeMenu()}))
      return false;
    frame->ShowWindow(SW_SHOW);
    // The titles range from one word to a whole sentence, with one long name that has no spaces,
    // so the icons show how captions of each sort are laid out.
    for (const char* title : {"In tray", "Out tray", "Waste basket", "comp.infosystems.announce",
                              "Re: Re: The meeting about the new letterheads has been put off", "Addresses"})
      frame->Open(title)->ShowFrame(SW_MINIMIZE);
    // The only child that isn't minimized, opened after the others.
    frame->Open("Letters of Anna")->MoveWindow({330, 20, 760, 260});
    // Without an argument this is empty and matches none of the words below, which leaves the
    // icons as they are. "icons" works in the same way, and so does an unknown word.
    const std::string first = m_arguments.empty() ? std::string() : m_arguments[0];
    if (first == "lined-up") {
      int at = 40;
      // The place moves on for each child, even one that isn't minimized. Starting at 40, the
      // places are {40, 290}, {110, 260}, {180, 280} and so on: uneven heights that give the
      // command below something to line up.
      for (XMDIChildWnd* child = frame->GetClient().FirstKitChild(); child; child = child->NextKitChild(), at += 70)
        if (child->IsMinimized()) child->RememberIconPlace({at, 250 + at % 50});
      // Sent, not posted, so the icons are in line before this method goes on.
      frame->SendMessage(WM_COMMAND, ID_LINE_UP_ICONS);
    }
    // Posted, so that the dialog opens from the message loop. Sending it would hold up
    // InitInstance inside DoModal until the user closed the dialog.
    if (first == "wizard") frame->PostMessage(WM_COMMAND, kWizard);
    if (first == "sheet") frame->PostMessage(WM_COMMAND, kSheet);
    return true;
  }
};

}  // namespace

// The temporary Gallery lives until Main returns, which covers the whole run of the program.
int AppMain(std::span<const std::string> arguments) { return Gallery().Main(arguments); }
