// What the pages and "Launch Game" start: helpers, Unreal and downloads.
#include "core/base/format.h"
#include "core/base/text.h"
#include "games/launchers/strings.h"
#include "games/launchers/windows/download_dialog.h"
#include "games/launchers/windows/launcher_dialog.h"
#include "platform/base/debug_output.h"
#include "platform/base/process.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/frame/win_app.h"

namespace games {

// Decides for CWebster::Navigate whether an address is loaded as a page: false means that it was
// dealt with here or dropped. The address is passed by reference, so the player's id put in below
// is part of what is then loaded.
bool LauncherDialog::BeforeNavigate(std::string& address) {
  if (core::StartsWithNoCase(address, "Unreal://")) {
    // While a launch or Unreal is under way, a further Unreal address is dropped without a
    // message.
    if (!game_running_) StartUnreal(address);
    return false;
  }
  // The lower-case copy serves the test only, and the server is asked with the case that the link
  // had. "maps.ZIP" is a download, but "a.zip?x=1" does not end in ".zip" and is loaded as a page.
  if (const std::string lower = core::ToLower(address); lower.ends_with(".exe") || lower.ends_with(".zip")) {
    Download(address);
    return false;
  }
  address = WithPlayerId(address, settings_.player_id);
  return true;
}

// The first three states return at once because the load goes on. The last three finish it, and
// with it a launch that consisted of loading a page.
void LauncherDialog::OnStatus(CWebster::Status status) {
  using enum CWebster::Status;
  switch (status) {
    case kConnecting:
      return ShowStatus(text::kPageConnecting);
    case kConnected:
      return ShowStatus(text::kLauncherConnected);
    case kLoading:
      return ShowStatus(text::kPageLoading);
    case kLoaded:
      // This has to be read before EndLaunch below clears game_running_, or a launched page would
      // be reported as an ordinary one.
      ShowStatus(game_running_ ? text::kGameLaunched : text::kPageLoaded);
      break;
    case kFailed:
      ShowStatus(text::kPageFailed);
      break;
    case kCancelled:
      ShowStatus(text::kPageCancelled);
      break;
  }
  if (launches_page_) EndLaunch();
}

void LauncherDialog::OnPageShown() {
  const pages::Page& page = browser_.page();
  title_.SetCaption(page.title().empty() ? WithoutQuery(page.address()) : page.title());
  for (const auto& [button, usable] : {std::pair{&back_, browser_.CanGoBack()}, {&forward_, browser_.CanGoForward()}}) {
    // The focus moves first, so that the keyboard is not left on a disabled button.
    if (!usable && GetFocus() == *button) browser_.SetFocus();
    button->SetEnabled(usable);
  }
}

void LauncherDialog::OnFileSaved(const std::string& address, const std::string& path) {
  RunHelper(settings_.HelperOf(address), path);
}

// A launch takes one of two ways. A file for a helper is fetched and goes on in OnFetched;
// anything else is opened as a page, and OnStatus ends the launch when the load does.
void LauncherDialog::OnLaunch() {
  if (game_running_) return;
  game_running_ = true;
  browser_.SetFocus();
  launch_.SetEnabled(false);
  const std::string address = settings_.LaunchAddress();
  if (!settings_.application.empty() || !settings_.HelperOf(address).empty()) return browser_.Fetch(address);
  browser_.Navigate(address);
  // Set only after Navigate returns: a load that Navigate cancels reports kCancelled during the
  // call, and that must not end this launch.
  launches_page_ = browser_.IsLoading();
  if (!launches_page_) EndLaunch();  // it was a download
}

void LauncherDialog::OnFetched(const std::string& path) {
  const std::string command = settings_.HelperOf(settings_.LaunchAddress());
  // An empty path means that the fetch failed. Its status is already on view, so only the button
  // has to come back.
  if (path.empty() || command.empty()) return EndLaunch();
  RunHelper(command, path);
}

void LauncherDialog::EndLaunch() {
  game_running_ = launches_page_ = false;
  launch_.SetEnabled(settings_.launch_allowed);
}

void LauncherDialog::RunHelper(const std::string& command, const std::string& file) {
  ShowStatus(text::kSpawningHelper);
  const HANDLE process = CreateProcess(HelperArguments(command, file));
  ShowStatus(process ? text::kHelperSpawned : text::kHelperFailed);
  if (!process) return EndLaunch();
  // The list leaves its elements where they are, which matters because the watch's thread uses the
  // watch through its address.
  helpers_.emplace_back(process, m_hWnd, kHelperEndedMessage);
  SetRefreshTimer();
}

void LauncherDialog::OnHelperEnded() {
  // The message does not say which helper it was, so all that have ended go. If two end together,
  // the first message removes both and the second finds none.
  helpers_.remove_if([](const ProcessWatch& helper) { return helper.HasEnded(); });
  SetRefreshTimer();
  // With launch_once the button stays disabled, though links may start games again.
  if (settings_.launch_once)
    game_running_ = false;
  else
    EndLaunch();
  ShowStatus(text::kHelperEnded);
}

void LauncherDialog::StartUnreal(std::string address) {
  core::TrimTrailingBlanks(address);
  if (!address.ends_with('/')) address += '/';
  address += "?name=" + PercentEncode(settings_.user_name);

  const std::optional<std::string> program = UnrealProgram();
  if (!program) {
    AfxMessageBox(LoadString(text::kNoUnreal));
    return;
  }
  if (program->empty()) return OutputDebugString("Path to Unreal is empty\n");
  const std::string arguments[] = {*program, address};
  // The program starts in its own folder: "/games/unreal" gives "/games/". Without a slash, npos +
  // 1 wraps to 0 and the folder is empty.
  const HANDLE process = CreateProcess(arguments, program->substr(0, program->rfind('/') + 1));
  if (!process) {
    // Read before any other call can replace the error.
    const std::string error = std::to_string(GetLastError());
    AfxMessageBox(core::FormatRes(text::kUnrealFailed, error));
    return;
  }
  OutputDebugString("Unreal launched\n");
  game_running_ = true;
  ShowStatus(text::kGameLaunched);
  OutputDebugString("Waiting for Unreal to terminate\n");
  unreal_.emplace(process, m_hWnd, kUnrealEndedMessage);
  SetRefreshTimer();
}

void LauncherDialog::OnUnrealEnded() {
  OutputDebugString("Unreal has terminated\n");
  // Destroying the watch joins its thread, which has nothing left to do after posting, and closes
  // the process handle.
  unreal_.reset();
  game_running_ = false;
  SetRefreshTimer();
}

void LauncherDialog::Download(const std::string& address) {
  CFileDialog chooser;
  chooser.owner = m_hWnd;
  chooser.save = true;
  chooser.flags = OFN_OVERWRITEPROMPT;
  chooser.name = PlainFileName(address.substr(address.rfind('/') + 1));
  chooser.types = {{LoadString(text::kAnyFileType), "*.*"}};
  if (chooser.DoModal() != IDOK) return;
  ShowStatus(text::kLauncherIdle);
  DownloadDialog dialog(m_hWnd, address, chooser.path);
  dialog.DoModal();
  status_.SetCaption(dialog.status());  // The dialog closes too soon for its last word to be read.
}

}  // namespace games
