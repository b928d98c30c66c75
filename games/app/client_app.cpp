/*
 * Starts the client, keeps what lives as long as the process, and takes it down again.
 * InitInstance runs its steps in a fixed order: the check for a second copy, the API library, the
 * settings, the language library named by them, the client API and at last the main window. A step
 * that fails tells the user and ends the start. ExitInstance goes back through them, testing for
 * what may not have been set up. The settings and state held here are what the main window works
 * with, including the restart flag that is read at the very end.
 */
#include "games/app/client_app.h"

#include <algorithm>

#include "games/app/background_dlg.h"
#include "games/app/session/direct_play_games.h"
#include "games/app/session/start_program.h"
#include "games/client/api/client_api.h"
#include "games/client/base/product_key.h"
#include "games/client/client_messages.h"
#include "games/client/texts.h"
#include "games/news/au_message_dlg.h"
#include "outside/languages/english/app.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/module.h"
#include "platform/base/sync.h"
#include "platform/frame/standard_commands.h"

namespace games {
namespace {

constexpr std::string_view kDefaultConfiguration = "OEM.REG";

// Returns false in every case, so a caller can show the message and give up in one statement.
bool Fail(const std::string& message) {
  ClientMessageBox(message, MB_ICONERROR);
  return false;
}

bool FailWithReinstall(unsigned reason) { return Fail(ClientText(text::kReinstall, ClientText(reason))); }

bool Ask(unsigned question) { return ClientMessageBox(ClientText(question), MB_YESNO | MB_ICONERROR) == IDYES; }

// Runs at the start as well as at the end, so pages left by a run that broke off are cleared too.
void EmptyPageFolders() {
  for (const char* folder : {"html", "help"}) CFolder::DelTree(UserFile(folder));
}

}  // namespace

CClientApp::CClientApp() = default;
CClientApp::~CClientApp() = default;

const MessageMap& CClientApp::Messages() {
  static const MessageMap map{CTSApp::Messages(), {OnCommand(ID_HELP, &CClientApp::OnHelp)}};
  return map;
}

bool CClientApp::InitInstance() {
  if (!CheckSurroundings()) return false;
  if (tsStart() != ts_error::kOk) return Fail(ClientText(text::kApiNotStarted));
  // Must follow CheckSurroundings: a second copy would otherwise delete the pages of the one still
  // running.
  EmptyPageFolders();
  if (!LoadSettings() || !LoadLanguage()) return false;
  api =
      std::make_shared<CTSClientApi>(state.answer_timeout, state.lock_timeout, state.poll_interval, state.call_timeout);
  state.language_code = settings.language;

  main_window_ = std::make_unique<CBackgroundDlg>(*this);
  // Only a view of the window; main_window_ owns it, and ExitInstance clears this pointer first.
  m_pMainWnd = main_window_.get();
  if (!main_window_->Start()) return false;
  if (settings.HasOption(kOptionShowChecksum))
    ClientMessageBox(ClientText(text::kGamesChecksum, settings.games_list_checksum), MB_ICONINFORMATION);
  return true;
}

// The window goes before the API it calls, and both before the language library and tsStop.
int CClientApp::ExitInstance() {
  m_pMainWnd = nullptr;
  main_window_.reset();
  api.reset();
  if (state.language_library) FreeLibrary(std::exchange(state.language_library, nullptr));
  tsStop();
  // The mark is set only in the copy that made it, so a second copy leaves the first one's files
  // alone.
  if (instance_mark_) {
    EmptyPageFolders();
    DeleteFile(UserFile("hpsw.cki"));
    CloseHandle(std::exchange(instance_mark_, nullptr));
  }
  // Comes after the mark is closed, or the new process would find it and refuse to run.
  if (state.restart_on_exit && !StartProgram("tessaril.exe")) Fail(ClientText(text::kRestartFailed));
  return CTSApp::ExitInstance();
}

bool CClientApp::CheckSurroundings() {
  // For a name in use CreateMutex still returns a handle, and only the last error tells the
  // difference. That handle is closed and instance_mark_ stays null.
  const HANDLE mark = CreateMutex(false, "Tessaril Client");
  if (mark && GetLastError() == ERROR_ALREADY_EXISTS) {
    CloseHandle(mark);
    return Fail(ClientText(text::kAlreadyRunning));
  }
  instance_mark_ = mark;
  constexpr int kSmallFontsResolution = 96;
  // At 120 dots per inch, for example, the start is refused unless /nowarning is given.
  if (!HasArgument("/nowarning") && GetDeviceCaps(CClientDC(0), LOGPIXELSX) != kSmallFontsResolution)
    return Fail(ClientText(text::kSmallFontsOnly));
  return true;
}

// Returns false if the user declines or the rebuilding fails. A complete installation that is not
// new leaves at the first Load without a question.
bool CClientApp::LoadSettings() {
  // Other programs of the family may have made the key, for a value of their own.
  const bool installed = RegistryKeyExists(HKEY_LOCAL_MACHINE, kProductKey + "\\" + std::string(kConnectionsKey));
  if (!installed && ImportRegistry(ShippedFile(kDefaultConfiguration)) != ERROR_SUCCESS)
    return FailWithReinstall(text::kBuildSettingsFailed);
  settings.LoadInstallation();

  const bool first = settings.new_installation, has_path = !settings.config_path.empty();
  if (!first && settings.Load()) return true;
  // A first run with a configuration path asks nothing; without one it asks whether to use the
  // default file. Later runs get here only when Load failed, and they ask in either case.
  if (first ? !has_path && !Ask(text::kAskDefaultConfiguration)
            : !Ask(has_path ? text::kAskPatchSettings : text::kAskPatchFromDefault))
    return false;
  if (!has_path) settings.config_path = ShippedFile(kDefaultConfiguration);
  (void)settings.Load();  // what it misses comes from the configuration file
  if (!RebuildSettings()) return FailWithReinstall(first ? text::kBuildSettingsFailed : text::kPatchSettingsFailed);
  // The flag is for the first run only; this run keeps it in memory.
  if (first) (void)WriteTessarilNumber("", "NewInstall", 0);
  return true;
}

// Tries the chosen language, then the default one after telling the user. Only when both are
// missing does the start fail.
bool CClientApp::LoadLanguage() {
  state.language_library = LoadLibrary("TSR" + settings.language);
  if (state.language_library) return true;
  Fail(ClientText(text::kLanguageFailed));
  const std::string name = "TSR" + settings.default_language;
  state.language_library = LoadLibrary(name);
  return state.language_library || Fail(ClientText(text::kLibraryMissing, name));
}

// Problems found here are shown but do not stop the program, which is why nothing is returned.
void CClientApp::LoadGamesAndChannels() {
  std::unique_ptr<CAuMessageDlg> progress;
  RefreshDirectPlayGames(settings, [&](const std::string& game) {
    constexpr DWORD kTimeToRead = 1000;
    // Made with the first game reported, so no window flashes up when there is nothing to refresh.
    // Each game then stays readable for a second, so three games take at least three seconds.
    if (!progress) {
      progress = std::make_unique<CAuMessageDlg>(m_pMainWnd);
      progress->Create(true);
    }
    progress->SetText(game);
    Sleep(kTimeToRead);
  });
  progress.reset();

  const bool read = settings.ReadGames();
  const bool has_connection = !settings.GetConnectionName().empty();
  // With this option an empty channel list is no fault, so only the connection and the games are
  // looked at. A missing connection weighs more and asks for a reinstallation.
  if (settings.HasOption(kOptionNoChannels)) {
    if (!has_connection)
      FailWithReinstall(read ? text::kNoConnectionDetails : text::kNoGamesNoConnection);
    else if (!read)
      Fail(ClientText(text::kWithoutGames));
  } else if (!read || settings.channels.empty()) {
    if (has_connection)
      Fail(ClientText(read ? text::kWithoutChannels : text::kWithoutGamesOrChannels));
    else
      FailWithReinstall(read ? text::kNoChannelsNoConnection : text::kNoListNoConnection);
  }
}

void CClientApp::OnHelp() {
  // Sent to CBackgroundDlg::OnShowDialog, which opens the context help for the topmost dialog.
  if (m_pMainWnd && TopDialogId() != kIdNone)
    m_pMainWnd->SendMessage(kShowDialogMessage, kIdContextHelp, TopDialogId());
}

bool CClientApp::HasArgument(std::string_view option) const { return std::ranges::count(m_arguments, option) > 0; }

// Gives an empty text if the option is missing or comes last: with three arguments and the option
// third, the distance to the end is 1 and nothing follows it.
std::string CClientApp::ArgumentAfter(std::string_view option) const {
  const auto found = std::ranges::find(m_arguments, option);
  return m_arguments.end() - found > 1 ? found[1] : "";
}

}  // namespace games
