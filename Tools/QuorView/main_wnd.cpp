/*
 * Runs the main window: the tree of servers, the report and set-up pages, and the Refresh and Join
 * buttons. Other threads don't touch its controls but leave status, button state and a tree flag
 * in pending_update, and a posted message has the window's thread fetch them. Changes of the tree
 * wait for a short timer, after which TreeItems compares the control with the nodes' names. A
 * selection is turned back into a path, by which the node's details, the game's servers and its
 * Launch are looked up. The window handle must be set before anything is posted, and items before
 * notices are handled.
 */
#include "Tools/QuorView/main_wnd.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "Tools/QuorView/config.h"
#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/dll_interface.h"
#include "Tools/QuorView/game_setup.h"
#include "Tools/QuorView/pictures.h"
#include "Tools/QuorView/quorview.h"
#include "Tools/QuorView/report.h"
#include "Tools/QuorView/strings.h"
#include "Tools/Shared/shedwork_util.h"
#include "platform/base/letters.h"
#include "platform/base/resources.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_table.h"
#include "platform/window/bevel.h"

namespace quorview {
namespace {

using namespace layout;

// LayoutMainWindow gives all of them their places; buttons and the status line keep their heights. The pages lie on the
// tab control and so come first; with the tree and the tabs behind the buttons, Tab leads from the tabs into the page.
const DialogTable kMainWindow{
    IDD_MAIN,
    "Tessaril - QuorView",
    {.styles = WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX | WS_CLIPCHILDREN, .width = 399, .height = 240},
    Picture{IDC_BANNER, picture::kBanner},
    Button{IDC_REFRESH, "&Refresh"}.At(0, 200, 160, 16),
    Button{IDC_JOIN, "&Join Game"}.At(160, 200, 239, 16).Disabled(),
    Tree{IDC_TREE}.At(0, 40, 160, 160),
    Tabs{IDC_TABS}.At(160, 40, 239, 160).Style(WS_CLIPSIBLINGS),
    Picture{IDC_GOOD, picture::kGood},
    Picture{IDC_FAILURE, picture::kFailure}.Hidden(),
    Label{IDC_STATUS, ""}.Plain().Style(SS_CENTERIMAGE).At(20, 220, 300, 15),
};

constexpr UINT SM_UPDATE = WM_APP + 2;  // other threads left something to show
constexpr unsigned kTreeTimer = 1;
constexpr unsigned kTreeDelay = 100;  // milliseconds, in which more nodes arrive

constexpr int kDetailsTab = 0, kSetupTab = 1;

// Holds the latest state, not a history: a newer status or button state replaces one that hasn't
// been shown yet.
struct Update {
  struct Status {
    std::string text;
    bool good;
  };
  std::optional<Status> status;
  enum class Button { kUnchanged, kEnable, kDisable } refresh = Button::kUnchanged;
  bool tree = false;
  bool Any() const { return status || refresh != Button::kUnchanged || tree; }
};

// Written once the window is being set up and read by any thread, hence atomic. Until then it is
// 0, and Post drops what it is given.
std::atomic<HWND> main_window = 0;

// What other threads have to show is gathered here, and reaches the window in two steps:
//
//   SM_UPDATE    the status line and the Refresh button, once for all that came before the window's thread had time
//   kTreeTimer   the tree, kTreeDelay later, once for all nodes that came meanwhile
class PendingUpdate {
 public:
  // Sends a message only if nothing was waiting: ten SetStatus calls before the next Take cost one
  // SM_UPDATE and show the tenth text.
  template <class Change>
  void Post(Change change) {
    std::lock_guard lock(lock_);
    if (!main_window) return;
    // May come before the change is made, since Take needs the same lock and so can't run in
    // between.
    if (!update_.Any()) PostMessage(main_window, SM_UPDATE);
    change(update_);
  }
  Update Take() {
    std::lock_guard lock(lock_);
    // Leaves an empty update behind, which makes the next Post send a message again.
    return std::exchange(update_, {});
  }

