// Other programs: started from a list of arguments, never through a shell, so that nothing which came from outside can
// turn into a second command or argument.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

// Splits a command from the settings into arguments: blanks separate them, and "..." encloses one that contains blanks.
// Insert file names and addresses only after splitting.
std::vector<std::string> SplitCommandLine(std::string_view line);

// The first argument names the program: by its path, or plainly, to be found beside this program or on the PATH. A
// name may end in ".exe". Null on failure. WaitForSingleObject waits for its end; CloseHandle leaves it running.
// A program in a group of its own outlives this one; one in this program's group ends when that is terminated.
enum class ProcessGroup { kOwn, kShared };
HANDLE CreateProcess(std::span<const std::string> arguments, std::string_view folder = {},
                     ProcessGroup group = ProcessGroup::kOwn);
bool TerminateProcess(HANDLE process);  // with its group
constexpr DWORD STILL_ACTIVE = 259;
bool GetExitCodeProcess(HANDLE process, DWORD* code);  // A killed process has 128 plus the signal's number.
[[noreturn]] void ExitProcess(DWORD code);             // at once: nothing is tidied up

// WinExec and ShellExecute return more than 31 for success, otherwise an error number.
unsigned WinExec(std::span<const std::string> arguments);
// Opens a file or an address as the desktop does; 31 when it has no program for it. That may take the desktop up to two
// seconds to find out. With `failed_late` the caller waits only a moment, and a later failure is told on another
// thread.
unsigned ShellExecute(std::string_view target, std::string_view folder = {}, std::function<void()> failed_late = {});
// The program that would open the file, with its path; "" for none.
std::string FindExecutable(std::string_view file);
