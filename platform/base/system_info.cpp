/*
 * Answers questions about the computer from what the Linux kernel tells: the files under /proc,
 * the limit on open files and uname. The functions share no state.
 */
#include "platform/base/system_info.h"

#include <sys/resource.h>
#include <sys/utsname.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

void GlobalMemoryStatus(MEMORYSTATUS* status) {
  *status = {};
  std::ifstream info("/proc/meminfo");
  std::string name, unit;
  // Each line is a name with its colon, a number and perhaps a unit. getline drops the rest, so
  // that the next read starts at a name. 2048 kB become 2097152 bytes.
  for (std::uint64_t kilobytes; info >> name >> kilobytes; std::getline(info, unit)) {
    std::uint64_t bytes = kilobytes * 1024;
    if (name == "MemTotal:") status->dwTotalPhys = bytes;
    if (name == "MemAvailable:") status->dwAvailPhys = bytes;
    if (name == "SwapTotal:") status->dwTotalPageFile = bytes;
    if (name == "SwapFree:") status->dwAvailPageFile = bytes;
  }
  status->dwAvailVirtual = status->dwAvailPhys + status->dwAvailPageFile;
}

bool SetHandleCount(unsigned count) {
  rlimit limit{};
  if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur >= count) return true;
  // Nothing is changed if the hard limit is too low: with 4096, a request for 8000 gives 4096,
  // which isn't the count, and the result is false.
  limit.rlim_cur = std::min<rlim_t>(count, limit.rlim_max);
  return limit.rlim_cur == count && setrlimit(RLIMIT_NOFILE, &limit) == 0;
}

std::string GetSystemName() {
  utsname name{};
  if (uname(&name) != 0) return "Linux";
  return std::string(name.sysname) + " " + name.release + " " + name.machine;
}

std::vector<std::string> GetProgramNames() {
  std::vector<std::string> names;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
    // Folders of other kinds, the system's own threads and other people's programs have no readable one.
    std::string program = std::filesystem::read_symlink(entry.path() / "exe", error).filename();
    if (!program.empty()) names.push_back(program);
  }
  return names;
}
