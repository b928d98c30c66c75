/*
 * Decides whether a value from the settings counts for the current account, by looking it up in a
 * list in that account's configuration folder. IsOwnChoice consults the list only for a value that
 * isn't empty and when MayOthersWrite says that others could have entered it. NoteOwnChoice adds
 * to the same list, so it has to be called when the user enters the value. The two functions for
 * files let paths below the settings folder pass without an entry.
 */
#include "core/file/own_choices.h"

#include <algorithm>

#include "core/file/path_names.h"
#include "core/file/profile_file.h"
#include "platform/base/file_trust.h"

namespace core {
namespace {

constexpr std::string_view kSettings = "LARKMOOR.INI", kFile = "CHOICES.INI", kSection = "CHOICES";

std::string ChoicesPath() { return AddTrailingSlash(GetConfigFolder()).append(kFile); }

bool MayOthersWrite(const std::string& folder) {
  const std::string settings = AddTrailingSlash(folder).append(kSettings);
  // Until the settings file exists, its folder is judged instead.
  return !IsTrustedFile(PathExists(settings) ? settings : folder);
}

// Also for a path with "..".
bool IsBelow(std::string_view path, const std::string& folder) {
  // The slash at the end keeps /data/mailbox from counting as below /data/mail.
  return GetFullPathName(path).starts_with(AddTrailingSlash(GetFullPathName(folder)));
}

bool IsNoted(const ProfileStore& choices, std::string_view key, std::string_view value) {
  return std::ranges::count(choices.GetValues(kSection, {}, key), value) > 0;
}

}  // namespace

bool IsOwnChoice(const std::string& folder, std::string_view key, std::string_view value) {
  if (value.empty() || !MayOthersWrite(folder)) return true;
  if (GetConfigFolder().empty()) return false;  // A file in the current folder could be anybody's.
  const ProfileFile choices(ChoicesPath(), ProfileFile::Access::kOpenForEachUse);
  return IsNoted(choices, key, value);
}

// Also where nobody shares anything yet: the folder may be shared later.
void NoteOwnChoice(std::string_view key, std::string_view value) {
  if (value.empty() || GetConfigFolder().empty()) return;
  ProfileFile choices(ChoicesPath(), ProfileFile::Access::kOpenForEachUse);
  // One key can hold several values: an earlier choice stays noted beside the new one, and a
  // repeated one isn't added twice.
  if (!IsNoted(choices, key, value)) choices.AddValue(kSection, {}, key, value);
}

bool IsOwnFile(const std::string& folder, std::string_view key, std::string_view path) {
  return IsBelow(path, folder) || IsOwnChoice(folder, key, path);
}

void NoteOwnFile(const std::string& folder, std::string_view key, std::string_view path) {
  if (!IsBelow(path, folder)) NoteOwnChoice(key, path);
}

}  // namespace core
