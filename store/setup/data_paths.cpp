/*
 * Finds the folders of an installation from the settings, and writes them back. Read() takes the
 * stored paths, or the usual ones if none are stored, and replaces those that point to a former
 * home folder. StoreMoved() makes such a replacement permanent, in the given settings and in a
 * second settings file.
 */
#include "store/setup/data_paths.h"

#include "core/base/format.h"
#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "core/file/xfile.h"
#include "platform/base/file.h"
#include "platform/base/user_folders.h"

namespace store {

namespace {

// An empty path stays empty, by which Read() sees that the setting is missing.
std::string AsFolder(const std::string& path) { return path.empty() ? path : AddTrailingSlash(path); }

// The settings name whole paths. An installation that was copied with them to a home folder of another name lies in the
// same place there.
DataPaths InThisHome(const DataPaths& stored) {
  const DataPaths usual = DataPaths::Usual();
  const std::string home = GetHomeFolder();
  const bool is_in_place = IsDirectory(stored.admin) && !IsAccessDenied(stored.AdminFile());
  if (!usual.admin.starts_with(home + "/") || is_in_place) return stored;
  // With the home "/home/ann" and the usual folder "/home/ann/data/", "/data/" is left. A stored
  // "/home/old/data/" ends with that and counts as the same place in another home.
  const std::string below_home = usual.admin.substr(home.size());
  if (!stored.admin.ends_with(below_home) || !PathExists(usual.AdminFile())) return stored;
  const auto moved = [&](const std::string& path) {
    // Mail or news outside the stored admin folder didn't move with it and keeps its path.
    return path.starts_with(stored.admin) ? usual.admin + path.substr(stored.admin.size()) : path;
  };
  return {usual.admin, moved(stored.mail), moved(stored.news)};
}

}  // namespace

DataPaths DataPaths::Read(const ProfileStore& settings) {
  auto folder = [&](std::string_view key) { return AsFolder(settings.GetString("PATHS", "", key)); };
  const DataPaths paths{folder("Adminpath1"), folder("Mailpath1"), folder("Newspath1")};
  // Without an admin path the other two are ignored, even if they are set.
  return paths.admin.empty() ? Usual() : InThisHome(paths);
}

DataPaths DataPaths::Usual() { return Below(GetDataFolder()); }

DataPaths DataPaths::Below(std::string_view folder) {
  const std::string admin = AsFolder(std::string(folder));
  return {admin, admin + "MAIL/", admin + "NEWS/"};
}

void DataPaths::Write(ProfileStore& settings) const {
  settings.SetString("PATHS", "", "Adminpath1", admin);
  settings.SetString("PATHS", "", "Mailpath1", mail);
  settings.SetString("PATHS", "", "Newspath1", news);
}

void DataPaths::StoreMoved(ProfileStore& settings, const std::string& other_settings) {
  const std::string named = settings.GetString("PATHS", "", "Adminpath1");
  const DataPaths paths = Read(settings);
  // Read() has changed nothing, so there is no move to store.
  if (named.empty() || AsFolder(named) == paths.admin) return;
  paths.Write(settings);
  // A program that runs has its settings open, and has looked for the files itself.
  XFile closed;
  DWORD error = 0;
  // Opened without sharing, so it fails while another program has the file open, and also if the
  // file doesn't exist.
  if (!closed.Open(other_settings, GENERIC_READ, 0, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error)) return;
  static_cast<void>(closed.Close());
  // The other settings are changed only if they name the same former folder; otherwise they belong
  // to another installation.
  if (ProfileFile other; other.Load(other_settings, ProfileFile::Access::kOpenForEachUse))
    if (other.GetString("PATHS", "", "Adminpath1") == named) paths.Write(other);
}

// The seat is filled up to three digits: seat 7 has "user007/".
std::string DataPaths::UserFolder(unsigned seat) const { return admin + FormatStr("user%1!03lu!/", seat); }

std::string GetMailSettingsPath() { return AddTrailingSlash(GetConfigFolder()) + "LARKMOOR.INI"; }
std::string GetOnlineSettingsPath() { return AddTrailingSlash(GetConfigFolder()) + "duvariv.INI"; }

}  // namespace store
