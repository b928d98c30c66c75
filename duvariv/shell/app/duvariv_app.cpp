/*
 * Starts and ends the program, and owns in one Parts the objects that other code reaches through
 * the Get functions. InitInstance turns a second instance away, loads the configuration, opens the
 * frame and lets StartUp sign the user on and open the files. It then posts a message that either
 * carries the start on or closes the window. FinishStart does what is left: a pending sign-up, or
 * else going online and the command line's request. The Get functions go through `running`, so
 * they work only between the constructor and the destructor of the application.
 */
#include "duvariv/shell/app/duvariv_app.h"

#include "core/app/inter_app.h"
#include "core/records/program_kind.h"
#include "duvariv/commands.h"
#include "duvariv/costs/tariff_cache.h"
#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/ras/ras_dialler.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/dial/windows/script_dialogs.h"
#include "duvariv/messages.h"
#include "duvariv/shell/app/file_care.h"
#include "duvariv/shell/app/guide.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/app/sign_on.h"
#include "duvariv/shell/app/strings.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/first_start/first_start.h"
#include "duvariv/shell/frame/main_frame.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/shell/text/unattended.h"
#include "duvariv/signup/windows/sign_up.h"
#include "duvariv/tools/windows/tool_commands.h"
#include "platform/base/sync.h"
#include "platform/dialogs/dialog.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/sign_on/handed_command.h"

namespace duvariv {

// The order of the members matters: most are built from references to earlier ones, as calls is
// from configuration and online from calls and work. They are destroyed in reverse, after the body
// of the destructor has run.
struct DuvarivApp::Parts {
  ~Parts() {
    SetUnattendedTeller([](const Alert&) {});  // The line may still have to be hung up, and nobody could read a box.
    GetUserRights() = {};
    if (instance_mutex) CloseHandle(instance_mutex);
  }

