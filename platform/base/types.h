// The plain types and error numbers of the desktop that the programs are written against.
#pragma once

#include <cstdint>

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using UINT = std::uint32_t;
using LONG = std::int32_t;

// A file, event, mutex, process or other object of the system. Numbers are not reused soon, so a stale one fails
// instead of naming something else.
using HANDLE = void*;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(std::intptr_t{-1});

// Message parameters carry pointers as well as numbers.
using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;

// A window; unique among all programs of the session, 0 for none.
using HWND = std::uint32_t;

struct POINT {
  int x = 0, y = 0;
  bool operator==(const POINT&) const = default;
};
struct SIZE {
  int cx = 0, cy = 0;
  bool operator==(const SIZE&) const = default;
};
struct RECT {  // right and bottom lie outside
  int left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const RECT&) const = default;
};

constexpr WORD LOWORD(std::uintptr_t value) { return WORD(value & 0xFFFF); }
constexpr WORD HIWORD(std::uintptr_t value) { return WORD(value >> 16 & 0xFFFF); }
constexpr LPARAM MAKELPARAM(int low, int high) { return LPARAM(DWORD(WORD(high)) << 16 | WORD(low)); }

// Errors, as GetLastError gives them.
enum : DWORD {
  ERROR_SUCCESS = 0,
  ERROR_INVALID_FUNCTION = 1,  // the file system or the object can't do it
  ERROR_FILE_NOT_FOUND = 2,
  ERROR_PATH_NOT_FOUND = 3,
  ERROR_TOO_MANY_OPEN_FILES = 4,
  ERROR_ACCESS_DENIED = 5,
  ERROR_INVALID_HANDLE = 6,
  ERROR_NOT_ENOUGH_MEMORY = 8,
  ERROR_NOT_SAME_DEVICE = 17,
  ERROR_BAD_FORMAT = 11,  // no program
  ERROR_INVALID_DATA = 13,
  ERROR_WRITE_PROTECT = 19,
  ERROR_GEN_FAILURE = 31,
  ERROR_SHARING_VIOLATION = 32,
  ERROR_LOCK_VIOLATION = 33,
  ERROR_FILE_EXISTS = 80,
  ERROR_INVALID_PARAMETER = 87,
  ERROR_DISK_FULL = 112,
  ERROR_INVALID_NAME = 123,
  ERROR_MOD_NOT_FOUND = 126,
  ERROR_PROC_NOT_FOUND = 127,
  ERROR_DIR_NOT_EMPTY = 145,
  ERROR_NOT_LOCKED = 158,
  ERROR_ALREADY_EXISTS = 183,
  ERROR_FILENAME_EXCED_RANGE = 206,
  ERROR_NO_MORE_ITEMS = 259,
  ERROR_DIRECTORY = 267,  // not a folder
  ERROR_NOT_OWNER = 288,
  ERROR_TOO_MANY_POSTS = 298,  // a semaphore's maximum
  ERROR_INVALID_WINDOW_HANDLE = 1400,
  ERROR_NOT_ENOUGH_QUOTA = 1816,  // a full message queue
};

// The calling thread's last error.
DWORD GetLastError();
void SetLastError(DWORD error);
