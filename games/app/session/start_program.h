// Starts another program without arguments, and leaves it running.
#pragma once

#include <string>

#include "platform/base/file.h"
#include "platform/base/process.h"

namespace games {

[[nodiscard]] inline bool StartProgram(const std::string& path) {
  const HANDLE process = CreateProcess({&path, 1});
  return process && CloseHandle(process);
}

}  // namespace games
