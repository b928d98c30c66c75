// Chooses a folder, which replaces the path.
#pragma once

#include <string>

#include "platform/window/window.h"
#include "uikit/names.h"

namespace uikit {

bool ChoosePath(HWND owner, std::string& path);

}  // namespace uikit