 private:
  std::mutex lock_;
  Update update_;
};

// Never freed, since other threads may still post when the program ends.
PendingUpdate& pending_update = *new PendingUpdate;

HWND Control(unsigned id) { return GetDlgItem(main_window, id); }

void EnableButton(unsigned id, bool on) {
  // The focus has to move before the button is disabled.
  if (!on && GetFocus() == Control(id)) SetFocus(Control(IDC_TREE));  // keys would go nowhere
  EnableWindow(Control(id), on);
}

// The tree control's items beside the nodes that they stand for. A server's node is removed and made anew whenever the
// server is queried; its item stays, with the selection and what is opened.
class TreeItems {
 public:
  // The root item gets its text here, because the root node has no name of its own.
  explicit TreeItems(HWND tree) : tree_(tree) {
    root_.handle = TreeView_InsertItem(tree_, {.item = {.mask = TVIF_TEXT, .text = LoadString(text::kTreeRoot)}});
  }

  void Adjust(bool remove) { Adjust(root_, NamesOfAllNodes(), remove, 0); }

  // Puts the path together from the selected item upwards: "Ada", then "Club/Ada", then
  // "Chess/Club/Ada". The root's text isn't part of it, so the root, like no selection, gives "".
  std::string SelectedPath() const {
    std::string path;
    const HTREEITEM selected = TreeView_GetSelection(tree_);
    for (HTREEITEM item = selected; item && item != root_.handle; item = Parent(item))
      path = TreeView_GetItemText(tree_, item) + (item == selected ? "" : "/") + path;
    return path;
  }
  // A game is at depth 2 and a server at 3; 0 means that nothing is selected.
  int SelectedDepth() const {  // 1: the root
    int depth = 0;
    for (HTREEITEM item = TreeView_GetSelection(tree_); item; item = Parent(item)) ++depth;
    return depth;
  }

 private:
  // Orders names by the comparison that the node tree uses, so a node that returns in other letter
  // case finds its old item.
  struct InEitherCase {
    bool operator()(const std::string& a, const std::string& b) const { return CompareNoCase(a, b) < 0; }
  };
  struct Item {
    HTREEITEM handle = 0;
    std::map<std::string, Item, InEitherCase> below;
  };

  HTREEITEM Parent(HTREEITEM item) const {
    return HTREEITEM(SendMessage(tree_, TVM_GETNEXTITEM, TVGN_PARENT, LPARAM(item)));
  }

  // Adds items for new nodes and, if remove is set, deletes those whose nodes are gone. Known
  // items keep their handles, and with them the selection and what is opened.
  void Adjust(Item& item, const NodeNames& node, bool remove, int depth) {
    // Must be read before the loop fills below. It limits the expansion to an item's first
    // children, so a branch that the user closed stays closed when more arrive.
    const bool first = item.below.empty() && !node.children.empty();
    std::set<std::string, InEitherCase> names;
    for (const NodeNames& child : node.children) {
      auto [found, added] = item.below.try_emplace(child.name);
      if (added)
        found->second.handle =
            TreeView_InsertItem(tree_, {.parent = item.handle, .item = {.mask = TVIF_TEXT, .text = child.name}});
      Adjust(found->second, child, remove, depth + 1);
      if (remove) names.insert(child.name);
    }
    if (remove)
      std::erase_if(item.below, [&](auto& below) {
        if (names.contains(below.first)) return false;
        // The control deletes the items underneath too, and their handles go with the map entry.
        SendMessage(tree_, TVM_DELETEITEM, 0, LPARAM(below.second.handle));
        return true;
      });
    // The servers show at once; the user opens a server to see its players.
    if (first && depth < 2) SendMessage(tree_, TVM_EXPAND, TVE_EXPAND, LPARAM(item.handle));
  }

