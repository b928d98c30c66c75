// Chooses a folder, which replaces the path.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

bool ChoosePath(HWND owner, std::string& path, std::string_view title = {});  // There is a usual title.

}  // namespace uikit
