// The dialogs of a telnet window. Each returns whether OK was pressed.
#pragma once

#include "duvariv/tools/terminal/telnet_settings.h"
#include "platform/base/types.h"

namespace duvariv {

[[nodiscard]] bool RunTelnetOptions(HWND owner, unsigned title, TelnetOptions& options);
[[nodiscard]] bool RunTelnetKeyboard(HWND owner, TelnetKeyboard& keyboard);

}  // namespace duvariv
