/*
 * Looks for a program by name in a folder and then in the folders below it. The files of a folder
 * are tested before any subfolder is entered, so a match higher up a branch wins over a deeper
 * one, and the first match ends the whole search.
 */
#include "Tools/Shared/search_directory.h"

#include <algorithm>
#include <vector>

#include "platform/base/drives.h"
#include "platform/base/file.h"
#include "platform/base/file_trust.h"
#include "platform/base/letters.h"
#include "platform/base/program_search.h"

namespace {

// A name with an extension may be a program for another system, which needs no right to be executed here.
bool IsProgram(const std::string& path, const FoundFile& file) {
  return !(file.attributes & FILE_ATTRIBUTE_DIRECTORY) && IsTrustedFile(path) &&
         (file.name.find('.') != std::string::npos || !FindProgram(path).empty());
}

class Search {
 public:
  Search(std::string_view file_name, const CancelFlag& cancel, const FolderFilter& enter)
      : file_name_(file_name), cancel_(cancel), enter_(enter), left_out_(GetLogicalDrives()) {
    // These are full paths: /proc is left out, but a folder called proc elsewhere is searched.
    left_out_.insert(left_out_.end(), {"/proc", "/sys", "/dev", "/run", "/etc"});
  }

  std::optional<std::string> In(const std::string& folder) const {
    if (enter_ && !enter_(folder)) return {};
    // The root already ends in a slash; another would make "//proc", which the comparison with
    // left_out_ would miss.
    const std::string start = folder.ends_with('/') ? folder : folder + '/';
    const std::vector<FoundFile> entries = FindFiles(start + '*');
    for (const FoundFile& entry : entries)
      if (CompareNoCase(entry.name, file_name_) == 0 && IsProgram(start + entry.name, entry)) return start + entry.name;
    for (const FoundFile& entry : entries) {
      if (cancel_) return {};
      if (!(entry.attributes & FILE_ATTRIBUTE_DIRECTORY) || entry.attributes & FILE_ATTRIBUTE_REPARSE_POINT) continue;
      // Only subfolders are compared, so a search can start at a disk that is itself in the list.
      if (std::ranges::find(left_out_, start + entry.name) != left_out_.end()) continue;
      if (auto found = In(start + entry.name)) return found;
    }
    return {};
  }

 private:
  const std::string_view file_name_;
  // A reference, so that a flag set by another thread during the search is seen.
  const CancelFlag& cancel_;
  const FolderFilter& enter_;
  std::vector<std::string> left_out_;
};

}  // namespace

std::optional<std::string> SearchDirectory(const std::string& folder, std::string_view file_name,
                                           const CancelFlag& cancel, const FolderFilter& enter) {
  return Search(file_name, cancel, enter).In(folder);
}
