// For tests that catch work which takes many times its input in memory.
#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

namespace testkit {

// How many bytes the process grows while the work is done, at most. Under the address sanitizer, memory that was freed
// counts for a while, so leave a wide margin.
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
  return peak > before ? peak - before : 0;
}

}  // namespace testkit
