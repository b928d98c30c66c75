/*
 * Signing on opens the admin file, loads the site settings and seat tables from it, and fills in
 * the installation that other code works with. If the admin file is missing or damaged, its copy
 * is offered first; then interrupted rebuilds are finished and, if asked for, the mail and news
 * files are checked. OpenFiles needs a completed sign-on and opens news before mail, adding a
 * pointer to the installation as each part is ready. Closing takes the pointers away again, and a
 * new sign-on begins by closing everything.
 */
#include "store/setup/user_files.h"

#include "core/app/user_rights.h"
#include "store/setup/file_checks.h"
#include "store/setup/finish_rebuilds.h"
#include "store/setup/strings.h"

namespace store {
namespace {

// Works on an AdminFile of its own, so the caller's admin file keeps its state. Abandon follows a
// failed opening as well as a good one.
bool IsSoundAdminFile(const std::string& path, RecordEngine& engine) {
  AdminFile file(engine);
  const bool is_sound = file.Open(path, IndexedFile::kQuiet, true) && !file.HasDamage();
  file.Abandon();
  return is_sound;
}

}  // namespace

UserFiles::UserFiles(RecordEngine& engine)
    : engine_(engine),
      admin_(engine),
      news_(engine),
      user_news_(engine),
      mail_spool_(engine),
      mail_(cipher_, engine),
      address_book_(engine) {
  // The rule looks into seats_ when it is called, so it can be set here, before SignOn has loaded
  // the tables.
  mail_.SetOwnerRule([this](const MailBox& box) { return seats_.OwnerFor(box.owner, box.item_owner()); });
}

// ---- Signing on

UserFiles::SignedOn UserFiles::SignOn(const DataPaths& paths, std::string_view name, std::string_view password) {
  return SignOn(paths, {name, password}, true);
}

bool UserFiles::SignOnAlone(const ProfileStore& settings) {
  const std::string name = settings.GetString("PATHS", "", "Name1");
  const store::SignOn who{name, "", true, true};
  return !name.empty() && SignOn(DataPaths::Read(settings), who, true) == SignedOn::kDone;
}

bool UserFiles::SignOnFromCommandLine(const DataPaths& paths, std::string_view name, std::string_view password) {
  // The online program hands over only the name. A user who has a password is asked for it next, and has failed
  // nothing.
  return SignOn(paths, {.name = name, .password = password, .quiet = password.empty()}, false) == SignedOn::kDone;
}

UserFiles::SignedOn UserFiles::SignOn(const DataPaths& paths, const store::SignOn& who, bool check_files) {
  Close();
  if (paths.admin.empty()) {
    if (!who.quiet) ReportPathProblem(text::kNoServerPath, "");
    return SignedOn::kRefused;
  }
  bool not_found = false;
  // Tried once on the file as it is, and perhaps again after the copy was offered.
  auto open = [&] { return admin_.Open(paths.AdminFile(), IndexedFile::kCommit, who, &not_found); };
  std::optional<std::uint16_t> seat = open();
  bool done = seat && admin_.LoadSettings(site_);
  // A plain refusal, with the file present and undamaged, gives no seat and passes by this block:
  // a wrong password doesn't lead to the offer of a copy.
  if (not_found || admin_.HasDamage() || (seat && !done)) {
    admin_.Abandon();
    // What is needed to sign on can often be read all the same. Then the copy must be better, and may be turned down.
    const bool is_restored = (!done || IsSoundAdminFile(paths.AdminCopy(), engine_)) && OfferAdminCopy(paths);
    // If nothing was restored, a second opening makes sense only when the first one gave a seat.
    // Otherwise the refusal stands.
    seat = is_restored || seat ? open() : std::nullopt;
    done = seat && admin_.LoadSettings(site_);
  }
  if (!seat) {
    if (not_found && !who.quiet) ReportPathProblem(text::kCheckPathOrCreateFiles, paths.admin);
    return SignedOn::kRefused;
  }
  const std::optional<std::uint32_t> rights = done ? admin_.BeginSession(*seat) : std::nullopt;
  done = rights && admin_.LoadTables(seats_);
  // Without them, the files can't be opened, and the online program offers to mend them.
  if (done) static_cast<void>(FinishMailRebuild(paths, engine_)), static_cast<void>(FinishNewsRebuild(paths, engine_));
  if (done && check_files) {
    const bool may_repair = HasRight(kAdministrator, *rights, *seat, &seats_);
    done = CheckMailFiles(paths, may_repair, engine_) && CheckNewsFiles(paths, may_repair, engine_);
  }
  if (!done) {
    admin_.Abandon();
    return SignedOn::kFailed;
  }
  // Members that tell who is signed on change only after all steps have succeeded. Until then the
  // seat is 0, as Close() left it, and OpenFiles refuses to work.
  paths_ = paths;
  rights_ = *rights;
  installation_ = {.admin_path = paths.admin,
                   .mail_path = paths.mail,
                   .news_path = paths.news,
                   .seat = *seat,
                   .cipher = &cipher_,
                   .admin = &admin_,
                   .site = &site_,
                   .seats = &seats_};
  return SignedOn::kDone;
}

// ---- The files

bool UserFiles::OpenFiles(bool with_user_news, const std::function<bool()>& load_more) {
  constexpr std::uint16_t kFlags = IndexedFile::kCommit;  // news, too: mail from mailing lists is there
  // Makes a second call start afresh, also after one that failed halfway.
  CloseUserFiles();
  if (installation_.seat == 0) return false;
  groups_ = std::make_unique<GroupFiles>(news_, paths_.news, engine_);
  news_spool_ = std::make_unique<NewsSpool>(*groups_, engine_);
  if (!news_.Open(paths_.NewsBase(), kFlags, *news_spool_)) return false;
  // A pointer is set once its part is open. After a failure, the parts before it stay open and
  // named here until CloseUserFiles.
  installation_.news = &news_;
  installation_.groups = groups_.get();
  // The online program rebuilds the news files if this is missing, and else the mail files.
  if (!news_spool_->Open(paths_.NewsSpool(), kFlags, news_) || !LoadNewsRules()) return false;
  installation_.news_spool = news_spool_.get();
  if (with_user_news) {
    if (!user_news_.OpenOrCreate(folder() + "USERNEWS", news_)) return false;
    installation_.user_news = &user_news_;
  }
  if (load_more && !load_more()) return false;

  if (!mail_.Open(paths_.MailBase(), kFlags, mail_spool_)) return false;
  installation_.mail = &mail_;
  if (!mail_spool_.Open(paths_.MailSpool(), kFlags, mail_)) return false;
  installation_.mail_spool = &mail_spool_;
  if (mail_.RefreshRules(rules_) == Refreshed::kFailed) return false;
  installation_.rules = &rules_;
  if (!address_book_.Open(paths_.AddressBook(), kFlags, mail_)) return false;
  installation_.addresses = &address_book_;
  return true;
}

bool UserFiles::LoadNewsRules() {
  // The ratings wait in a local until the kill rules have been read too, so ratings_ changes only
  // if both reads succeed.
  std::optional<std::vector<RatingServices::Record>> ratings = news_.LoadRatings();
  if (!ratings || !news_.LoadKillRules(kill_rules_)) return false;
  ratings_.Load(*ratings);
  return true;
}

// Can be called in any state, since it asks what is open and what exists. The spools are closed
// before the bases they were opened with, and news_spool_ is destroyed before groups_, which it
// was built on.
void UserFiles::CloseUserFiles() {
  // The files report their own errors.
  auto close = [](IndexedFile& file) {
    if (file.IsOpen()) static_cast<void>(file.Close());
  };
  close(address_book_);
  if (groups_) groups_->CloseIdle();
  kill_rules_.Clear();
  ratings_.Clear();
  rules_.Clear();
  close(mail_spool_);
  if (news_spool_) close(*news_spool_);
  close(mail_);
  close(news_);
  close(user_news_);
  news_spool_.reset();
  groups_.reset();
  installation_.news = nullptr;
  installation_.groups = nullptr;
  installation_.news_spool = nullptr;
  installation_.user_news = nullptr;
  installation_.mail = nullptr;
  installation_.mail_spool = nullptr;
  installation_.rules = nullptr;
  installation_.addresses = nullptr;
}

// Resetting the installation sets the seat to 0. A further call finds nothing open, which matters
// because SignOn and the destructor both call this.
void UserFiles::Close() {
  CloseUserFiles();
  if (admin_.IsOpen()) static_cast<void>(admin_.Close());
  installation_ = {};
  rights_ = 0;
}

}  // namespace store
