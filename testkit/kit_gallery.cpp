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
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/dialogs/fault_dialog.h"
#include "uikit/dialogs/list_edit_field.h"
#include "uikit/dialogs/progress_box.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/draw/draw_image.h"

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

class Fields : public XModalDialog {
 public:
  explicit Fields(HWND owner) : XModalDialog(100, owner) {
    name_.SetText("Birds of the moor");
    days_.SetText("30");
    description_.SetLines({"Sightings, walks, and the yearly count.", "Please keep pictures small."});
    address_.SetText("birds@lists.example.com");
    unit_.SetText("days");
  }

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    for (const char* server : {"news.example.net", "lists.example.com"}) server_.AddRecent(server);
    return result;
  }
  void GetInvalidControl(InvalidField& invalid) override {
    name_.RequireText(invalid, 29248, 27971, name_.GetText());
    days_.RequireNumber(invalid, {.title = 29248, .range_message = 27971, .number_message = 27971, .maximum = 365});
  }
  void OnOK() override {
    if (Validate()) EndDialog(IDOK);
  }

 private:
  XEdit name_{*this, 301, {.limit = 40}};
  XComboBox server_{*this, 302, {.list_limit = 6}};
  XEdit days_{*this, 303, {.limit = 3, .filter = kFilterDigits}};
  XStatic unit_{*this, 304};
  XEdit description_{*this, 305};
  XEdit address_{*this, 306, {.grey_read_only = true}};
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

class People : public XModalDialog {
 public:
  explicit People(HWND owner) : XModalDialog(101, owner) {}

 protected:
  bool OnInitDialog() override {
    const bool result = XModalDialog::OnInitDialog();
    to_.Create(m_hWnd, 301, {.drop_down = true, .label = 310});
    for (const char* address : {"ann@example.com", "birds@lists.example.com", "warden@example.org"})
      to_.AddEntry(address);
    to_.SelectEntry(0);
    known_.Create(m_hWnd, 302, {.sorted = true, .second_column = 70, .label = 311});
    known_.AddEntry("ann@example.com", "Ann Fletcher");
    known_.AddEntry("warden@example.org", "The warden");
    known_.SelectEntry(1);
    return result;
  }

 private:
  ListEditField to_, known_;
};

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
  AlertBoxText(frame, MB_YESNOCANCEL | MB_ICONEXCLAMATION, "Sending", request);
}

void ShowChoice(HWND frame) {
  AlertChoiceText(frame, MB_ICONQUESTION | MB_DEFBUTTON3, true, "Save a file",
                  "letters.txt already exists.\n\nDo you want to overwrite this file, append to it, or choose another?",
                  {"&Overwrite\nfile", "&Append", "&Choose\nanother"});
}

void Work(HWND frame, bool progress) {
  ProgressBox box(frame, 0, "Import", "Reading the mail folders", 0);
  if (progress) box.SetTotal(300, 65400);
  for (int i = 0; i < 300 && !(progress ? box.Step() : box.IsCancelled()); i++) Sleep(100);
}

void ShowGlyphs(HWND frame) {
  const HDC dc = GetDC(frame);
  FillSolidRect(dc, GetClientRect(frame), GetSysColor(COLOR_WINDOW));
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  int count = 0;
  for (unsigned id = 0; id < 8000; id++) {
    const DrawImage glyph(id);
    if (!glyph) continue;
    const int x = 10 + count % 12 * 64, y = 10 + count / 12 * 44;
    glyph.Draw(dc, x, y);
    glyph.Draw(dc, x + 30, y, true);
    TextOut(dc, x, y + 18, std::to_string(id));
    count++;
  }
  DrawImage(8000).DrawInRect(dc, GetClientRect(frame), kAlignRight | kAlignBottom);
  ReleaseDC(frame, dc);
}

const std::map<std::string, std::function<void(HWND)>> kShows{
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
    {"list-fields", [](HWND frame) { People(frame).DoModal(); }},
    {"progress", [](HWND frame) { Work(frame, true); }},
};

class Frame : public CFrameWnd {
 public:
  const MessageMap& Messages() override {
    static const MessageMap map{CFrameWnd::Messages(), {OnCommandRange(kFirst, kFirst + 99, &Frame::OnShow)}};
    return map;
  }
  void OnShow(UINT id) { std::next(kShows.begin(), int(id - kFirst))->second(m_hWnd); }

  static constexpr unsigned kFirst = 1000;
};

class Gallery : public CWinApp {
 public:
  bool InitInstance() override {
    auto* frame = new Frame;
    m_pMainWnd = frame;
    HMENU bar = CreateMenu(), menu = CreatePopupMenu();
    unsigned id = Frame::kFirst;
    for (const auto& [name, show] : kShows) {
      AppendMenu(menu, MF_STRING, id, name);
      if (!m_arguments.empty() && name == m_arguments[0]) first_ = id;
      id++;
    }
    AppendMenu(bar, MF_STRING, menu, "&Show");
    if (!frame->Create(
            {.name = "Window kit", .style = WS_OVERLAPPEDWINDOW, .x = 100, .y = 60, .cx = 800, .cy = 560, .menu = bar}))
      return false;
    StartAlertThread();
    SetDefaultAlertOwner(*frame);
    frame->ShowWindow(SW_SHOW);
    if (first_) frame->PostMessage(WM_COMMAND, first_);
    return true;
  }
  int ExitInstance() override {
    StopAlertThread();
    return CWinApp::ExitInstance();
  }

 private:
  CoreWindows core_windows_{MailProgram::kLarkmoor};
  unsigned first_ = 0;
};

}  // namespace

int AppMain(std::span<const std::string> arguments) { return Gallery().Main(arguments); }
