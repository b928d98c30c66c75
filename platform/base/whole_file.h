// Small files, read and written in one piece.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Empty for a file that doesn't exist; nothing for one that can't be read.
std::optional<std::string> ReadFileIfThere(const std::string& path);
// Only the owner can read the new file. After a failure or a crash the old one is still there.
[[nodiscard]] bool ReplacePrivateFile(const std::string& path, std::string_view bytes);
