/*
 * Opens the mail, news and address files, checks them, and rebuilds or creates them. At the start,
 * a set that fails to open leads to an offer of repair, and opening is tried again after each
 * repair that succeeds. The menu's commands to rebuild and to create go offline first, close the
 * files, do their work and then open everything by that same path. Rebuild and Create therefore
 * rely on their callers to have closed the files. The network work is opened after the files and
 * closed before them.
 */
#include "duvariv/shell/app/file_care.h"

#include <algorithm>
#include <functional>

#include "core/file/path_names.h"
#include "core/records/journal.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/app/strings.h"
#include "duvariv/shell/text/log.h"
#include "platform/window/run_beside.h"
#include "store/setup/address_salvage.h"
#include "store/setup/create_installation.h"
#include "store/setup/file_checks.h"
#include "store/setup/mail_salvage.h"
#include "store/setup/news_salvage.h"
#include "store/setup/store_check.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/busy_box.h"

namespace duvariv {
namespace {

store::UserFiles& Files() { return GetConfiguration().files(); }

store::DataPaths Paths() {
  const store::Installation& installation = Files().installation();
  return {installation.admin_path, installation.mail_path, installation.news_path};
}

// The order counts: OfferRepair takes the first two as base and spool, and the last of the mail
// set as the address book. The address set gets the mail files too, so Rebuild also waits until
// those are free.
std::vector<std::string> PathsOf(FileSet files) {
  const store::DataPaths paths = Paths();
  if (files == FileSet::kNews) return {paths.NewsBase(), paths.NewsSpool()};
  return {paths.MailBase(), paths.MailSpool(), paths.AddressBook()};
}

unsigned TitleOf(FileSet files) {
  return files == FileSet::kMail   ? text::kRebuildMailTitle
         : files == FileSet::kNews ? text::kRebuildNewsTitle
                                   : text::kRebuildAddressesTitle;
}

// Returns the files that could not be opened; they have told the user why.
std::optional<FileSet> OpenFiles() {
  if (Files().OpenShared()) {
    GetOnlineWork().Open();
    return std::nullopt;
  }
  const store::Installation& opened = Files().installation();
  // What the installation lacks after the attempt names the set: no news_spool means kNews,
  // news_spool without rules means kMail, and both present leave kAddresses. Whatever did open is
  // closed again, so a repair finds all files closed.
  const FileSet failed = !opened.news_spool ? FileSet::kNews : !opened.rules ? FileSet::kMail : FileSet::kAddresses;
  Files().CloseUserFiles();
  return failed;
}

void CloseFiles() {
  GetOnlineWork().Close();
  Files().CloseUserFiles();
}

template <class Work>
auto RunLong(HWND owner, unsigned title, unsigned message, Work work) {
  const BusyBox box(owner, GetMainWindow(), LoadString(title), LoadString(message), kNotCancellable, 1);
  // EnableWindow returns nonzero if the window was disabled before, hence the negation. An owner
  // that was already disabled stays so afterwards.
  const bool was_enabled = !EnableWindow(owner, false);
  auto result = RunBeside(std::move(work));
  EnableWindow(owner, was_enabled);
  return result;
}

void Report(HWND owner, unsigned title, const std::vector<std::string>& lines) {
  AlertRequest request;
  LogTimed(LoadString(title));
  for (const std::string& line : lines) {
    // The lines mix sentences with paths, and a leading slash is what marks a path.
    request.Append(line, line.starts_with('/') ? kAlertPath : kAlertCentered);
    LogPrint("  " + line + "\n");
  }
  AlertInfoId(owner, title, request);
}

// The lines of the report; none when the files stay as they were.
std::vector<std::string> Salvage(FileSet files, const store::DataPaths& paths) {
  std::vector<std::string> lines;
  if (files == FileSet::kAddresses) {
    const auto book = store::SalvageAddresses(paths);
    // An undamaged book gives a single line, which Rebuild takes as success, and leaves before the
    // note about the old files is added.
    if (book && !book->was_damaged) return {LoadString(text::kNoFaults)};
    if (book) lines = {FormatRes(text::kAddressesRebuilt, book->entries)};
  } else if (files == FileSet::kNews) {
    const auto news = store::SalvageNews(paths);
    if (news) lines = {FormatRes(text::kNewsRebuilt, news->articles, news->lost)};
    if (news && !news->has_old_base) lines.push_back(LoadString(text::kNewsBaseLost));
    if (news && news->has_lost_settings) lines.push_back(LoadString(text::kExpiryLost));
  } else if (const auto mail = store::SalvageMail(paths)) {
    lines = {FormatRes(text::kMailRebuilt, mail->messages, mail->lost)};
    if (!mail->has_old_base) lines.push_back(LoadString(text::kMailBaseLost));
    if (mail->has_filed_unsent) lines.push_back(LoadString(text::kUnsentMailIsFiled));
  }
  // Empty lines mean that the salvage failed, so the note must not be added then: Rebuild would
  // take it for success.
  if (!lines.empty())
    lines.insert(lines.end(), {LoadString(text::kOldFilesKept), files == FileSet::kNews ? paths.news : paths.mail});
  return lines;
}

// The files are closed, and the user has agreed.
bool Rebuild(HWND owner, FileSet files) {
  const unsigned title = TitleOf(files);
  // Asks again for as long as any file is in use; Cancel gives up before anything is touched.
  while (std::ranges::any_of(PathsOf(files), store::IsInUse))
    if (AlertBoxId(owner, MB_RETRYCANCEL | MB_ICONEXCLAMATION, title, AlertRequest(text::kFilesInUse)) != IDRETRY)
      return false;
  // Paths() is read when the lambda is made, before RunLong starts, so the work has its own copy
  // and needn't go to the shared configuration.
  const std::vector<std::string> lines =
      RunLong(owner, title, text::kRebuilding, [files, paths = Paths()] { return Salvage(files, paths); });
  if (lines.empty())
    AlertStopId(owner, title, AlertRequest(text::kRebuildFailed));
  else
    Report(owner, title, lines);
  return !lines.empty();
}

// The files are closed. Returns whether any was made.
bool Create(HWND owner) {
  const store::CreatedFiles created = store::CreateMissingFiles(Paths());
  // One made file and one lone file give four lines: the heading, the made entry, the lone path
  // and the text about its partner.
  std::vector<std::string> lines = created.made;
  if (!lines.empty()) lines.insert(lines.begin(), LoadString(text::kFilesMade));
  for (const std::string& path : created.lone) lines.insert(lines.end(), {path, LoadString(text::kPartnerMissing)});
  if (created.has_failed) lines.push_back(LoadString(text::kCreateFailed));
  if (lines.empty()) lines.push_back(LoadString(text::kNoFileMissing));
  Report(owner, text::kCreateFilesTitle, lines);
  // False when there were only lone files or failures, so that OpenFilesOrOfferRepair doesn't try
  // again with nothing changed.
  return !created.made.empty();
}

bool AskToRebuild(HWND owner, FileSet files, unsigned reason) {
  AlertRequest request(reason);
  request.AppendBlankLine();
  request.AppendId(text::kRebuildQuestion);
  return AlertAskId(owner, TitleOf(files), request) == IDYES;
}

// Another user of the computer owns a file, or a journal beside it, and a rebuild would only lose what is in it.
bool BelongsToOthers(const std::string& path) {
  return IsAccessDenied(path) || IsAccessDenied(UndoJournal::PathFor(path));
}

// Whoever failed to open the files has said why.
bool OfferRepair(HWND owner, FileSet files) {
  if (std::ranges::any_of(PathsOf(files), BelongsToOthers)) return false;
  const unsigned title = TitleOf(files);
  if (!GetUserRights().Has(kRebuildDatabases)) {
    AlertWarnId(owner, title, AlertRequest(text::kAskAdministrator));
    return false;
  }
  const std::vector<std::string> paths = PathsOf(files);
  // Mail or news counts as missing only when base and spool are both gone. If one of them is left,
  // the offer is to rebuild. For addresses the book alone decides.
  const bool is_missing =
      files == FileSet::kAddresses ? !PathExists(paths.back()) : !PathExists(paths[0]) && !PathExists(paths[1]);
  // Create isn't limited to the set that failed: it makes whatever is missing among all the files.
  if (is_missing)
    return AlertAskId(owner, text::kCreateFilesTitle, AlertRequest(text::kCreateQuestion)) == IDYES && Create(owner);
  return AskToRebuild(owner, files, text::kFilesDamaged) && Rebuild(owner, files);
}

// Runs `work` with all files closed and the program offline. Afterwards it is online again if it was before.
void WithFilesClosed(HWND owner, const std::function<void()>& work) {
  OnlineState& online = GetOnlineState();
  const bool was_online = online.IsOnline();
  online.Disconnect(OnlineState::Tools::kAskFirst);
  // If the program is still online after Disconnect, nothing is closed and `work` doesn't run.
  if (online.IsOnline()) return;
  CloseFiles();
  work();
  // The files are opened again whatever came of `work`. The state is asked anew because
  // ToggleOnline is meant here only for a program that is offline.
  if (OpenFilesOrOfferRepair(owner) && was_online && !online.IsOnline())
    online.ToggleOnline(OnlineState::Request::kAutomatic);
}

}  // namespace

bool OpenFilesOrOfferRepair(HWND owner) {
  std::vector<FileSet> mended;
  while (const std::optional<FileSet> failed = OpenFiles()) {
    // Each set is mended at most once, which ends the loop. If news fails, is mended, and then
    // mail fails, mail gets its own offer; if news fails a second time, the result is false.
    if (std::ranges::count(mended, *failed) || !OfferRepair(owner, *failed)) return false;
    mended.push_back(*failed);
  }
  return true;
}

void CheckFiles(HWND owner) {
  constexpr std::size_t kMostShown = 12;
  // Files that stayed closed at the start get another chance here; without them there is nothing
  // to check.
  if (!GetOnlineWork().IsOpen() && !OpenFilesOrOfferRepair(owner)) return;
  // Unlike a rebuild, the check works on the open installation, so the program needn't go offline.
  const std::vector<std::string> faults = RunLong(owner, text::kCheckFilesTitle, text::kChecking, [&files = Files()] {
    return store::CheckStore(files.installation());
  });
  if (faults.empty()) return Report(owner, text::kCheckFilesTitle, {LoadString(text::kNoFaults)});

  LogTimed(LoadString(text::kCheckFilesTitle));
  AlertRequest request;
  for (std::size_t i = 0; i < faults.size(); ++i) {
    LogPrint("  " + faults[i] + "\n");
    // The log gets every fault but the box only the first twelve: with 15 faults, 12 are shown
    // above a count of 15.
    if (i < kMostShown) request.Append(faults[i], kAlertLeft);
  }
  request.AppendBlankLine();
  request.Append(FormatRes(text::kFaultsFound, faults.size()));
  AlertWarnId(owner, text::kCheckFilesTitle, request);
}

void RebuildFiles(HWND owner, FileSet files) {
  // The result of Rebuild isn't needed, since WithFilesClosed opens the files next and a set that
  // still fails leads to a new offer.
  if (GetUserRights().Check(kRebuildDatabases, TitleOf(files)) && AskToRebuild(owner, files, text::kRebuildNeeds))
    WithFilesClosed(owner, [=] { Rebuild(owner, files); });
}

void CreateMissingFiles(HWND owner) {
  if (!GetUserRights().Check(kRebuildDatabases, text::kCreateFilesTitle)) return;
  const auto exists = [](const std::string& path) { return PathExists(path); };
  // The mail set includes the address book, so these two sets cover all five files. Testing them
  // first avoids going offline for nothing.
  if (std::ranges::all_of(PathsOf(FileSet::kMail), exists) && std::ranges::all_of(PathsOf(FileSet::kNews), exists))
    return Report(owner, text::kCreateFilesTitle, {LoadString(text::kNoFileMissing)});
  WithFilesClosed(owner, [owner] { Create(owner); });
}

}  // namespace duvariv