  HWND tree_;
  Item root_;
};

// Only the windows' thread uses this.
std::optional<TreeItems> items;
HWND report_page = 0, setup_page = 0;
bool setup_shown = false;
bool tree_timer_runs = false;

// ---- Pages

void ShowPage(bool setup) {
  setup_shown = setup;
  ShowWindow(setup ? report_page : setup_page, SW_HIDE);
  ShowWindow(setup ? setup_page : report_page, SW_SHOW);
  // The report isn't refreshed while it is hidden, so it has to catch up when it is shown.
  if (!setup) RefreshView(report_page, items->SelectedPath());
}

// Looks the node up afresh, since it may have been pruned while its item is still in the tree. No
// game can be started during a search.
void EnableJoin() {
  const auto node = DetailsOfNode(items->SelectedPath());
  EnableButton(IDC_JOIN, node && !node->launch_host.empty() && !SearchRuns());
}

void OnSelectionChanged() {
  HWND tabs = Control(IDC_TABS);
  // The set-up tab exists for games alone. It has index 1, so a count above 1 means that it is
  // there.
  const bool is_game = items->SelectedDepth() == 2, has_tab = SendMessage(tabs, TCM_GETITEMCOUNT) > kSetupTab;
  if (is_game && !has_tab) TabCtrl_InsertItem(tabs, kSetupTab, LoadString(text::kGameSetup));
  if (!is_game && has_tab) {
    SendMessage(tabs, TCM_DELETEITEM, kSetupTab);
    // Selecting a tab by message sends no TCN_SELCHANGE, so the pages are switched by ShowPage at
    // the end.
    SendMessage(tabs, TCM_SETCURSEL, kDetailsTab);
  }
  // Fills the fields for the newly selected game, which may differ from the one they were last
  // filled for.
  if (is_game && setup_shown) ShowGameSetup(setup_page, items->SelectedPath());
  EnableJoin();
  ShowPage(is_game && setup_shown);
}

void OnTabChanged() {
  const bool setup = SendMessage(Control(IDC_TABS), TCM_GETCURSEL) == kSetupTab;
  if (setup) ShowGameSetup(setup_page, items->SelectedPath());
  ShowPage(setup);
}

// ---- Commands

void LaunchGame() {
  ViewTrace({"LaunchGame"});
  const std::string path = items->SelectedPath();
  const auto node = DetailsOfNode(path);
  // The game is the path's first name: "Chess/Club" asks for the Launch of "Chess".
  const LaunchExport launch = FindLaunch(path.substr(0, path.find('/')));
  if (!node || node->launch_host.empty() || !launch) return;
  // Launch may call LocateGame, which handles messages while it searches; the disabled button
  // keeps a second start from beginning meanwhile.
  EnableButton(IDC_JOIN, false);
  if (launch(node->launch_host.c_str(), node->launch_port, LocateGame) == kGameNotStarted)
    SetStatus(LoadString(text::kGameNotStarted), false);
  // Works the state out again instead of just enabling, because the node or the selection may have
  // changed during the launch.
  EnableJoin();
}

void OnCommand(unsigned id) {
  ViewTrace({"WM_COMMAND"});
  switch (id) {
    case IDCANCEL:
      PostQuitMessage(0);
      return;
    case IDC_REFRESH:
      // Switched off before the queue is filled. In the other order a fast worker could enable the
      // button first, and this call would leave it off.
      EnableRefresh(false);
      // With nothing queued, no worker would switch the button on again.
      if (!ReCalcTree(items->SelectedPath())) EnableRefresh(true);
      return;
    case IDOK:  // Enter
      // Enter in another control must not start a game, nor may it get round a disabled Join
      // button.
      if (GetFocus() != Control(IDC_TREE) || !IsWindowEnabled(Control(IDC_JOIN))) return;
      [[fallthrough]];
    case IDC_JOIN:
      LaunchGame();
  }
}

void OnNotify(const NMHDR& notice) {
  // Controls can send notices while OnInitDialog is still at work, and the handlers below need
  // items.
  if (!items) return;
  if (notice.idFrom == IDC_TREE && notice.code == TVN_SELCHANGED) OnSelectionChanged();
  if (notice.idFrom == IDC_TREE && notice.code == NM_DBLCLK && IsWindowEnabled(Control(IDC_JOIN))) LaunchGame();
  if (notice.idFrom == IDC_TABS && notice.code == TCN_SELCHANGE) OnTabChanged();
}

// ---- What other threads have to show

void OnUpdate() {
  const Update update = pending_update.Take();
  if (update.status) {
    SetDlgItemText(main_window, IDC_STATUS, update.status->text);
    // Both marks lie at the same place, so one is hidden before the other is shown.
    ShowWindow(Control(update.status->good ? IDC_FAILURE : IDC_GOOD), SW_HIDE);
    ShowWindow(Control(update.status->good ? IDC_GOOD : IDC_FAILURE), SW_SHOWNA);
  }
  if (update.refresh != Update::Button::kUnchanged)
    EnableButton(IDC_REFRESH, update.refresh == Update::Button::kEnable);
  // Starting it anew would put the tree off for as long as nodes arrive.
  if (update.tree && !std::exchange(tree_timer_runs, true)) SetTimer(main_window, kTreeTimer, kTreeDelay);
}

// Workers report a change after they have stopped counting as running, so the pass after the last
// query can also remove items.
void OnTreeTimer() {
  // A Windows timer repeats until it is killed, and one pass is enough.
  KillTimer(main_window, kTreeTimer);
  tree_timer_runs = false;
  // While queries run, a missing server may be about to be added again.
  items->Adjust(!QueriesRun());
  EnableJoin();
  if (!setup_shown) RefreshView(report_page, items->SelectedPath());
}

// ---- The window

void LayoutMainWindow() {
  // A minimized window has no useful client area to divide.
  if (IsIconic(main_window)) return;
  const RECT client = GetClientRect(main_window);
  const int width = client.right, height = client.bottom;
  auto height_of = [](unsigned id) { return Height(GetWindowRect(Control(id))); };
  auto width_of = [](unsigned id) { return Width(GetWindowRect(Control(id))); };
  // The tree gets two fifths, rounded down: a width of 399 gives 399 / 5 * 2 = 158 for the tree
  // and 241 for the tabs.
  const int top = height_of(IDC_BANNER), left = width / 5 * 2, right = width - left;
  // In a very low window the fixed heights exceed the client area; 0 then keeps the height from
  // turning negative.
  const int middle = std::max(height - top - height_of(IDC_JOIN) - height_of(IDC_STATUS), 0);
  const int mark = height_of(IDC_FAILURE), mark_width = width_of(IDC_FAILURE);

  // The places are gathered first, so that all controls are moved in one call.
  std::vector<WINDOWPOS> places;
  auto place = [&](HWND window, int x, int y, int cx, int cy) {
    places.push_back({window, 0, x, y, cx, cy, SWP_NOZORDER | SWP_NOACTIVATE});
  };
  place(Control(IDC_BANNER), std::max((width - width_of(IDC_BANNER)) / 2, 0), 0, width_of(IDC_BANNER), top);
  place(Control(IDC_TREE), 0, top, left, middle);
  place(Control(IDC_TABS), left, top, right, middle);
  place(Control(IDC_REFRESH), 0, height - height_of(IDC_REFRESH) - mark, left, height_of(IDC_REFRESH));
  place(Control(IDC_JOIN), left, height - height_of(IDC_JOIN) - mark, right, height_of(IDC_JOIN));
  place(Control(IDC_STATUS), mark_width, height - height_of(IDC_STATUS), width - mark_width, height_of(IDC_STATUS));
  for (unsigned id : {IDC_GOOD, IDC_FAILURE}) place(Control(id), 0, height - mark, mark_width, mark);
  // The page keeps 5 pixels free at the left, right and bottom of the tab control and 25 at the
  // top, where the tabs are. A tab control 241 wide leaves 231 for it.
  for (HWND page : {report_page, setup_page})
    place(page, left + 5, top + 25, std::max(right - 10, 0), std::max(middle - 30, 0));
  SetWindowPositions(places);
  if (!setup_shown) UpdateWindow(report_page);
}

// A missing key or value counts as no.
bool IsAustralian() {
  HKEY key = nullptr;
  RegValue language;
  constexpr const char* kPath = "Software\\Corvane Networks PLC\\Tessaril";
  if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, kPath, KEY_READ, &key) != ERROR_SUCCESS) return false;
  const bool known = RegQueryValueEx(key, "Language", &language) == ERROR_SUCCESS;
  RegCloseKey(key);
  return known && language.data == "ENAU";
}

