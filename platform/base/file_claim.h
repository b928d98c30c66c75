// Helpers shared by the file and file name calls. Internal to platform/base.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

// Records that the file is open with this access and share mode. Returns false if that conflicts with another opening.
// The claim ends when the descriptor is closed. Others wait for a brief claim to end instead of failing.
enum class ClaimTime { kLong, kBrief };
bool ClaimFile(int fd, DWORD access, DWORD share, ClaimTime time = ClaimTime::kLong);

// Whether the name still leads to the open file.
bool IsFileAt(int fd, const std::string& path);

// The path for a call of the host; false, with the last error set, for one that can't be a name.
bool HostPath(std::string_view path, std::string* out);

// Sets the last error from errno, with "no such folder" apart from "no such file". Returns false.
bool FailForPath(const std::string& path);

// Flushes the folder that contains the path to disk.
bool SyncFolderOf(const std::string& path);

// What is new is its user's alone. In a folder that belongs to a group (`chmod g+ws`), the group may use it, too.
void ShareAsItsFolder(int fd, const std::string& path);
// Only the user can open the file from now on, wherever it lies.
bool MakePrivate(HANDLE file);
