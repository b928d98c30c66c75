// Makes the files of a new installation: its first user, who signs on without a password, empty mail and news, and the
// settings without which no program starts.
//
//   folder/  LARKMOOR.USR LARKMOOR.BAK   MAIL/  MAILBASE MSPOOL ADDRBOOK   NEWS/  NEWSBASE NSPOOL
//
// All of it is built in "folder.new" beside it and then renamed, so that the folder has a whole installation or none.
#pragma once

#include <string>
#include <vector>

#include "core/file/profile_store.h"
#include "core/records/record_engine.h"
#include "store/namespace.h"
#include "store/setup/data_paths.h"

namespace store {

struct NewInstallation {
  std::string folder;  // must be empty or missing: with a new key, old mail could not be read
  std::string full_name;
  std::string email_name;  // "ann", of ann@example.com
  std::string domain;
  std::string organization;
};

// Mail to this domain is delivered here and never sent, so it can't be one that others use, too.
inline constexpr std::string_view kPrivateDomain = "home.local";

// Signs on as the new user. The paths and his name are put into the mail program's settings, which the caller saves.
[[nodiscard]] bool CreateInstallation(const NewInstallation& wanted, ProfileStore& mail_settings,
                                      RecordEngine& engine = SharedEngine());

struct CreatedFiles {
  std::vector<std::string> made;
  std::vector<std::string> lone;  // a base without its spool, or the other way round: an empty partner would not fit
  bool has_failed = false;
};
// Makes those mail and news files of an installation that don't exist. Somebody has to be signed on.
CreatedFiles CreateMissingFiles(const DataPaths& paths, RecordEngine& engine = SharedEngine());

}  // namespace store
