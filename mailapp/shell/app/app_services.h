// What the application object holds for the whole session, for its own source files. The members end in the reverse of
// their order.
#pragma once

#include <optional>

#include "core/app/user_rights.h"
#include "core/file/profile_file.h"
#include "items/offline_mail_base.h"
#include "items/score_rules.h"
#include "mailapp/shell/app/app_off.h"
#include "platform/base/file.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/core_windows.h"
#include "uikit/settings/tips.h"

namespace mailapp {

struct AppOff::Services {
  struct InstanceMutex {
    ~InstanceMutex() {
      if (handle) CloseHandle(handle);
    }
    HANDLE handle = nullptr;
  };

  InstanceMutex instance;  // the next start may run once this has gone, and finds all files closed
  uikit::CoreWindows core_windows{core::MailProgram::kLarkmoor};
  store::UserFiles files;
  core::ProfileFile settings;
  items::ScoreRules score_rules;
  items::OfflineMailBase mail{files.installation(), core::GetUserRights()};
  uikit::Tips tips{settings, "LARKTIPS.RVN"};
  FrameOff* frame = nullptr;  // deletes itself with its window
  HWND frame_window = 0;
};

}  // namespace mailapp
