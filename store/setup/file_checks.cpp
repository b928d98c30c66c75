/*
 * Opens an installation's mail or news files as a trial, reads the rules stored in them and
 * abandons the files again, so that what remains is a yes or no and the messages shown. CheckPair
 * opens a base before its spool, and the later steps run only if both opened. OpenOne sorts a
 * failure into one the user has been told of and one that still needs a message. The other
 * functions ask before paths without files are accepted, and put the copy of the admin file in its
 * place.
 */
#include "store/setup/file_checks.h"

#include <functional>

#include "core/base/noted_alerts.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "platform/base/resources.h"
#include "store/addresses/address_book_file.h"
#include "store/news/group_files.h"
#include "store/rules/kill_rules.h"
#include "store/rules/rule_tables.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/strings.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

constexpr std::uint16_t kFlags = IndexedFile::kCommit;

// With kReported the user has had his message and callers add none. With kDamaged the caller still
// has to show its own, since only it knows which files to name.
enum class Problem { kNone, kReported, kDamaged };

// The first two are shown together with the folder when the program may not repair; the last two
// are titles of warnings.
struct Texts {
  unsigned no_base, no_spool, missing, damaged;
};

void Warn(unsigned title, unsigned text, Alert::Icon icon = Alert::Icon::kWarning) {
  GetPrompts().Show({.icon = icon, .title = LoadString(title), .lines = {LoadString(text)}});
}

// `open` takes the `not_found` pointer. If that is null, a missing file is reported like any other error.
template <typename Open>
Problem OpenOne(IndexedFile& file, bool may_repair, unsigned missing, const std::string& folder, Open open) {
  // Set by `open` to tell a missing file from one that is there but fails to open; only the latter
  // is asked whether it is damaged.
  bool not_found = false;
  if (open(&not_found)) return Problem::kNone;
  if (!not_found) return file.is_damaged() ? Problem::kDamaged : Problem::kReported;
  if (!may_repair) {
    ReportPathProblem(missing, folder);
    return Problem::kReported;
  }
  // The second try passes null so that the missing file is reported as an error. Its result
  // doesn't matter: kDamaged makes the caller add its advice to reconstruct.
  static_cast<void>(open(nullptr));
  return Problem::kDamaged;
}

// A base and its spool.
template <typename OpenBase, typename OpenSpool>
bool CheckPair(BaseFile& base, SpoolFile& spool, bool may_repair, const Texts& texts, const std::string& folder,
               OpenBase open_base, OpenSpool open_spool) {
  // The spool's Open is handed the base, so the spool is tried only once the base is open.
  Problem problem = OpenOne(base, may_repair, texts.no_base, folder, open_base);
  if (problem == Problem::kNone) {
    bool not_found = false;
    if (!open_spool(&not_found)) {
      problem = spool.is_damaged() ? Problem::kDamaged : Problem::kReported;
      if (not_found && may_repair) Warn(texts.missing, text::kCreateNewFiles, Alert::Icon::kStop);
      if (not_found && !may_repair) ReportPathProblem(texts.no_spool, folder);
      // Replaces whatever is_damaged() gave, so that a missing spool isn't announced as damaged as
      // well.
      if (not_found) problem = Problem::kReported;
    }
  }
  if (problem == Problem::kDamaged) Warn(texts.damaged, text::kReconstructThem);
  return problem == Problem::kNone;
}

// For what every program reads again when it opens the files. Faulty rules are told then, and here only why it failed.
bool RequireRules(const std::function<bool()>& read, unsigned damaged) {
  // Declared outside both lambdas because the second one judges the alerts by it: after a
  // successful read it lets none through, after a failed one all of them.
  bool is_read = false;
  ShowAfterwards([&] { is_read = read(); }, [&](const auto&) { return !is_read; });
  if (!is_read) Warn(damaged, text::kReconstructThem);
  return is_read;
}

struct Part {
  std::string path;
  unsigned not_there;
};

// Asks at most once. The first missing part decides, and the parts after it aren't looked at.
bool Confirm(std::initializer_list<Part> parts) {
  for (const Part& part : parts) {
    if (PathExists(part.path)) continue;
    return GetPrompts().Show({.title = LoadString(text::kCautionTitle),
                              .lines = {LoadString(part.not_there)},
                              .buttons = Alert::Buttons::kOwn,
                              .own_buttons = {LoadString(text::kContinueWithPathButton),
                                              LoadString(text::kPickNewPathButton)}}) == kFirstOwn;
  }
  return true;
}

}  // namespace

// With a path the alert has three lines: an introduction, the path and the message. With an empty
// path it has the message alone.
void ReportPathProblem(unsigned message, const std::string& path) {
  Alert alert{.title = LoadString(text::kCannotSignOn)};
  if (!path.empty())
    alert.lines = {LoadString(message == text::kCheckPathOrCreateFiles ? text::kNoFilesInPath : text::kUsingPath),
                   path};
  alert.lines.push_back(LoadString(message));
  GetPrompts().Show(alert);
}

