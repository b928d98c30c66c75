// File, New, New newsstand: asks for its newsgroups, who writes from it and its name, then makes and opens the stand.
#pragma once

#include <string>

#include "platform/base/types.h"

namespace mailapp {

void RunStandWizard(HWND owner, const std::string& proposed_name);

}  // namespace mailapp
