// The page that lists the attributes of the node that is selected in the tree.
#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace quorview {

HWND CreateReportPage(HWND parent);
// Shows the node's attributes as they are now; nothing moves when they are the same as before.
void RefreshView(HWND page, std::string_view path);

}  // namespace quorview
