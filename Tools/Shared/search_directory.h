// A search of one disk for a file, depth first. It follows no links, which would lead in circles, and enters no other
// disks and none of the system's own folders such as /proc.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

using CancelFlag = std::atomic<int>;
// Is told each folder that the search comes to, and returns whether to look into it.
using FolderFilter = std::function<bool(const std::string& folder)>;

// A file that another user could have put there or changed is passed over, since the caller will run it.
// The folder that holds the file, in whichever case its name is written. Ends without one once the flag is set.
std::optional<std::string> SearchDirectory(const std::string& folder, std::string_view file_name,
                                           const CancelFlag& cancel, const FolderFilter& enter = {});
