// The client's files and folders.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace games {

// A file that is shipped, in the folder "tessaril" beside the program. Nothing is written there. A whole path is
// returned as it is.
std::string ShippedFile(std::string_view name);
// A file of this user's, in the folder "tessaril" of the configuration folder, which is made when it is missing.
std::string UserFile(std::string_view name);

class CFolder {
 public:
  [[nodiscard]] static bool FileExists(std::string_view path);  // whether it can be opened for reading
  // Whether it is such a file, or a program that CreateProcess finds. A plain name counts only as the latter.
  [[nodiscard]] static bool ProgramExists(std::string_view path);
  // Deletes everything below the folder, which itself stays. Links are deleted, never followed.
  static void DelTree(std::string_view path);
  // The whole file, with a single line feed at the end of each line.
  [[nodiscard]] static std::optional<std::string> ReadText(std::string_view path);
};

}  // namespace games
