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
#include "uikit/dialogs/progress_box.h"
#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xcombo_box.h"
#include "uikit/dialogs/xedit.h"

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

const std::map<std::string, std::function<void(HWND)>> kShows{
    {"alert", [](HWND frame) { AlertAsk(frame, "Delete", "Do you really want to delete the 12 selected messages?"); }},
    {"alert-long", ShowLongAlert},
    {"alert-choice", ShowChoice},
    {"fields", [](HWND frame) { Fields(frame).DoModal(); }},
    {"busy", [](HWND frame) { Work(frame, false); }},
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