// The path "" names the root, which exists from the start, so these calls add no node and don't
// set off a tree pass.
void DescribeRoot() {
  SetAttribute("", "Description", LoadString(text::kQuorViewTitle).c_str());
  if (auto version = CShedworkUtil().GetFileVersion()) SetAttribute("", "Version", version->c_str());
  SetAttribute("", "Copyright", LoadString(IsAustralian() ? text::kCopyrightAustralia : text::kCopyright).c_str());
  SetAttribute("", "Developers", LoadString(text::kDevelopers).c_str());
  UpdateTree("");
}

// The order matters: Control needs main_window, the layout needs both pages, and ShowPage needs
// items to find the selected path. The root is described before its report is first shown.
void OnInitDialog(HWND window) {
  ViewTrace({"WM_INITDIALOG"});
  main_window = window;
  SendMessage(window, WM_SETICON, 0, reinterpret_cast<LPARAM>(LoadIcon(picture::kQuorView)));
  TabCtrl_InsertItem(Control(IDC_TABS), kDetailsTab, LoadString(text::kGameDetails));
  report_page = CreateReportPage(window);
  setup_page = CreateSetupPage(window);
  // Puts both pages in front of the tab control, on whose area they lie.
  for (HWND page : {setup_page, report_page})
    SetWindowPos(page, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
  DescribeRoot();
  // From here on WM_SIZE and notices are acted upon.
  items.emplace(Control(IDC_TREE));
  LayoutMainWindow();
  ShowPage(false);
  SetFocus(Control(IDC_TREE));
}

LRESULT MainWndProc(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  // Made once and kept, because it is handed out for every repaint.
  static const HBRUSH black = CreateSolidBrush(RGB(0, 0, 0));
  switch (message) {
    case WM_INITDIALOG:
      OnInitDialog(window);
      return false;  // the focus stays in the tree
    case WM_SIZE:
      // Sizes that arrive before the pages and items exist are skipped; OnInitDialog does the
      // first layout itself.
      if (items) LayoutMainWindow();
      return 0;
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC:
      SetTextColor(reinterpret_cast<HDC>(wparam), RGB(255, 255, 255));
      // Matches the black brush returned below; otherwise the text would stand on a background of
      // another colour.
      SetBkColor(reinterpret_cast<HDC>(wparam), RGB(0, 0, 0));
      return reinterpret_cast<LRESULT>(black);
    case WM_COMMAND:
      OnCommand(LOWORD(wparam));
      return 0;
    case WM_NOTIFY:
      OnNotify(*reinterpret_cast<const NMHDR*>(lparam));
      return 0;
    case WM_TIMER:
      OnTreeTimer();
      return 0;
    case SM_EVENT:
      // WSAAsyncSelect delivers the socket's number in wparam.
      OnSocketEvent(SOCKET(wparam));
      return 0;
    case SM_UPDATE:
      OnUpdate();
      return 0;
  }
  return 0;
}

}  // namespace

HWND CreateMainWindow() { return CreateDialog(IDD_MAIN, 0, MainWndProc); }
HWND MainWindow() { return main_window; }

void SetStatus(std::string_view text, bool good) {
  ViewTrace({"SetStatus", text});
  // Copies the text, because the window shows it later, when the caller's string may be gone.
  pending_update.Post([&](Update& update) { update.status = {std::string(text), good}; });
}
void EnableRefresh(bool on) {
  pending_update.Post(
      [&](Update& update) { update.refresh = on ? Update::Button::kEnable : Update::Button::kDisable; });
}
void TreeChanged() {
  pending_update.Post([](Update& update) { update.tree = true; });
}

}  // namespace quorview
