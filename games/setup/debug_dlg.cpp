/*
 * Polls the client and shows what it finds. OnInitDialog starts a timer, and each tick runs
 * ShowState, ShowNumbers and ShowLog in turn. The state rows are overwritten and the number lists
 * rebuilt from the live values, while the log lines are added to what the output and message lists
 * already hold. For that reason the reset button has only those two lists to empty.
 */
#include "games/setup/debug_dlg.h"

#include "games/client/api/client_api.h"
#include "outside/languages/english/setup.h"

namespace games {
namespace {

// In milliseconds, as SetTimer takes it.
constexpr unsigned kRefreshInterval = 1000;
constexpr std::size_t kLineLength = 62;

// The list follows its new rows unless the user has gone back in it.
void Append(CTSListBox& list, const std::string& line) {
  // Must be worked out before the row is added, which changes the count. With five rows and row 4
  // selected, the new row 5 is selected; with row 2 selected, the selection stays.
  const bool follows = list.GetListIndex() == list.GetCount() - 1;
  const int row = list.AddItem(skin::Escape(line));
  if (follows) list.SetListIndex(row);
}

}  // namespace

const MessageMap& CDebugDlg::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(WM_TIMER, &CDebugDlg::OnTimer),
                                  OnCommand(kResetButton, &CDebugDlg::OnClickDebugReset),
                                  OnCommand(kOkButton, &CDebugDlg::OnClickDebugOk),
                              }};
  return map;
}

skin::Form CDebugDlg::Layout() {
  using namespace skin;
  constexpr SIZE kSize{kLobbyPanel.cx, 440};
  constexpr int kStateWidth = 216, kNameWidth = 88, kNumbersHeight = 104;
  state_.SetColumns({kNameWidth, 0});
  Item numbers = Row({Above(text::kDebugBrowsers, Put(browsers_, kBrowsersList)),
                      Above(text::kDebugQueue, Put(queue_, kQueueList)),
                      Above(text::kDebugMessages, Put(messages_, kMessagesList)),
                      Above(text::kDebugHelpIds, Put(help_ids_, kHelpIdsList))});
  return Popup(Title(text::kDebugTitle),
               {Row({Above(text::kDebugState, Put(state_, kStateList)).Width(kStateWidth),
                     Column({std::move(numbers).Height(kNumbersHeight),
                             Above(text::kDebugOutput, Put(output_, kOutputList))})})},
               {Button(kResetButton, text::kTimesReset), Button(kOkButton, text::kOk).Default()}, kSize);
}

// The timer is not the dialog's poll timer, which a message box would restart at the polling rate.
bool CDebugDlg::OnInitDialog() {
  InitDialog();
  SetTimer(kRefreshTimer, kRefreshInterval);
  // The first pass is made by hand, or the lists would stay empty until the first tick a second
  // later.
  OnTimer(kRefreshTimer, 0);
  return true;
}

LRESULT CDebugDlg::OnTimer(WPARAM id, LPARAM) {
  // Timers with another id, such as the poll timer, are left to the default handling.
  if (id != kRefreshTimer) return Default();
  ShowState();
  ShowNumbers();
  ShowLog();
  return 0;
}

// ShowState matches rows by position and does not remove any, so each call has to return the same
// rows in the same order. A value that is missing is given as an empty string or "None" rather
// than left out.
std::vector<std::pair<const char*, std::string>> CDebugDlg::StateRows() const {
  // Indexed by the number of the client's state, so the order must follow that enumeration, and a
  // state beyond 5 would need a text here.
  constexpr const char* kStates[] = {"None", "Disconnected", "Connecting", "Connected", "Logged in", "Running game"};
  const auto truth = [](bool on) { return on ? "TRUE" : "FALSE"; };
  const auto lock = [](bool on) { return on ? "Locked" : "Unlocked"; };
  const CWnd* const current = FromHandle<CWnd>(app().current_dialog);
  const CTSRegistry& stored = settings();
  // The last row tells only whether a password is stored: the mask has eight characters whatever
  // the password's length.
  return {
      {"Location", current ? RuntimeClassName(*current) : "None"},
      {"State", kStates[int(state().GetState())]},
      {"Nickname", state().nickname},
      {"API lock", lock(api() && api()->busy())},
      {"API owner", api() ? api()->lock_holder() : ""},
      {"HTML lock", lock(state().html_lock)},
      {"Quit queue", std::to_string(state().outstanding_calls)},
      {"User forums", truth(state().user_forums)},
      {"Resolution", state().high_resolution ? "High" : "Low"},
      {"Maximised", truth(state().window_state == WindowState::kMaximised)},
      {"Games", std::to_string(stored.games.size())},
      {"SelGames", std::to_string(stored.games.GetSelectionCount())},
      {"SelGameSupp", std::to_string(stored.games.GetSupportedCount())},
      {"NewInstall", truth(stored.new_installation)},
      {"Channel", stored.channel},
      {"Protocols", stored.protocol},
      {"Billing", stored.billing},
      {"Connection", stored.GetConnectionName()},
      {"Protocol", app().selected_protocol},
      {"Noticeboards", std::to_string(stored.noticeboard_names.size())},
      {"ChapPath", stored.card_applet_path},
      {"ChapUsername", stored.chap_user},
      {"ChapPassword", stored.chap_secret.empty() ? "" : "********"},
  };
}

// The rows are changed where they stand, so that the list stays where the user has scrolled it.
void CDebugDlg::ShowState() {
  int index = 0;
  for (const auto& [name, value] : StateRows()) {
    // Rows are added only on the first pass, when the index reaches the end of the list. Later
    // passes find them all there and just change them.
    if (index == state_.GetCount()) state_.AddItem("");
    state_.ChangeItem(index++, skin::Cells({name, skin::Escape(value)}));
  }
  if (state_.GetListIndex() == CTSListBox::kNone) state_.SetListIndex(0);
}

void CDebugDlg::ShowNumbers() {
  for (CTSListBox* list : {&browsers_, &queue_, &help_ids_}) list->ResetContent();
  for (const CTSDIALOG_ID id : app().open_dialogs) Append(help_ids_, std::to_string(id));
  // The open dialogs need no API and are listed before this. Without an API the other two lists
  // stay empty, as they were reset above.
  if (!api()) return;
  // Lists the numbers of the slots in use: if only 0 and 3 are taken, the rows are 0 and 3.
  for (std::size_t slot = 0; slot < api()->browse_slots().size(); slot++)
    if (api()->browse_slots()[slot]) browsers_.AddItem(std::to_string(slot));
  for (const mtype kind : api()->StoredKinds()) queue_.AddItem(std::to_string(unsigned(kind)));
}

void CDebugDlg::ShowLog() {
  for (const std::string& line : app().event_log.TakeLines()) {
    if (line.starts_with(CTSEventLog::kEventMark)) {
      // Drops one character, so the event mark has to be one character long.
      Append(messages_, line.substr(1));
      continue;
    }
    // Long lines are cut by length, not at words. One of 130 characters gives rows of 62, 62 and
    // 6, the last two indented by two spaces. An empty line gives no row.
    for (std::size_t start = 0; start < line.size(); start += kLineLength)
      Append(output_, (start ? "  " : "") + line.substr(start, kLineLength));
  }
}

void CDebugDlg::OnClickDebugReset() {
  output_.ResetContent();
  messages_.ResetContent();
}

}  // namespace games
