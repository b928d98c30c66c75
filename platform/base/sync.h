// Named objects that programs share, and waiting for them. Threads within a program use the standard library.
//
// Names are scoped by the user and by the environment variable LARKMOOR_SESSION, so that tests run side by side. An
// object vanishes with its last holder, also when that one crashed. Creating one that exists succeeds and sets
// ERROR_ALREADY_EXISTS. An empty name makes an object of this process.
#pragma once

#include <span>
#include <string_view>

#include "platform/base/types.h"

enum : DWORD {
  INFINITE = 0xFFFFFFFF,
  WAIT_OBJECT_0 = 0,
  WAIT_ABANDONED = 0x80,  // the mutex is ours; its last owner ended without releasing it
  WAIT_TIMEOUT = 258,
  WAIT_FAILED = 0xFFFFFFFF,
};

HANDLE CreateMutex(bool take, std::string_view name = {});  // recursive
HANDLE OpenMutex(std::string_view name);                    // null when nobody has it
bool ReleaseMutex(HANDLE mutex);

HANDLE CreateEvent(bool manual_reset, bool set, std::string_view name = {});
HANDLE OpenEvent(std::string_view name);
bool SetEvent(HANDLE event);
bool ResetEvent(HANDLE event);

HANDLE CreateSemaphore(LONG count, LONG maximum, std::string_view name = {});
HANDLE OpenSemaphore(std::string_view name);
bool ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous = nullptr);

// Shared memory, zeroed when it is made.
HANDLE CreateFileMapping(std::string_view name, std::size_t size);
HANDLE OpenFileMapping(std::string_view name);
void* MapViewOfFile(HANDLE mapping);
std::size_t MappingSize(HANDLE mapping);
bool UnmapViewOfFile(const void* view);

// These also accept a process, which is signalled once it has ended.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
DWORD WaitForMultipleObjects(std::span<const HANDLE> objects, bool all, DWORD milliseconds);
