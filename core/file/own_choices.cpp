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
  return !IsTrustedFile(PathExists(settings) ? settings : folder);
}

// Also for a path with "..".
bool IsBelow(std::string_view path, const std::string& folder) {
  return GetFullPathName(path).starts_with(AddTrailingSlash(GetFullPathName(folder)));
}

}  // namespace

bool IsOwnChoice(const std::string& folder, std::string_view key, std::string_view value) {
  if (value.empty() || !MayOthersWrite(folder)) return true;
  if (GetConfigFolder().empty()) return false;  // A file in the current folder could be anybody's.
  const ProfileFile choices(ChoicesPath(), ProfileFile::Access::kOpenForEachUse);
  return std::ranges::count(choices.GetValues(kSection, {}, key), value) > 0;
}

void NoteOwnChoice(const std::string& folder, std::string_view key, std::string_view value) {
  if (IsOwnChoice(folder, key, value) || GetConfigFolder().empty()) return;
  ProfileFile choices(ChoicesPath(), ProfileFile::Access::kOpenForEachUse);
  choices.AddValue(kSection, {}, key, value);
}

bool IsOwnFile(const std::string& folder, std::string_view key, std::string_view path) {
  return IsBelow(path, folder) || IsOwnChoice(folder, key, path);
}

void NoteOwnFile(const std::string& folder, std::string_view key, std::string_view path) {
  if (!IsBelow(path, folder)) NoteOwnChoice(folder, key, path);
}

}  // namespace core
