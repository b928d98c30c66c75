/*
 * Locates shipped and per-user files, tests whether a path can be read or run, empties folders and
 * reads texts. Paths pass through ToHostPath before the standard library gets them; the platform's
 * own calls take them unchanged.
 */
#include "games/client/base/folder.h"

#include <filesystem>
#include <fstream>
#include <vector>

#include "platform/base/file.h"
#include "platform/base/host_text.h"
#include "platform/base/program_search.h"

namespace games {

std::string ShippedFile(std::string_view name) {
  if (name.starts_with('/')) return std::string(name);
  const std::string program = GetModuleFileName();
  // A program "/opt/x/client" gives "/opt/x/tessaril/" and the name.
  return program.substr(0, program.rfind('/')) + "/tessaril/" + std::string(name);
}

std::string UserFile(std::string_view name) {
  const std::string folder = GetConfigFolder() + "/tessaril";
  CreateDirectory(folder);
  return folder + "/" + std::string(name);
}

bool CFolder::FileExists(std::string_view path) {
  const HANDLE file = CreateFile(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  return file != INVALID_HANDLE_VALUE && CloseHandle(file);
}

bool CFolder::ProgramExists(std::string_view path) {
  return !FindProgram(std::string(path)).empty() || (path.find('/') != path.npos && FileExists(path));
}

void CFolder::DelTree(std::string_view path) {
  namespace fs = std::filesystem;
  const fs::path folder = ToHostPath(path);
  std::error_code error;
  // symlink_status looks at the link itself, so a path that is a link to a folder is left alone.
  if (!fs::is_directory(fs::symlink_status(folder, error))) return;
  // The entries are collected first, because deleting while iterating may upset the iteration.
  std::vector<fs::path> entries;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator(); entry.increment(error))
    entries.push_back(entry->path());
  for (const fs::path& entry : entries) fs::remove_all(entry, error);
}

std::optional<std::string> CFolder::ReadText(std::string_view path) {
  if (!FileExists(path)) return {};
  std::ifstream in(ToHostPath(path), std::ios::binary);
  std::string text;
  for (std::string line; std::getline(in, line);) {
    if (line.ends_with('\r')) line.pop_back();
    text += line;
    // At the end of the file no line feed was read, so none is added: "a\r\nb" becomes "a\nb".
    if (!in.eof()) text += '\n';
  }
  return text;
}

}  // namespace games