  CoreWindows core_windows{MailProgram::kDuvariv};
  HANDLE instance_mutex = nullptr;
  store::UserFiles files;
  Configuration configuration{GetConfigFolder(), files};
  CallLog calls{configuration.folder(), configuration.settings()};
  TariffCache tariffs{configuration.folder(), calls.carriers()};
  RasDialler dialler{configuration, calls};
  OnlineWork work{configuration};
  OnlineState online{configuration, calls, work};
  SignUp sign_up{configuration};
  // has_started keeps the result of StartUp. was_set_up says that a wizard's connection was
  // applied in this run, and GoOnlineAtStart uses it up.
  bool has_started = false, was_set_up = false;
};

namespace {

DuvarivApp::Parts* running = nullptr;

}  // namespace

Configuration& GetConfiguration() { return running->configuration; }
CallLog& GetCallLog() { return running->calls; }
TariffCache& GetTariffs() { return running->tariffs; }
OnlineState& GetOnlineState() { return running->online; }
OnlineWork& GetOnlineWork() { return running->work; }
SignUp& GetSignUp() { return running->sign_up; }
// Null while there is no main window, or when it isn't a MainFrame, so callers have to test it.
MainFrame* GetMainFrame() { return dynamic_cast<MainFrame*>(AfxGetMainWnd()); }
HWND GetMainWindow() { return GetMainFrame() ? GetMainFrame()->m_hWnd : 0; }
bool HasStarted() { return running->has_started; }

DuvarivApp::DuvarivApp() : parts_(std::make_unique<Parts>()) {
  // All of Parts is built before this line, so the constructors of its members must not call the
  // Get functions: `running` is still null for them.
  running = parts_.get();
  m_pszAppName = LoadString(text::kApplicationName);
}

DuvarivApp::~DuvarivApp() {
  // While a box tells that the settings can't be saved, the next start would do nothing.
  const UnattendedAlerts unread;
  // `running` is cleared only after this, as code that runs while the parts are destroyed may
  // still go through it.
  parts_.reset();
  SetUnattendedTeller(nullptr);
  running = nullptr;
}

const MessageMap& DuvarivApp::Messages() {
  static const MessageMap map{
      CWinApp::Messages(), {OnCommand(command::kGuide, &DuvarivApp::OnHelp), OnCommand(ID_HELP, &DuvarivApp::OnHelp)}};
  return map;
}

void DuvarivApp::OnHelp() { ShowDuvarivGuide(); }

int DuvarivApp::DoMessageBox(std::string_view text, UINT type) { return AlertBoxText(0, type, {}, text); }

// ---- Start-up

bool DuvarivApp::InitInstance() {
  SetProgramKind(ProgramKind::kDuvariv);
  StartAlertThread();
  // The teller uses the work in Parts, which is why the destructor of Parts replaces it before the
  // members go.
  SetUnattendedTeller([](const Alert& alert) { running->work.Warn(alert); });
  // The order keeps a second instance from loading the configuration at all.
  if (!IsOnlyInstance() || !parts_->configuration.Load()) return false;
  parts_->dialler.Start();
  LoadMouseOptions(parts_->configuration.settings());
  auto* frame = new MainFrame;
  if (!frame->Open()) return false;
  m_pMainWnd = frame;
  SetDefaultAlertOwner(*frame);
  // The main window has to be set by now, because StartUp takes it as the owner of its dialogs.
  parts_->has_started = StartUp();
  // If the main window was cleared during StartUp, `frame` must not be used any more.
  if (!m_pMainWnd) return false;
  // The message is posted, so it waits for the message loop. A failed StartUp thus still returns
  // true here, and the program ends through WM_CLOSE.
  frame->PostMessage(parts_->has_started ? msg::kStarted : WM_CLOSE);
  return true;
}

bool DuvarivApp::IsOnlyInstance() {
  parts_->instance_mutex = CreateMutex(false, "LarkmoorDuvarivMutex");
  // CreateMutex also returns a handle when the mutex exists, so only the error code tells, and no
  // other call may come between. Without any handle the program counts as the only instance.
  if (!parts_->instance_mutex || GetLastError() != ERROR_ALREADY_EXISTS) return true;
  ::PostMessage(HWND_BROADCAST, RegisterWindowMessage(kFocusMessage));
  // Only a first argument that reads as a Telnet request is handed to the running instance.
  if (!m_arguments.empty() && ParseTelnetRequest(m_arguments.front()))
    static_cast<void>(HandCommandOver(m_arguments.front()));
  return false;
}

bool DuvarivApp::StartUp() {
  Configuration& configuration = parts_->configuration;
  const HWND owner = GetMainWindow();
  RemoveFromRunList(configuration);
  UpdateTariffs(configuration);
  UpdateAccessScripts(configuration);

  std::optional<WizardAnswers> answers;
  if (!FindInstallation(configuration)) {
    answers = RunFirstTimeWizard(owner, configuration, WizardMode::kNewUser);
    if (!answers || !MakeInstallation(configuration, *answers)) return false;
  }
  if (!SignOn(owner, configuration)) return false;
  // Files that stay closed don't end the start, but they rule out the second wizard below.
  const bool has_files = OpenFilesOrOfferRepair(owner);

  ScriptDialogs questions(owner);
  if (!StartupProviderSetup(configuration, questions)) return false;
  // This wizard is for an installation that was found without an access account. Answers from the
  // first wizard skip it, so nobody is asked twice.
  if (!answers && has_files && !HasAccessAccount(configuration)) {
    if (!GetUserRights().Check(kAdministrateDuvariv, text::kNotSetUpTitle)) return false;
    answers = RunFirstTimeWizard(owner, configuration,
                                 configuration.IsInitial() ? WizardMode::kKnownUser : WizardMode::kShort);
    if (!answers) return false;
  }
  // The set-up is marked as done even if the connection can't be applied; that is only logged, and
  // was_set_up stays false.
  if (answers) {
    configuration.MarkSetUp();
    parts_->was_set_up = ApplyWizardConnection(configuration, questions, *answers);
    if (!parts_->was_set_up) LogTimedId(text::kSetUpUnfinished);
  }

  static_cast<void>(parts_->calls.Load());
  parts_->work.Reconfigure();
  GetInterApp().Announce(owner);
  // If the settings can't be saved, the start counts as failed and InitInstance posts WM_CLOSE.
  return configuration.settings().Save();
}

void GoOnlineAtStart() {
  if (!running->work.IsOpen() || !HasAccessAccount(running->configuration)) return;
  // The first start after the set-up goes online as if the user had asked, whatever
  // online_at_start says. The exchange clears the flag, so a later call follows the setting.
  if (std::exchange(running->was_set_up, false))
    running->online.ToggleOnline(OnlineState::Request::kByUser);
  else if (ProgramSettings::Read(running->configuration.settings()).online_at_start)
    running->online.ToggleOnline(OnlineState::Request::kAutomatic);
}

void FinishStart() {
  // A pending sign-up takes the place of going online and of the command line's request, even when
  // it doesn't close the program.
  if (running->configuration.IsSignUpPending()) {
    if (running->sign_up.Run() == SignUp::Next::kClose) ::PostMessage(GetMainWindow(), WM_CLOSE);
    return;
  }
  GoOnlineAtStart();
  const std::vector<std::string>& arguments = AfxGetApp()->m_arguments;
  if (!arguments.empty() && GetMainFrame()) GetMainFrame()->HandleRequest(arguments.front());
}

int DuvarivApp::ExitInstance() {
  SetDefaultAlertOwner(0);
  // The order matters: the work ends before the window goes, the files close after both, and the
  // settings are saved last, when the places of the windows are known.
  parts_->work.Close();
  if (m_pMainWnd) m_pMainWnd->DestroyWindow();  // it is still there when the desktop's session ends
  if (parts_->has_started) GetInterApp().Withdraw();
  parts_->files.Close();
  {
    const UnattendedAlerts unread;  // Only places of windows are new here.
    parts_->configuration.settings().Save();
  }
  StopAlertThread();
  return CWinApp::ExitInstance();
}

}  // namespace duvariv
