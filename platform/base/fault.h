// Catches crashes and hands the program's state to a process that reports them.
//
// A program that crashed can't trust its own memory. So the handler only copies the processor's state and some bytes
// around it, starts a new process of the same program to deal with them, and ends. The new one gets them on its
// standard input.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// It is passed as raw bytes, since both processes run the same program.
struct FaultState {
  struct Window {  // bytes around an address
    static constexpr int kSize = 64, kBefore = 32;
    std::uint64_t address = 0;
    std::uint64_t readable = 0;  // bit n for byte n
    std::uint8_t bytes[kSize] = {};
  };
  struct Frame {
    std::uint64_t pc = 0;
    Window stack, code;
  };
  struct Register {
    char name[4] = {};
    std::uint64_t value = 0;
  };
  static constexpr int kFrames = 64, kRegisters = 16;

  char name[120] = {};     // of the fault
  bool curtailed = false;  // another fault came while this one was looked at
  std::uint64_t pc = 0, flags = 0;
  int register_count = 0, frame_count = 0;
  Register registers[kRegisters];  // none on unknown processors
  Window windows[4];               // around the registers that most often hold addresses
  char window_names[4][4] = {};
  Frame frames[kFrames];
};

struct MemoryRange {
  std::uint64_t begin = 0, end = 0;
  bool readable = false, writable = false;
  std::uint64_t file_offset = 0;
  std::string file;  // "" for plain memory
};

struct FaultReport {
  FaultState state;
  std::string text;                 // as given to InstallFaultHandler
  std::vector<MemoryRange> memory;  // of the program that crashed, by address
};

// After this call a crash runs the command. On the calling thread this works even for a stack overflow.
void InstallFaultHandler(const std::vector<std::string>& command, std::string_view text);
// Called by the command to read the crash data. Returns nothing if there is none.
std::optional<FaultReport> ReadFaultReport();

// Ends the program as a crash would. It is for states that must never occur.
[[noreturn]] void FailProgram(std::string_view name);
