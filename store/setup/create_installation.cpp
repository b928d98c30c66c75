/*
 * Makes the files of an installation, either all at once or only those that are missing.
 * CreateInstallation() builds everything in a folder beside the wanted one, renames it as the last
 * step on disk and only then changes the settings. CreateMissingFiles() works in place, on the
 * mail and news of an installation in use. Both go through the same helpers, which create the base
 * first, because its spool and the address book are made to fit it.
 */
#include "store/setup/create_installation.h"

#include "core/app/user_rights.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "platform/base/file.h"
#include "platform/base/resources.h"
#include "store/addresses/address_book_file.h"
#include "store/admin/admin_file.h"
#include "store/news/group_files.h"
#include "store/setup/data_paths.h"
#include "store/setup/kit_cipher.h"
#include "store/setup/strings.h"
#include "store/setup/system_zone.h"
#include "store/spool/mail_spool.h"
#include "store/spool/news_spool.h"

namespace store {

namespace {

// The result is always false, so that a caller can return it or put it behind "||".
bool Refuse(const std::string& folder, unsigned reason) {
  GetPrompts().Show({.title = LoadString(text::kNewInstallationTitle), .lines = {folder, LoadString(reason)}});
  return false;
}

// A missing folder yields no names either, so both cases look the same here.
bool IsEmptyOrMissing(const std::string& folder) { return FindFileNames(folder + "/*", true).empty(); }

// Removes the files that an earlier attempt left. Other files are kept, and then so is the folder.
bool RemoveUnfinished(const std::string& folder) {
  const DataPaths paths = DataPaths::Below(folder);
  for (const std::string& file :
       {paths.AdminFile(), paths.admin + "LARKMOOR.BAK", paths.admin + "LARKMOOR.BAK.new", paths.MailBase(),
        paths.MailSpool(), paths.AddressBook(), paths.NewsBase(), paths.NewsSpool()}) {
    DeleteFile(file);
    DeleteFile(file + ".undo");
  }
  // The admin folder is the outer one and comes last, since a folder can be removed only when it
  // is empty.
  for (const std::string& inner : {paths.mail, paths.news, paths.admin}) RemoveDirectory(inner);
  return !PathExists(folder, true);
}

std::string SiteText(const NewInstallation& wanted) {
  ProfileStore site;
  const std::string& provider = wanted.domain;
  site.SetString("INFO", "", "Provider", provider);
  site.SetString("INFO", "", "Organization", wanted.organization);
  site.SetString("INFO", "", "Zone", SystemZoneText());
  site.SetString("ACCESS", provider, "Hostname", wanted.domain);
  site.SetString("ACCESS", provider, "Domain", wanted.domain);
  site.SetString("ACCESS", provider, "Local", kPrivateDomain);
  site.AddValue("MAILDOMAIN", "", "Accept", wanted.domain);
  // With home.local as the user's own domain, the line above has added it already, and it would be
  // listed twice.
  if (wanted.domain != kPrivateDomain) site.AddValue("MAILDOMAIN", "", "Accept", kPrivateDomain);
  return FormatSiteText(site);
}

bool CreateAdminFile(const std::string& path, const NewInstallation& wanted, RecordEngine& engine) {
  AdminFile admin(engine);
  AdminEntry user;
  // A new admin file already has entry 1, which becomes the first user; no entry is added.
  if (!admin.Create(path) || admin.ReadEntry(1, user) != Found::kFound) return false;
  user.name = wanted.email_name;
  user.full_name = wanted.full_name;
  user.is_email_name = user.signs_on_alone = true;
  user.rights = DefaultRights(1);
  return admin.WriteUser(user, "") && admin.WriteSettings(SiteText(wanted)) && admin.Close();
}

bool CreateMailFiles(const DataPaths& paths, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  AddressBookFile addresses(engine);
  const std::string book = paths.AddressBook();  // one that has outlived its mail base is kept
  // The base has to exist before the spool and the book, which take it as their partner, and it is
  // closed after them. If an existing book can't be attached, the whole step fails and the book
  // stays.
  return base.Create(paths.MailBase(), IndexedFile::kCommit, spool) && spool.Create(paths.MailSpool(), base) &&
         (PathExists(book) ? addresses.Attach(book, base) : addresses.Create(book, base)) && base.EnsureSeatBoxes(1) &&
         addresses.Close() && spool.Close() && base.Close();
}

// For a mail base that is there already and has only lost its book.
bool CreateAddressBook(const DataPaths& paths, RecordEngine& engine) {
  KitCipher cipher;
  MailSpool spool(engine);
  MailBase base(cipher, engine);
  AddressBookFile addresses(engine);
  return base.Open(paths.MailBase(), IndexedFile::kCommit, spool) && addresses.Create(paths.AddressBook(), base) &&
         addresses.Close() && base.Close();
}

bool CreateNewsFiles(const DataPaths& paths, RecordEngine& engine) {
  NewsBase base(engine);
  GroupFiles groups(base, paths.news, engine);
  NewsSpool spool(groups, engine);
  return base.Create(paths.NewsBase(), IndexedFile::kCommit, spool) && spool.Create(paths.NewsSpool(), base) &&
         spool.Close() && base.Close();
}

// A crash may have interrupted a change of a file that was deleted since. Its journal would keep the new file from
// being opened, so it goes, once the other files of the same change are put back.
bool SettleDeletedFile(const std::string& path, RecordEngine& engine) {
  const std::string journal = UndoJournal::PathFor(path);
  // Without a journal there is nothing to settle. The journal is deleted only if RecoverFile()
  // reports nothing; otherwise it stays, and the caller makes no new files.
  return !PathExists(journal) ||
         (!RecoverFile(engine.cache().disk(), path, PauseForLock, INVALID_HANDLE_VALUE, MissingPartner::kGoOn) &&
          DeleteFile(journal));
}

}  // namespace

bool CreateInstallation(const NewInstallation& wanted, ProfileStore& mail_settings, RecordEngine& engine) {
  // With a slash at its end, "home/" would become "home/.new", a folder inside the wanted one
  // instead of beside it. A lone "/" is kept.
  std::string folder = wanted.folder;
  while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  if (!IsEmptyOrMissing(folder)) return Refuse(folder, text::kFolderNotEmpty);
  const std::string unfinished = folder + ".new";
  if (!RemoveUnfinished(unfinished)) return Refuse(unfinished, text::kFolderNotEmpty);

  const DataPaths paths = DataPaths::Below(unfinished);
  bool done = CreateDirectoryPath(paths.mail) && CreateDirectoryPath(paths.news) &&
              CreateAdminFile(paths.AdminFile(), wanted, engine) && CreateMailFiles(paths, engine) &&
              CreateNewsFiles(paths, engine);
  if (done) {
    // The wanted folder may exist if it is empty, but it has to make way for the renamed one. If
    // it is missing, the failure doesn't matter.
    RemoveDirectory(folder);
    done = MoveFile(unfinished, folder) || Refuse(folder, text::kFilesNotPutInPlace);
  }
  if (!done) {
    static_cast<void>(RemoveUnfinished(unfinished));
    return false;
  }
  // The settings get the final paths, not those below ".new", and get them only after the
  // renaming. After a failure they are as they were.
  DataPaths::Below(folder).Write(mail_settings);
  mail_settings.SetString("PATHS", "", "Name1", wanted.email_name);
  return true;
}

CreatedFiles CreateMissingFiles(const DataPaths& paths, RecordEngine& engine) {
  CreatedFiles result;
  const auto create_pair = [&](const std::string& folder, const std::string& base, const std::string& spool,
                               auto create) {
    // One file without the other is reported and left alone.
    if (PathExists(base) != PathExists(spool)) result.lone.push_back(PathExists(base) ? base : spool);
    if (PathExists(base) || PathExists(spool)) return;
    if (SettleDeletedFile(base, engine) && SettleDeletedFile(spool, engine) && CreateDirectoryPath(folder) &&
        create(paths, engine)) {
      result.made.insert(result.made.end(), {base, spool});
      return;
    }
    result.has_failed = true;
    // Neither file existed before, so only what this attempt has made is deleted.
    for (const std::string& half_made : {base, spool}) DeleteFile(half_made);
  };
  // Has to be asked before the mail files are made, because CreateMailFiles() makes the book along
  // with them.
  const bool had_book = PathExists(paths.AddressBook());
  create_pair(paths.mail, paths.MailBase(), paths.MailSpool(), CreateMailFiles);
  create_pair(paths.news, paths.NewsBase(), paths.NewsSpool(), CreateNewsFiles);
  // A book can't be made without a mail base to belong to, so there is nothing more to do if that
  // is missing.
  if (had_book || !PathExists(paths.MailBase())) return result;
  // If the book exists by now, it came with the new mail files. Otherwise the base is an older
  // one, and the book is made for it alone.
  if (PathExists(paths.AddressBook()) || CreateAddressBook(paths, engine))
    result.made.push_back(paths.AddressBook());
  else
    result.has_failed = true;
  return result;
}

}  // namespace store
