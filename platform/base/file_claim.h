// What the open files and the calls on names share, for the sources of this folder.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

// Marks the open file as used with this access and share mode; false when another opening stands in the way. The mark
// goes when the descriptor is closed. Others wait for a brief one to go instead of being refused.
enum class ClaimTime { kLong, kBrief };
bool ClaimFile(int fd, DWORD access, DWORD share, ClaimTime time = ClaimTime::kLong);

// Whether the name still leads to the open file.
bool IsFileAt(int fd, const std::string& path);

// The path for a call of the host; false, with the last error set, for one that can't be a name.
bool HostPath(std::string_view path, std::string* out);

// Sets the last error from errno, with "no such folder" apart from "no such file". Answers false.
bool FailForPath(const std::string& path);

// Puts the changed entries of the folder that holds the path on disk.
bool SyncFolderOf(const std::string& path);
