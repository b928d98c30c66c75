/*
 * Copies shipped scripts and tariffs from bundles into the configuration's folder and keeps them
 * up to date. The update functions load a bundle and pick entries by name, and InstallEntry then
 * decides from the stamp of the installed file whether to write, leave it or move it aside.
 * Writing goes through a second file, so a failure halfway doesn't spoil the installed one. The
 * last function is separate and takes the program out of a start list.
 */
#include "duvariv/dial/connections/bundle_install.h"

#include <algorithm>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/dial/connections/strings.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

// The name is appended to a folder, so one with a path in it could lead elsewhere. It has to pass
// through MakeSafeFileName unchanged, which rejects it instead of installing it under a mended
// name.
bool IsPlainName(const std::string& name) {
  return name.size() <= kInstalledNameLength && !name.starts_with('.') && MakeSafeFileName(name).name == name;
}

void Warn(unsigned title, std::vector<std::string> lines) {
  GetPrompts().Show({.title = LoadString(title), .lines = std::move(lines)});
}

// The contents are complete in "path.new" before that takes the place of the old file. When
// writing or replacing fails, the new file is removed again.
bool WriteWhole(const std::string& path, std::string_view contents) {
  XFile file;
  if (!file.Open(path + ".new", GENERIC_WRITE, 0, CREATE_ALWAYS)) return false;
  if (file.WriteString(contents) && file.PutInPlaceOf(path)) return file.Close();
  static_cast<void>(file.Remove());
  return false;
}

// The user's file is moved back when the new one can't be written.
bool ReplaceOwnFile(const std::string& path, std::string_view contents, unsigned title) {
  // Chosen so that no existing file is hit: A.ACC may become A001.ACC. If the move fails, nothing
  // has been written yet.
  const std::string aside = UnusedFileName(path);
  if (RenameFile(path, aside) != RenameResult::kDone) {
    Warn(title, {path, LoadString(text::kNotMovedAside)});
    return false;
  }
  if (!WriteWhole(path, contents)) {
    RenameFile(aside, path);
    return false;
  }
  // Asked after the new file is in place, so that the user's copy is deleted only when its
  // replacement exists. Any answer but the first button keeps it.
  const Answer answer =
      GetPrompts().Show({.icon = Alert::Icon::kQuestion,
                         .title = LoadString(title),
                         .lines = {path, FormatRes(text::kFileRenamed, aside.substr(aside.rfind('/') + 1))},
                         .buttons = Alert::Buttons::kOwn,
                         .own_buttons = {LoadString(text::kDeleteOriginal), LoadString(text::kKeepOriginal)}});
  if (answer == kFirstOwn) DeleteFile(aside);
  return true;
}

// Bundles are looked for beside the program, not in the configuration's folder. A missing one
// counts as not shipped and isn't loaded at all.
bool LoadIfShipped(BundleFile& bundle, const std::string& name) {
  return PathExists(SplitPath(GetModuleFileName()).folder + name) && bundle.Load(name);
}

}  // namespace

bool InstallEntry(const std::string& folder, unsigned title, BundleFile& bundle, const BundleEntry& entry) {
  if (!IsPlainName(entry.file_name)) {
    Warn(title, {FormatRes(text::kNotPlainName, entry.file_name)});
    return false;
  }
  const std::optional<std::string> text = bundle.ReadText(entry);
  if (!text) return false;
  // The folder has to end with its separator, as the name is simply appended.
  const std::string path = folder + entry.file_name, contents = StampedText(entry, *text);
  if (!PathExists(path)) return WriteWhole(path, contents);

  XFile file;
  const auto installed = file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING) ? file.ReadAll() : std::nullopt;
  // Closed before anything is written, because Windows doesn't let a file be replaced while it is
  // open without delete sharing.
  if (!installed || !file.Close()) return false;
  const std::optional<FileStamp> stamp = ReadStamp(*installed);
  if (!stamp) return ReplaceOwnFile(path, contents, title);
  // A stamp for another name, or one at least as new as the entry, leaves the file alone and still
  // counts as success. Installed at 1000, an entry of 1000 changes nothing and one of 2000 is
  // written.
  return !EqualsNoCase(stamp->name, entry.file_name) || stamp->time >= entry.time || WriteWhole(path, contents);
}

bool UpdateFromBundle(const std::string& folder, unsigned title, std::string_view file_name, BundleFile& bundle) {
  const auto entry = std::ranges::find_if(
      bundle.entries(), [&](const BundleEntry& shipped) { return EqualsNoCase(shipped.file_name, file_name); });
  // The entry's own spelling of the name is installed, whatever case was asked for.
  return entry == bundle.entries().end() || InstallEntry(folder, title, bundle, *entry);
}

// Looks after the script of the connection in use; those of other connections wait until they are
// chosen.
void UpdateAccessScripts(const Configuration& configuration) {
  const std::string script = AccessScriptOf(configuration, CurrentConnectionName(configuration));
  BundleFile bundle;
  const std::string& folder = configuration.folder();
  if (!script.empty() && LoadIfShipped(bundle, kAccessBundle))
    static_cast<void>(UpdateFromBundle(folder, text::kUpdatingScript, script, bundle));
  // Users adapt this one to their modem, so it is never replaced.
  if (BundleFile modems; !PathExists(folder + kModemFileName) && LoadIfShipped(modems, kModemBundle))
    static_cast<void>(UpdateFromBundle(folder, text::kUpdatingScript, kModemFileName, modems));
}

bool UpdateTariffs(const Configuration& configuration) {
  const std::string& folder = configuration.folder();
  BundleFile bundle;
  if (!LoadIfShipped(bundle, kTariffBundle) || bundle.entries().empty()) return true;
  const std::vector<std::string> installed = FindFileNames(folder + "*.CST");
  // With no tariff at all, the bundle's first one is installed. Otherwise just those already there
  // are updated, and the first failure ends the loop.
  if (installed.empty()) return InstallEntry(folder, text::kUpdatingTariff, bundle, bundle.entries().front());
  return std::ranges::all_of(installed, [&](const std::string& name) {
    return UpdateFromBundle(folder, text::kUpdatingTariff, name, bundle);
  });
}

// An installer puts the program there so that it starts once.
void RemoveFromRunList(const Configuration& configuration) {
  ProfileFile desktop;
  if (!desktop.Load(configuration.folder() + kDesktopSettings, ProfileFile::Access::kOpenForEachUse,
                    ProfileFile::Missing::kFail))
    return;
  std::string list = desktop.GetString("windows", "", "run"), kept;
  bool is_listed = false;
  while (!list.empty()) {
    const std::string program = CutToken(list, ' ');
    // The entry may have a path before the name and be in any case.
    if (ToUpper(program).ends_with("DUVARIV.EXE"))
      is_listed = true;
    else if (!program.empty())
      kept += (kept.empty() ? "" : ",") + program;
  }
  // The file is written only if the program was listed.
  if (is_listed) desktop.SetString("windows", "", "run", kept);
}

}  // namespace duvariv
