// Detects low memory. Windows and message parts then free whatever they can rebuild.
#pragma once

#include <cstdint>
#include <string>

namespace core {

std::uint64_t TotalMemory();      // in bytes
std::uint64_t AvailableMemory();  // to all programs

void SetMemoryThreshold(std::uint64_t bytes);  // 2 MB until set
std::uint64_t MemoryHeadroom();                // what is available above the threshold, or 0
int MemoryShortage();                          // how much is lacking, in percent of the threshold; 0 for nothing

// At the start of a program: asks the user whether to go on with little memory.
[[nodiscard]] bool CheckStartupResources(std::uint64_t memory_needed, unsigned files_needed);

}  // namespace core
