// Error numbers of files and what the user reads about them. Next to the system's own numbers stand those of the
// programs, with the bit 0x20000000.
#pragma once

#include <string>

#include "platform/base/types.h"

namespace core {

constexpr DWORD kUnexpectedEndOfFile = 0x2000012C;
constexpr DWORD kDiskIsFull = 0x2000012D;

// Whether both mean the same error, whoever reported it.
bool IsErrorCode(DWORD a, DWORD b);
bool IsNotFoundError(DWORD error);  // the file or its folder

struct ErrorDescription {
  std::string text;
  unsigned help;  // its page
};
ErrorDescription ErrorText(DWORD error);

}  // namespace core
