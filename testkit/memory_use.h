// For tests that catch work which takes many times its input in memory.
#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

namespace testkit {

// The address sanitizer keeps freed memory for a while and puts some around each block, so less of the growth counts.
#ifdef __SANITIZE_ADDRESS__
inline constexpr std::size_t kGrowthPerByte = 10;
#else
inline constexpr std::size_t kGrowthPerByte = 1;
#endif

// How many bytes the process grows while the work is done, at most.
template <typename Work>
std::size_t MemoryFor(Work work) {
  const auto read = [](const char* wanted) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
      if (line.starts_with(wanted)) return std::size_t(std::stoul(line.substr(line.find(':') + 1))) * 1024;
    return std::size_t{};
  };
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << "5";  // The peak begins anew.
  const std::size_t before = read("VmRSS");
  work();
  const std::size_t peak = read("VmHWM");
  return peak > before ? (peak - before) / kGrowthPerByte : 0;
}

}  // namespace testkit
