// Single settings in files of "[section]" and "key=value" lines. Sections and keys match in either case. A change
// leaves all other lines as they are.
#pragma once

#include <string>
#include <string_view>

std::string GetPrivateProfileString(std::string_view section, std::string_view key, std::string_view otherwise,
                                    const std::string& file);
// Makes the file, the section and the key where they are missing. Afterwards only its owner can read the file.
[[nodiscard]] bool WritePrivateProfileString(std::string_view section, std::string_view key, std::string_view value,
                                             const std::string& file);
