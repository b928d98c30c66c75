// The page that lists the attributes of the node that is selected in the tree.
#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace quorview {

HWND CreateReportPage(HWND parent);
// Shows the node's current attributes. If they haven't changed, the page is left alone.
void RefreshView(HWND page, std::string_view path);

}  // namespace quorview
