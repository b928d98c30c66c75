// Signs a program on to an installation and holds the files that the signed-on user works with.
//
//   UserFiles files;
//   switch (files.SignOn(DataPaths::Read(settings), name, password)) ...
//   if (!files.Open()) return false;      then files.installation() has everything
//
// The program asks for name and paths, and keeps its settings; see file_checks.h for the questions about paths.
#pragma once

#include "core/file/profile_store.h"
#include "store/addresses/address_book_file.h"
#include "store/admin/admin_file.h"
#include "store/news/group_files.h"
#include "store/news/user_news_file.h"
#include "store/records/installation.h"
#include "store/rules/kill_rules.h"
#include "store/rules/rule_tables.h"
#include "store/setup/data_paths.h"
#include "store/setup/kit_cipher.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace store {

class UserFiles {
 public:
  explicit UserFiles(RecordEngine& engine = SharedEngine());
  ~UserFiles() { Close(); }

  enum class SignedOn {
    kDone,
    kRefused,  // The name or password is wrong.
    kFailed,   // The name and password were right, but something else failed.
  };
  SignedOn SignOn(const DataPaths& paths, std::string_view name, std::string_view password);
  // Signs on as the last user, if that user needs no password. A failure is silent unless files are missing.
  [[nodiscard]] bool SignOnAlone(const ProfileStore& settings);
  // For a program that was started with its paths. The shared files aren't looked at before they are opened.
  [[nodiscard]] bool SignOnFromCommandLine(const DataPaths& paths, std::string_view name, std::string_view password);
  // For the program that mends them: damaged or missing mail and news files don't stand in the way.
  SignedOn SignOnUnchecked(const DataPaths& paths, const store::SignOn& who) { return SignOn(paths, who, false); }

  std::uint32_t rights() const { return rights_; }
  std::string folder() const { return paths_.UserFolder(installation_.seat); }  // the user's own, with a "/"

  // `load_more` reads what else the user keeps in his folder, before the mail is opened.
  [[nodiscard]] bool Open(const std::function<bool()>& load_more = {}) { return OpenFiles(true, load_more); }
  // Without the user's own news file, which only one program can have open. This is how duvariv opens them.
  [[nodiscard]] bool OpenShared() { return OpenFiles(false, {}); }
  void CloseUserFiles();
  void Close();  // and signs off

  const Installation& installation() const { return installation_; }
  AddressBookFile& address_book() { return address_book_; }
  KillRules& kill_rules() { return kill_rules_; }
  RatingServices& ratings() { return ratings_; }

 private:
  SignedOn SignOn(const DataPaths& paths, const store::SignOn& who, bool check_files);
  bool OpenFiles(bool with_user_news, const std::function<bool()>& load_more);
  bool LoadNewsRules();

  RecordEngine& engine_;
  DataPaths paths_;
  std::uint32_t rights_ = 0;
  Installation installation_;

  KitCipher cipher_;
  AdminFile admin_;
  SiteSettings site_;
  SeatTables seats_;
  RuleTables rules_{seats_};
  KillRules kill_rules_;
  RatingServices ratings_;

  NewsBase news_;
  std::unique_ptr<GroupFiles> groups_;
  std::unique_ptr<NewsSpool> news_spool_;
  UserNewsFile user_news_;
  MailSpool mail_spool_;
  MailBase mail_;
  AddressBookFile address_book_;
};

}  // namespace store
