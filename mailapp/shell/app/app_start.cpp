// Start-up: from the command line to the desk as the user left it.
#include <ctime>

#include "core/app/postmortem.h"
#include "core/app/window_messages.h"
#include "core/base/busy_cursor.h"
#include "core/base/clock.h"
#include "core/base/memory.h"
#include "core/file/path_names.h"
#include "core/records/program_kind.h"
#include "mailapp/display/display_environment.h"
#include "mailapp/display/display_objects.h"
#include "mailapp/editor/spelling/start_spelling.h"
#include "mailapp/editor/spelling/windows/view_spelling.h"
#include "mailapp/shell/app/app_services.h"
#include "mailapp/shell/app/command_line.h"
#include "mailapp/shell/app/strings.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "mailapp/windows/boxes/tray_notices.h"
#include "mailapp/windows/news/open_news.h"
#include "mailapp/windows/writers/open_writer.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "store/setup/file_checks.h"
#include "store/setup/strings.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/settings/name_dialog.h"
#include "uikit/sign_on/handed_command.h"
#include "uikit/sign_on/sign_on_dialog.h"

namespace mailapp {
namespace {

constexpr std::uint64_t kMemoryNeeded = 3 << 20;
constexpr unsigned kFilesNeeded = 25;
constexpr int kStartFailed = 1;

void InstallCrashReport() {
  const std::string program = GetModuleFileName();
  core::InstallPostmortem({.report = core::AddTrailingSlash(GetConfigFolder()) + "PROBLEML.TXT",
                           .header_lines = {program + " : " + core::FileModifiedTime(program).FormatLong()}});
}

// The stamp is the time of the program's file: "Mar  5 2024" and "09:30:00".
bool StampBuild(store::AdminFile& admin) {
  constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
  const auto seconds = std::time_t(core::FileModifiedTime(GetModuleFileName()).Seconds());
  std::tm built{};
  gmtime_r(&seconds, &built);
  return admin.StampBuild(core::FormatStr("%1 %2!2ld! %3!ld!", kMonths.substr(std::size_t(built.tm_mon) * 3, 3),
                                          built.tm_mday, built.tm_year + 1900),
                          core::FormatStr("%1!02ld!:%2!02ld!:%3!02ld!", built.tm_hour, built.tm_min, built.tm_sec));
}

uikit::PathChecks MakePathChecks() {
  const auto with = [](bool (*confirm)(const store::DataPaths&)) {
    return [confirm](const uikit::FilePaths& paths) { return confirm({paths.admin, paths.mail, paths.news}); };
  };
  const store::DataPaths usual = store::DataPaths::Usual();
  return {{usual.admin, usual.mail, usual.news},
          with(store::ConfirmAdminFile),
          with(store::ConfirmMailFiles),
          with(store::ConfirmNewsFiles)};
}

void ShowConfigurationMissing(const std::vector<unsigned>& missing) {
  uikit::AlertRequest request;
  for (unsigned item : missing) request.AppendId(item, uikit::kAlertBlock);
  request.AppendId(missing.size() == 1 ? text::kHasNotBeenSetUp : text::kHaveNotBeenSetUp);
  request.AppendId(text::kUseDuvarivToCorrect);
  uikit::AlertStopId(0, text::kIncompletelyConfigured, request);
}

}  // namespace

bool AppOff::InitInstance() {
  core::SetProgramKind(core::ProgramKind::kMail);
  services_ = std::make_unique<Services>();
  uikit::StartAlertThread();
  const CommandLine line = ParseCommandLine(m_arguments);
  if (!ClaimInstance(line)) return false;
  if (!(CreateMainFrame() && SignOn(line) && CheckSite() && ReadFullName() && OpenUserFiles() && OpenDesk())) {
    exit_code_ = kStartFailed;
    return false;
  }
  FinishStart(line);
  return true;
}

// False when the program runs already: that copy then comes to the front, and carries out the command.
bool AppOff::ClaimInstance(const CommandLine& line) {
  SetLastError(0);
  services_->instance.handle = CreateMutex(false, "LarkmoorLarkmoorMutex");
  // On a full disk it can't be made. The files' locks still keep a user from signing on twice.
  if (!services_->instance.handle || GetLastError() != ERROR_ALREADY_EXISTS) return true;
  PostMessage(HWND_BROADCAST, FocusMessage());
  if (ParseOutsideCommand(line.command) && !uikit::HandCommandOver(line.command)) exit_code_ = kStartFailed;
  return false;
}

// The frame stays hidden, and owns no dialogs, until a user has signed on: desktops hide a dialog with its owner.
bool AppOff::CreateMainFrame() {
  auto* frame = new FrameOff;
  frame->m_strTitle = m_pszAppName;
  if (!frame->LoadFrame(kMainWindow)) return false;
  services_->frame = frame;
  services_->frame_window = *frame;
  return true;
}

bool AppOff::SignOn(const CommandLine& line) {
  core::ProfileFile program_settings(store::GetMailSettingsPath(), core::ProfileFile::Access::kOpenForEachUse);
  if (program_settings.GetBool("PATHS", {}, "PostMortem", true)) InstallCrashReport();
  store::UserFiles& files = services_->files;
  // Whoever the online program names must not find himself in the mail of the last user.
  const store::DataPaths paths = line.paths.admin.empty() ? store::DataPaths::Read(program_settings) : line.paths;
  const bool signed_on =
      line.user.empty() ? files.SignOnAlone(program_settings) : files.SignOnFromCommandLine(paths, line.user, {});
  if (!signed_on && !AskForSignOn(program_settings, paths, line.user)) return false;
  store::DataPaths::StoreMoved(program_settings, store::GetOnlineSettingsPath());
  core::GetUserRights().SetTables(installation().seats);
  core::GetUserRights().SignOn(seat(), files.rights());
  static_cast<void>(StampBuild(*installation().admin));  // A full disk must not keep anybody from reading mail.
  return true;
}

// The given paths hold until the user picks others.
bool AppOff::AskForSignOn(core::ProfileFile& program_settings, const store::DataPaths& given, const std::string& name) {
  const store::DataPaths remembered = store::DataPaths::Read(program_settings);
  const auto read_paths = [&] {
    const store::DataPaths chosen = store::DataPaths::Read(program_settings);
    return chosen == remembered ? given : chosen;
  };
  const store::DataPaths paths = read_paths();
  if (!core::PathExists(paths.AdminFile()) && !core::PathExists(paths.AdminCopy()) &&
      !core::IsAccessDenied(paths.AdminFile())) {
    // At the very first start nobody can sign on yet, unless there are files in another place.
    if (!program_settings.GetString("PATHS", {}, "Adminpath1").empty() || given != remembered)
      store::ReportPathProblem(text::kCheckPathOrCreateFiles, paths.admin);
    else if (uikit::AlertChoiceId(0, MB_ICONINFORMATION, false, text::kNotSetUpTitle,
                                  uikit::AlertRequest(text::kStartDuvarivFirst), text::kCloseButton,
                                  text::kOtherFilesButton) != uikit::kAlertSecond)
      return false;
  }
  const auto sign_on = [&](const std::string& user, const std::string& password) {
    using SignedOn = store::UserFiles::SignedOn;
    const SignedOn result = files().SignOn(read_paths(), user, password);
    if (result == SignedOn::kDone) return uikit::SignOnResult::kDone;
    return result == SignedOn::kRefused ? uikit::SignOnResult::kRefused : uikit::SignOnResult::kFailed;
  };
  const auto is_known = [&](const std::string& user) {
    store::AdminEntry entry;
    return installation().admin->FindEntry(user, store::AdminEntry::kUser, entry) != store::Found::kNone;
  };
  return uikit::RunSignOnDialog(0, LoadString(text::kOfflineProgram), program_settings,
                                {sign_on, is_known, MakePathChecks(), name});
}

bool AppOff::CheckSite() {
  const store::SiteValues site = installation().site->values();
  std::vector<unsigned> missing;
  if (site.domain.empty()) missing.push_back(text::kLocalDomainName);
  if (site.accepted_domains.empty()) missing.push_back(text::kAcceptanceDomains);
  if (!installation().site->ApplyZone(core::GetClock())) missing.push_back(text::kLocalTimezone);
  if (!missing.empty()) ShowConfigurationMissing(missing);
  return missing.empty();
}

bool AppOff::ReadFullName() {
  store::AdminEntry user;
  if (installation().admin->ReadEntry(seat(), user) != store::Found::kFound) return false;
  user_name_ = user.name;
  full_name_ = user.full_name;
  if (!full_name_.empty()) return true;
  uikit::NameDialog dialog(0);
  if (dialog.DoModal() != IDOK) return false;
  full_name_ = dialog.GetFullName();
  return installation().admin->SetFullName(seat(), full_name_);
}

// The settings come first: while they are held open, the same user can't sign on elsewhere.
bool AppOff::OpenUserFiles() {
  const std::string folder = user_folder();
  core::CreateDirectoryPath(folder);
  if (!core::CheckStartupResources(kMemoryNeeded, kFilesNeeded) || !settings().Load(folder + "LARKMOOR.INI") ||
      !files().Open([&] { return services_->score_rules.Load(folder + "SCORE"); }))
    return false;
  ConnectTrayNotices(mail());
  InstallDisplayObjects();
  GetDisplayEnvironment() = {.settings = &settings(), .user_folder = folder, .is_online = FrameOff::IsDuvarivOnline};
  StartNews(score_rules());
  StartSpelling(settings(), folder);
  InstallEditorSpelling();
  const auto lists = installation().seats->lists();
  std::uint16_t last_seat = seat();
  for (const store::User& user : lists->users) last_seat = std::max(last_seat, user.seat);
  return installation().mail->EnsureSeatBoxes(last_seat).has_value();
}

void AppOff::FinishStart(const CommandLine& line) {
  CWinApp::OnIdle(0);  // A question may keep the loop from asking for the state of buttons and indicators.
  {
    const core::BusyCursor busy;
    CheckUnplacedSubscriptions();
    ReloadAllIdentities();
    frame().SendMessageToDescendants(wm::kSavePlacement);  // in case this session has no orderly end
    ReopenWriters();
    settings().Save();
    if (CMDIChildWnd* active = frame().MDIGetActive(); active && settings().GetBool("MAIN", {}, "ChildMax", false))
      active->MDIMaximize();
    starting_ = false;
    last_input_ = GetTickCount();
    frame().AnnounceStart();
  }
  CWinApp::OnIdle(0);  // So may a tip.
  if (!frame().RunCommand(line.command)) services_->tips.ShowTipsDialog(main_window());
}

}  // namespace mailapp
