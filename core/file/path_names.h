// Paths and the names of files. Paths are the host's own, with "/" between the names; names that come from outside
// pass through MakeSafeFileName before they become part of one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/base/time_value.h"

namespace core {

struct PathParts {
  std::string folder;     // with its slash
  std::string base;       // without the extension
  std::string extension;  // without the dot
};
// A trailing slash is ignored. Text after a blank is not an extension, and neither is a name that begins with a dot.
PathParts SplitPath(std::string_view path);
std::string AddTrailingSlash(std::string path);  // to a path that isn't empty
bool IsFullPath(std::string_view path);

bool PathExists(std::string_view path_or_pattern, bool folders_too = false);
bool IsDirectory(std::string_view path);
bool IsAccessDenied(std::string_view path);         // whether the file is there, but for other users of the computer
TimeValue FileModifiedTime(std::string_view path);  // no time when it isn't there
bool CreateDirectoryPath(std::string_view folder);  // with the folders above it; true also when it exists
// The names, without their folder, that a pattern such as "folder/*.txt" finds.
std::vector<std::string> FindFileNames(std::string_view pattern, bool folders_too = false);

enum class RenameResult { kDone = 0, kNotFound = 1, kDenied = 2, kFailed = 3 };  // kDenied: or the target exists
RenameResult RenameFile(std::string_view from, std::string_view to);

bool IsFileNameChar(char c);

// A file name made from an untrusted one: valid on every file system, and unable to leave its folder.
struct SafeFileName {
  enum Change {
    kExtensionCut = 0x01,
    kBaseCut = 0x02,
    kInvented = 0x04,  // nothing usable was left
    kExtensionForced = 0x08,
    kCharactersDropped = 0x10,
  };
  std::string name;
  int changes = 0;
};
enum class Folders { kDropSlashes, kCutOff };
SafeFileName MakeSafeFileName(std::string_view suggested, Folders folders = Folders::kCutOff,
                              std::string_view forced_extension = {});

std::string NextNumberedName(std::string_view base);      // report, report001, report002
std::string NextNumberedFileName(std::string_view path);  // with folder and extension
std::string UnusedFileName(std::string path);             // Returns the path, or the next numbered one that is free.

}  // namespace core
