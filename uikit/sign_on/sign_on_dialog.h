// Asks who is using the program. The names used before are offered, and "Paths..." leads to another installation.
//
// The dialog keeps Name1 to Name10 in the section PATHS of the program's settings, the latest first, and saves them.
#pragma once

#include <functional>
#include <string>

#include "core/file/profile_file.h"
#include "uikit/sign_on/paths_dialog.h"

namespace uikit {

enum class SignOnResult {
  kDone,
  kRefused,  // The name or password is wrong, and the dialog stays open.
  kFailed,   // they were right, but something else is wrong: the dialog ends as if cancelled
};

struct SignOnChecks {
  // Signs on to the installation that the settings name now, and tells the user when that fails.
  std::function<SignOnResult(const std::string& name, const std::string& password)> sign_on;
  // Asked after a successful sign-on about each remembered name; those that the installation doesn't have are
  // forgotten.
  std::function<bool(const std::string& name)> is_known;
  PathChecks paths;
  std::string name = {};  // who is expected; "" for the user who signed on last
};

// `title` is the program's name, in large letters. Returns true when a user has signed on.
[[nodiscard]] bool RunSignOnDialog(HWND owner, const std::string& title, core::ProfileFile& settings,
                                   const SignOnChecks& checks);

// Once a user has another name, that one is remembered in the place of the old one.
void RenameRememberedUser(core::ProfileFile& settings, const std::string& old_name, const std::string& new_name);

}  // namespace uikit
