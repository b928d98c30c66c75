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
    std::string number = entry.path().filename();
    if (!std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; })) continue;
    std::string name;
    if (std::ifstream comm(entry.path() / "comm"); std::getline(comm, name)) names.push_back(name);
  }
  return names;
}
