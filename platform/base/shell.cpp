#include "platform/base/shell.h"

#include <dlfcn.h>

#include <filesystem>

#include "platform/base/file.h"
#include "platform/base/host_text.h"
#include "platform/base/user_folders.h"
#include "platform/base/whole_file.h"

namespace {

namespace fs = std::filesystem;

fs::path RealPath(const std::string& host_path) {
  std::error_code ignored;
  return fs::weakly_canonical(host_path, ignored);
}

// The folder above that of this library. It is found before the program can change its current folder.
const fs::path kInstallation = [] {
  Dl_info library{};
  if (!dladdr(reinterpret_cast<void*>(&RealPath), &library)) return fs::path();
  return RealPath(library.dli_fname).parent_path().parent_path();
}();

bool LetOwnerRun(std::string_view path) {
  std::error_code error;
  fs::permissions(ToHostPath(path), fs::perms::owner_all, error);
  return !error;
}

// A value of a desktop entry, which is one line.
std::string EntryValue(std::string_view text) {
  std::string value;
  for (char c : text) value += c == '\\' ? "\\\\" : c == '\n' ? "\\n" : c == '\r' ? "\\r" : std::string(1, c);
  return value;
}

// One argument of an entry's command.
std::string Quoted(std::string_view argument) {
  std::string quoted = "\"";
  for (char c : argument) {
    if (c == '"' || c == '`' || c == '$' || c == '\\') quoted += '\\';
    if (c == '%') quoted += '%';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace

std::string GetWindowsDirectory() {
  const std::string settings = GetConfigFolder(), folder = settings + "/windows";
  return !settings.empty() && (CreateDirectory(folder) || GetLastError() == ERROR_ALREADY_EXISTS) ? folder : "";
}

std::string GetDesktopFolder() {
  constexpr std::string_view kLine = "\nXDG_DESKTOP_DIR=\"", kHome = "$HOME";
  const std::string names = "\n" + ReadFileIfThere(GetConfigFolder() + "/../user-dirs.dirs").value_or("");
  if (std::size_t at = names.find(kLine); at != std::string::npos) {
    at += kLine.size();
    std::string folder = FromHostPath(names.substr(at, names.find_first_of("\"\n", at) - at));
    if (folder.starts_with(kHome)) folder.replace(0, kHome.size(), GetHomeFolder());
    if (folder.ends_with('/')) folder.pop_back();
    if (folder.starts_with('/')) return folder;
  }
  return GetHomeFolder() + "/Desktop";
}

bool IsInInstallation(std::string_view path) {
  return RealPath(ToHostPath(GetFullPathName(path))).string().starts_with(kInstallation.string() + "/");
}

bool IsSameFile(std::string_view a, std::string_view b) {
  std::error_code ignored;
  return fs::equivalent(ToHostPath(a), ToHostPath(b), ignored);
}

bool CopyProgram(std::string_view from, std::string_view to) { return CopyFile(from, to, false) && LetOwnerRun(to); }

bool SaveShortcut(const Shortcut& shortcut, const std::string& file) {
  std::string entry = "[Desktop Entry]\nType=Application\n";
  entry += "Name=" + EntryValue(Utf8FromWindows1252(shortcut.description)) + "\n";
  entry += "Exec=" + EntryValue(Quoted(ToHostPath(shortcut.target))) + "\n";
  if (!shortcut.icon.empty()) entry += "Icon=" + EntryValue(ToHostPath(shortcut.icon)) + "\n";
  std::error_code ignored;
  fs::create_directories(fs::path(ToHostPath(file)).parent_path(), ignored);
  // Desktops start only entries that can be run.
  return ReplacePrivateFile(file, entry) && LetOwnerRun(file);
}
