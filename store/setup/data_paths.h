// Where an installation keeps its files. The program settings remember it in the section PATHS: Adminpath1, Mailpath1
// and Newspath1 are those in use, and Name1 is who signed on last.
//
//   admin  LARKMOOR.USR, and a folder for each user's own files: user001, user002 ...
//   mail   MAILBASE, MSPOOL, ADDRBOOK
//   news   NEWSBASE, NSPOOL, and a file for each group
#pragma once

#include <string>

#include "core/file/profile_store.h"
#include "store/namespace.h"

namespace store {

struct DataPaths {
  std::string admin, mail, news;  // each with a "/" at its end, unless it is ""
  bool operator==(const DataPaths&) const = default;

  // Returns the usual paths if the settings name none, or those of a former home folder.
  static DataPaths Read(const ProfileStore& settings);
  static DataPaths Usual();                        // below $XDG_DATA_HOME/larkmoor; nothing is made there
  static DataPaths Below(std::string_view admin);  // with the folders MAIL and NEWS, as a new installation has them
  void Write(ProfileStore& settings) const;
  // After a sign-on, so that files which moved with the home folder stay in use when the former one is there again. The
  // other program's settings follow.
  static void StoreMoved(ProfileStore& settings, const std::string& other_settings);

  std::string AdminFile() const { return admin + "LARKMOOR.USR"; }
  std::string AdminCopy() const { return admin + "LARKMOOR.BAK"; }
  std::string MailBase() const { return mail + "MAILBASE"; }
  std::string MailSpool() const { return mail + "MSPOOL"; }
  std::string AddressBook() const { return mail + "ADDRBOOK"; }
  std::string NewsBase() const { return news + "NEWSBASE"; }
  std::string NewsSpool() const { return news + "NSPOOL"; }
  std::string UserFolder(unsigned seat) const;  // with a "/" at its end
};

// The programs' own settings, which both have the section PATHS.
std::string GetMailSettingsPath();
std::string GetOnlineSettingsPath();

}  // namespace store
