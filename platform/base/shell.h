// What a program needs to install itself for the user. Folders have no "/" at their end.
#pragma once

#include <string>
#include <string_view>

// Where programs put themselves and their settings files: "windows" in the configuration folder. It is made when it is
// missing; "" on failure.
std::string GetWindowsDirectory();
std::string GetDesktopFolder();  // as the user's desktop names it; it is not made here

// Whether the file lies in the folder that this system was built or installed into, wherever the running program lies.
bool IsInInstallation(std::string_view path);
bool IsSameFile(std::string_view a, std::string_view b);  // also of folders; false unless both exist

// As CopyFile over an existing file, but the owner can run the copy.
[[nodiscard]] bool CopyProgram(std::string_view from, std::string_view to);

constexpr std::string_view kShortcutExtension = ".desktop";
struct Shortcut {
  std::string target;  // a program, by its whole path
  std::string description;
  std::string icon;  // a picture file, or ""
};
// Makes the file's folder when that is missing.
[[nodiscard]] bool SaveShortcut(const Shortcut& shortcut, const std::string& file);
