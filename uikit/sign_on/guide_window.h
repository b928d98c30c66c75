// The program's short guide, in a window where it can only be read. All Help commands and buttons show it.
#pragma once

#include <string>

#include "platform/base/types.h"
#include "uikit/namespace.h"

namespace uikit {

// `text` is marked up as tips are (<h2>, <b>, <p>, <ul>). The window is modal, over whichever window is active, so it
// also works from dialogs and alerts. Nothing happens while it is open already.
void ShowGuide(const std::string& title, const std::string& text);

}  // namespace uikit
