/*
 * Shows and stores where a game's program lies, and searches the disks for it. Browse and Search
 * only fill in the page's two fields; Apply writes them to the game's stored values. LocateGame
 * serves the Search button as well as the plug-ins' Launch: it runs the search on a second thread
 * and handles messages until that ends. The progress dialog has its own function with its own
 * message loop, which is handed to the search. Everything else, including the flag for a running
 * search, belongs to the windows' thread.
 */
#include "Tools/QuorView/game_setup.h"

#include <atomic>
#include <optional>
#include <string>
#include <thread>

#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/main_wnd.h"
#include "Tools/QuorView/pictures.h"
#include "Tools/QuorView/quorview.h"
#include "Tools/QuorView/strings.h"
#include "Tools/Shared/shedwork_util.h"
#include "platform/base/file.h"
#include "platform/base/resources.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/dialogs/dialog_table.h"

namespace quorview {
namespace {

using namespace layout;

const DialogTable kSetupPage{
    IDD_SETUP,
    "",
    {.page = true, .width = 150},  // its texts are broken to fit
    Label{"These settings show where your game's program is."},
    Row{Label{"Game Pro&gram:"}, Edit{IDC_GAME_EXE}},
    Row{Label{"Game &Path:"}, Edit{IDC_GAME_PATH}},
    Row{Button{IDC_SEARCH, "&Search.."}, Label{"Search computer for the program named above."}},
    Row{Button{IDC_BROWSE, "&Browse.."}, Label{"Browse computer for the game's program."}},
    Row{Button{IDC_APPLY, "&Apply"}, Label{"Save changes to your configuration."}},
    Label{"(note : QuorView will fill in these settings automatically, the first time you run this game)."},
};

// Just the first icon is visible at the start, and SearchAnimate relies on there being one at a
// time.
const DialogTable kSearchDialog{
    IDD_SEARCH,
    "QuorView",
    {.width = 150},
    Label{"Searching for game.."}.Center(),
    Row{Space{}, Icon{IDC_STEP_1, picture::kSearch}, Icon{IDC_STEP_2, picture::kSearch}.Hidden(),
        Icon{IDC_STEP_3, picture::kSearch}.Hidden(), Space{}},
    Buttons{IDCANCEL}.Centered(),
};

// ShowGameSetup sets it and Apply saves under it, so the values go to the game on the page.
std::string shown_game;  // The game whose values the page shows.
bool searching = false;

void Browse(HWND page) {
  CFileDialog dialog;
  dialog.owner = MainWindow();
  dialog.title = LoadString(text::kQuorView);
  dialog.flags = OFN_FILEMUSTEXIST;
  dialog.folder = GetDlgItemText(page, IDC_GAME_PATH);
  if (dialog.folder.empty()) dialog.folder = GetCurrentDirectory();
  if (dialog.DoModal() != IDOK) return;
  // "/games/chess/chess.exe" has its last slash at 12, which gives the file "chess.exe" and the
  // folder "/games/chess".
  const std::size_t slash = dialog.path.rfind('/');
  SetDlgItemText(page, IDC_GAME_EXE, dialog.path.substr(slash + 1));
  SetDlgItemText(page, IDC_GAME_PATH, dialog.path.substr(0, slash));
}

void Search(HWND page) {
  const std::string file_name = GetDlgItemText(page, IDC_GAME_EXE);
  if (file_name.empty()) {
    MessageBox(MainWindow(), LoadString(text::kNoGameExe), LoadString(text::kSetupTitle));
    return;
  }
  // On null the path field keeps its text; LocateGame itself tells the user that nothing was
  // found.
  if (const char* folder = LocateGame(file_name.c_str())) SetDlgItemText(page, IDC_GAME_PATH, folder);
}

// An empty field isn't written, so the value stored for it stays.
void Apply(HWND page) {
  CShedworkUtil util;
  for (const auto& [control, name] : {std::pair{IDC_GAME_EXE, "Game Exe"}, std::pair{IDC_GAME_PATH, "Game Path"}})
    if (const std::string text = GetDlgItemText(page, control); !text.empty())
      util.WriteGameCacheValue(shown_game, name, text);
}

LRESULT ConfigPageProc(HWND page, UINT message, WPARAM wparam, LPARAM) {
  if (message == WM_SIZE) ArrangeDialog(page);
  if (message != WM_COMMAND) return 0;
  ViewTrace({"WM_COMMAND"});
  if (wparam == IDC_APPLY) Apply(page);
  if (wparam == IDC_BROWSE) Browse(page);
  // Messages are still handled during a search, so the button can be pressed again before the
  // first call returns.
  if (wparam == IDC_SEARCH && !searching) Search(page);
  return 0;
}

// One of three places shows the picture; it moves on every half second.
void SearchAnimate(HWND dialog) {
  for (unsigned step : {IDC_STEP_1, IDC_STEP_2, IDC_STEP_3}) {
    if (!(GetWindowStyle(GetDlgItem(dialog, step)) & WS_VISIBLE)) continue;
    ShowWindow(GetDlgItem(dialog, step), SW_HIDE);
    // Relies on the three control numbers being consecutive: 201 leads to 202, 202 to 203, and 203
    // back to 201.
    ShowWindow(GetDlgItem(dialog, step == IDC_STEP_3 ? IDC_STEP_1 : step + 1), SW_SHOWNA);
    // Without this the loop would reach the icon just shown and move the picture on again in the
    // same tick.
    return;
  }
}

// Runs until cancel is nonzero, which the Cancel button brings about. The dialog is made and
// destroyed here because a window belongs to the thread that creates it.
void SearchProgressThread(CancelFlag& cancel) {
  HWND dialog = CreateDialog(IDD_SEARCH, 0, [&](HWND window, UINT message, WPARAM wparam, LPARAM) -> LRESULT {
    if (message == WM_COMMAND && wparam == IDCANCEL) cancel = 1;
    if (message == WM_TIMER) SearchAnimate(window);
    return 0;
  });
  SendMessage(dialog, WM_SETICON, 0, reinterpret_cast<LPARAM>(LoadIcon(picture::kQuorView)));
  // A window of another thread can't own it.
  const RECT main = GetWindowRect(MainWindow()), own = GetWindowRect(dialog);
  // Centres the dialog over the main window: with edges at 100 and 900 and a dialog 300 wide, its
  // left edge is (100 + 900 - 300) / 2 = 350.
  SetWindowPos(dialog, 0, (main.left + main.right - Width(own)) / 2, (main.top + main.bottom - Height(own)) / 2, 0, 0,
               SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
  ShowWindow(dialog, SW_SHOW);
  SetTimer(dialog, 1, 500);
  PumpMessagesUntil([&] { return cancel != 0; }, [&](const MSG& message) { return IsDialogMessage(dialog, message); });
  DestroyWindow(dialog);
}

}  // namespace

HWND CreateSetupPage(HWND parent) { return CreateDialog(IDD_SETUP, parent, ConfigPageProc); }

void ShowGameSetup(HWND page, std::string_view game) {
  shown_game = game;
  CShedworkUtil util;
  // A value that isn't stored clears its field, so nothing of the previous game stays on the page.
  SetDlgItemText(page, IDC_GAME_EXE, util.ReadGameCacheValue(game, "Game Exe").value_or(""));
  SetDlgItemText(page, IDC_GAME_PATH, util.ReadGameCacheValue(game, "Game Path").value_or(""));
}

bool SearchRuns() { return searching; }

// The result points to a static string and holds until the next search that finds a file. A call
// during a running search returns null at once.
const char* LocateGame(const char* file_name) {
  static std::string folder;
  ViewTrace({"LocateGame", file_name});
  if (searching) return nullptr;
  searching = true;
  CancelFlag cancel = 0;
  std::atomic<bool> over = false;
  std::optional<std::string> found;
  // The thread uses this function's locals by reference, so it must be joined before any return
  // below.
  std::thread search([&, windows_thread = GetCurrentThreadId()] {
    found = CShedworkUtil().SearchForFile(file_name, SearchProgressThread, cancel);
    over = true;
    // Wakes the message loop, which might otherwise sleep on without testing over again. That is
    // why over is set first.
    PostThreadMessage(windows_thread, WM_NULL);
  });
  const bool goes_on = PumpMessagesUntil([&] { return over.load(); },
                                         [](const MSG& message) { return IsDialogMessage(MainWindow(), message); });
  if (!goes_on) cancel = 1;  // the program ends
  search.join();
  searching = false;
  TreeChanged();  // has the window see whether games can be started again
  // found needs no lock, because the thread that wrote it has been joined.
  if (found) return (folder = *found).c_str();
  if (goes_on) MessageBox(MainWindow(), LoadString(text::kGameNotFound), LoadString(text::kQuorViewTitle));
  return nullptr;
}

}  // namespace quorview
