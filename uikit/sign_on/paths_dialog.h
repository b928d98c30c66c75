// Asks where an installation keeps its files.
//
// The dialog keeps the last four choices in the section PATHS of the program's settings, and saves them: Adminpath1,
// Mailpath1 and Newspath1 are those in use.
#pragma once

#include <functional>
#include <string>

#include "core/file/profile_file.h"
#include "platform/base/types.h"
#include "uikit/namespace.h"

namespace uikit {

struct FilePaths {
  std::string admin, mail, news;  // each with a "/" at its end
};

struct PathChecks {
  FilePaths usual;  // shown when the settings name none
  // Each returns true when the files are there, or when the user wants the path all the same.
  std::function<bool(const FilePaths&)> confirm_admin, confirm_mail, confirm_news;
};

// Returns true when the user chose paths.
bool RunPathsDialog(HWND owner, core::ProfileFile& settings, const PathChecks& checks);

}  // namespace uikit