bool CheckMailFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  AddressBookFile addresses(engine);
  bool sound = CheckPair(
      base, spool, may_repair,
      {text::kMailBaseMissing, text::kMailSpoolMissing, text::kMailDatabaseMissing, text::kMailFilesCorrupt},
      paths.mail, [&](bool* not_found) { return base.Open(paths.MailBase(), kFlags, spool, not_found); },
      [&](bool* not_found) { return spool.Open(paths.MailSpool(), kFlags, base, not_found); });
  const SeatTables seats;
  RuleTables rules(seats);
  // The table is thrown away; what counts is whether the rules can be read. Any result but kFailed
  // will do.
  sound =
      sound && RequireRules([&] { return base.RefreshRules(rules) != Refreshed::kFailed; }, text::kMailFilesCorrupt);
  if (sound) {
    Problem problem = OpenOne(addresses, may_repair, text::kAddressBookMissing, paths.mail, [&](bool* not_found) {
      return addresses.Open(paths.AddressBook(), kFlags, base, not_found);
    });
    // A missing address book comes here too if `may_repair` is set, since OpenOne then returns
    // kDamaged.
    if (problem == Problem::kDamaged) Warn(text::kAddressBookCorrupt, text::kReconstructIt);
    sound = problem == Problem::kNone;
  }
  // Reached after failures as well, so no early return may be put above. The base goes last
  // because the other two were opened with it.
  addresses.Abandon();
  spool.Abandon();
  base.Abandon();
  return sound;
}

bool CheckNewsFiles(const DataPaths& paths, bool may_repair, RecordEngine& engine) {
  NewsBase base(engine);
  GroupFiles groups(base, paths.news, engine);
  NewsSpool spool(groups, engine);
  bool sound = CheckPair(
      base, spool, may_repair,
      {text::kNewsBaseMissing, text::kNewsSpoolMissing, text::kNewsDatabaseMissing, text::kNewsFilesCorrupt},
      paths.news, [&](bool* not_found) { return base.Open(paths.NewsBase(), kFlags, spool, not_found); },
      [&](bool* not_found) { return spool.Open(paths.NewsSpool(), kFlags, base, not_found); });
  KillRules rules;
  // The kill rules are read only if the ratings were, and a failure of either gives the same
  // warning.
  sound =
      sound && RequireRules([&] { return base.LoadRatings() && base.LoadKillRules(rules); }, text::kNewsFilesCorrupt);
  spool.Abandon();
  base.Abandon();
  return sound;
}

bool IsInUse(const std::string& path) {
  // Share mode 0 makes Windows refuse the open while another handle is reading or writing the
  // file. Other errors, such as a missing file, count as not in use.
  const HANDLE file = CreateFile(path, GENERIC_READ, 0, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return GetLastError() == ERROR_SHARING_VIOLATION;
  CloseHandle(file);
  return false;
}

bool OfferAdminCopy(const DataPaths& paths) {
  const std::string path = paths.AdminFile();
  if (!PathExists(paths.AdminCopy())) return false;
  if (IsInUse(path)) {
    // The other program would go on with the old file, and its changes would be lost.
    GetPrompts().Show(
        {.title = LoadString(text::kAdminFileLostTitle), .lines = {path, LoadString(text::kRestoringNeedsFile)}});
    return false;
  }
  const Alert question{.icon = Alert::Icon::kQuestion,
                       .title = LoadString(text::kAdminFileLostTitle),
                       .lines = {path, LoadString(text::kAdminFileLost), "", LoadString(text::kRestoreAdminFile)},
                       .buttons = Alert::Buttons::kYesNo};
  if (GetPrompts().Show(question) != kYes) return false;
  XFile copy, restored;
  // The copy is first written under a name of its own, so the old file is untouched until the new
  // one is complete. CREATE_ALWAYS replaces a ".new" left from an earlier try.
  if (!copy.Open(paths.AdminCopy(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING) ||
      !restored.Open(path + ".new", GENERIC_WRITE, 0, CREATE_ALWAYS))
    return false;
  if (!copy.CopyTo(restored)) return static_cast<void>(restored.Remove()), false;
  // Has to come before PutInPlaceOf, which needs this name for the restored file.
  if (PathExists(path)) static_cast<void>(RenameFile(path, UnusedFileName(path + ".old")));
  DeleteFile(UndoJournal::PathFor(path));  // It describes the old file.
  return restored.PutInPlaceOf(path) && restored.Close();
}

bool ConfirmAdminFile(const DataPaths& paths) { return Confirm({{paths.AdminFile(), text::kNoFilesOnChosenPath}}); }

bool ConfirmMailFiles(const DataPaths& paths) {
  // If MAILBASE is there but MSPOOL and ADDRBOOK are not, the user is asked about MSPOOL only, and
  // his answer holds for the whole path.
  return Confirm({{paths.MailBase(), text::kNoMailBaseOnPath},
                  {paths.MailSpool(), text::kNoMailSpoolOnPath},
                  {paths.AddressBook(), text::kNoAddressBookOnPath}});
}

bool ConfirmNewsFiles(const DataPaths& paths) {
  return Confirm({{paths.NewsBase(), text::kNoNewsBaseOnPath}, {paths.NewsSpool(), text::kNoNewsSpoolOnPath}});
}

}  // namespace store
