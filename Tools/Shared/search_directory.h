// A search of one disk for a program, depth first. It follows no links, which would lead in circles, and enters no
// other disks and none of the system's own folders such as /proc.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

using CancelFlag = std::atomic<int>;
// Called for each folder that the search reaches. It returns whether to look into the folder.
using FolderFilter = std::function<bool(const std::string& folder)>;

// Returns the program's path, ignoring the case of its name, or nothing once `cancel` is set. A file that another user
// could have planted or changed is skipped, because the caller will run it.
std::optional<std::string> SearchDirectory(const std::string& folder, std::string_view file_name,
                                           const CancelFlag& cancel, const FolderFilter& enter = {});
