/*
 * Lists the folders where disks are mounted by reading the kernel's mount table. GetLogicalDrives
 * reads the table, FindDisks picks and sorts its folders, and what isn't a directory is then
 * dropped. Parsing is kept apart from reading, so it works on any text.
 */
#include "platform/base/drives.h"

#include <algorithm>
#include <fstream>
#include <set>
#include <sstream>

#include "platform/base/file.h"
#include "platform/base/host_text.h"

namespace {

// Blanks and the like stand in the table as "\040".
std::string Unescape(std::string_view text) {
  std::string out;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // The minimum keeps substr from throwing when a backslash is the last character.
    auto digits = text.substr(std::min(i + 1, text.size()), 3);
    const bool octal = digits.size() == 3 && std::ranges::all_of(digits, [](char c) { return c >= '0' && c <= '7'; });
    if (text[i] == '\\' && octal) {
      // "\040" gives 0 * 64 + 4 * 8 + 0 = 32, a blank.
      out += char((digits[0] - '0') * 64 + (digits[1] - '0') * 8 + (digits[2] - '0'));
      i += 3;
    } else {
      out += text[i];
    }
  }
  return out;
}

}  // namespace

std::vector<std::string> FindDisks(std::string_view mount_table, Drives wanted) {
  // Sorts the folders and merges one that is mounted twice.
  std::set<std::string> folders;
  std::istringstream lines{std::string(mount_table)};
  std::string device, folder, type, rest;
  while (lines >> device >> folder >> type && std::getline(lines, rest)) {
    // Others are the host's own, such as /proc, or packed programs.
    const bool fixed = device.starts_with("/dev/") && type != "squashfs";
    const bool shared = type.starts_with("nfs") || type == "cifs";
    // Unescaped only after the line was split, or a blank in a name would shift the fields. The
    // root is added separately below, to come first.
    if ((fixed || (shared && wanted == Drives::kAll)) && folder != "/") folders.insert(Unescape(folder));
  }
  std::vector<std::string> result{"/"};
  result.insert(result.end(), folders.begin(), folders.end());
  return result;
}

std::vector<std::string> GetLogicalDrives(Drives wanted) {
  std::stringstream table;
  table << std::ifstream("/proc/self/mounts").rdbuf();
  std::vector<std::string> drives;
  for (const std::string& folder : FindDisks(table.str(), wanted)) {
    // Single files can be mounted, too.
    const DWORD attributes = GetFileAttributes(folder);
    if (attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY)
      drives.push_back(FromHostPath(folder));
  }
  return drives;
}
