/*
 * Finds or creates the installation shared with LARKMOOR and signs a user on to it. The paths and
 * the remembered name in the settings link the steps: they are taken over from the mail program's
 * settings or written by a new installation, and SignOn reads them. It tries without a dialog
 * first. Either way the open installation ends up in configuration.files(), which then supplies
 * the seat, the rights and the time zone.
 */
#include "duvariv/shell/app/sign_on.h"

#include "core/file/path_names.h"
#include "core/records/program_kind.h"
#include "duvariv/shell/frame/strings.h"
#include "platform/base/resources.h"
#include "store/setup/create_installation.h"
#include "store/setup/file_checks.h"
#include "store/setup/user_files.h"
#include "uikit/sign_on/sign_on_dialog.h"

namespace duvariv {
namespace {

using store::DataPaths;

// None while LARKMOOR runs, which holds the file for itself.
std::optional<ProfileStore> ReadMailSettings() {
  // There are three results: the parsed settings, empty settings if the file doesn't exist, and
  // none if it exists but can't be opened.
  XFile file;
  DWORD error = 0;
  ProfileStore settings;
  if (file.Open(store::GetMailSettingsPath(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                &error))
    settings.Parse(file.ReadAll().value_or(""));
  else if (PathExists(store::GetMailSettingsPath()))
    return std::nullopt;
  return settings;
}

// Used in both directions: FindInstallation takes the paths over from the mail program, and
// MakeInstallation hands them to it.
void CopyPaths(const ProfileStore& from, ProfileStore& to) {
  DataPaths::Read(from).Write(to);
  to.SetString("PATHS", "", "Name1", from.GetString("PATHS", "", "Name1"));
}

DataPaths AsDataPaths(const FilePaths& paths) { return {paths.admin, paths.mail, paths.news}; }

// The callbacks hold a reference to configuration, which must outlive the dialog. Their sign_on
// opens the real files, so a success there needs no second sign-on afterwards.
SignOnChecks MakeChecks(Configuration& configuration) {
  const DataPaths usual = DataPaths::Usual();
  return {
      .sign_on =
          [&](const std::string& name, const std::string& password) {
            using enum store::UserFiles::SignedOn;
            const auto result =
                configuration.files().SignOnUnchecked(DataPaths::Read(configuration.settings()), {name, password});
            return result == kDone      ? SignOnResult::kDone
                   : result == kRefused ? SignOnResult::kRefused
                                        : SignOnResult::kFailed;
          },
      .is_known =
          [&](const std::string& name) {
            const auto lists = configuration.files().installation().seats->lists();
            return std::ranges::any_of(lists->users,
                                       [&](const store::User& user) { return EqualsNoCase(user.name, name); });
          },
      .paths = {.usual = {usual.admin, usual.mail, usual.news},
                .confirm_admin = [](const FilePaths& paths) { return store::ConfirmAdminFile(AsDataPaths(paths)); },
                .confirm_mail = [](const FilePaths& paths) { return store::ConfirmMailFiles(AsDataPaths(paths)); },
                .confirm_news = [](const FilePaths& paths) { return store::ConfirmNewsFiles(AsDataPaths(paths)); }},
  };
}

}  // namespace

bool FindInstallation(Configuration& configuration) {
  ProfileFile& settings = configuration.settings();
  // Paths of our own take precedence. Those of the mail program are copied only if an admin file
  // really lies there, and before the paths are read below.
  if (settings.GetString("PATHS", "", "Adminpath1").empty())
    if (const auto mail = ReadMailSettings(); mail && PathExists(DataPaths::Read(*mail).AdminFile()))
      CopyPaths(*mail, settings);
  // Files that were put elsewhere may be on a disk that isn't there now: the sign-on dialog says so.
  const DataPaths paths = DataPaths::Read(settings);
  return PathExists(paths.AdminFile()) || PathExists(paths.AdminCopy()) || paths.admin != DataPaths::Usual().admin;
}

bool MakeInstallation(Configuration& configuration, const WizardAnswers& answers) {
  ProfileFile& settings = configuration.settings();
  const store::NewInstallation wanted{.folder = DataPaths::Usual().admin,
                                      .full_name = answers.full_name,
                                      .email_name = answers.email_name,
                                      .domain = std::string(store::kPrivateDomain)};
  // On failure nothing further is touched, so the program doesn't count as set up.
  if (!store::CreateInstallation(wanted, settings)) return false;
  // The passwords that were given for an earlier installation went with it.
  for (const std::string& provider : settings.SubKeys("ACCESS")) settings.DeleteKey("ACCESS", provider, "Completed");
  configuration.MarkSetUp();
  // ReadMailSettings serves merely as a test here: while the mail program holds its file, the
  // paths aren't written to it. That doesn't make this method fail.
  if (ProfileFile mail;
      ReadMailSettings() && mail.Load(store::GetMailSettingsPath(), ProfileFile::Access::kOpenForEachUse)) {
    CopyPaths(settings, mail);
    mail.Save();
  }
  return settings.Save();
}

bool SignOn(HWND owner, Configuration& configuration) {
  store::UserFiles& files = configuration.files();
  ProfileFile& settings = configuration.settings();
  const std::string name = settings.GetString("PATHS", "", "Name1");
  // Succeeds for a user who may sign on without a password. A refusal stays quiet, because the
  // dialog follows.
  const store::SignOn alone{.name = name, .quiet = true, .only_alone = true};
  const bool needs_no_dialog =
      !name.empty() && files.SignOnUnchecked(DataPaths::Read(settings), alone) == store::UserFiles::SignedOn::kDone;
  if (!needs_no_dialog && !RunSignOnDialog(owner, LoadString(text::kProgramTitle), settings, MakeChecks(configuration)))
    return false;
  // From here on the files are open, whether with or without the dialog.
  DataPaths::StoreMoved(settings, store::GetMailSettingsPath());
  const store::Installation& installation = files.installation();
  SetSignedOnSeat(installation.seat);
  // The tables are set before the sign-on that relies on them.
  GetUserRights().SetTables(installation.seats);
  GetUserRights().SignOn(static_cast<std::uint16_t>(installation.seat), files.rights());
  static_cast<void>(installation.site->ApplyZone(GetClock()));
  return true;
}

}  // namespace duvariv
