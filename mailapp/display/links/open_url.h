// The URLs that the program follows itself.
#pragma once

#include <string_view>

#include "mailapp/display/part_host.h"

namespace mailapp {

// Both take what follows the scheme's colon.
void OpenMailtoUrl(PartHost& host, std::string_view text);
// Opens the group or says why not. False when the URL names an article, which is left to a browser.
[[nodiscard]] bool OpenNewsUrl(PartHost& host, std::string_view text);

}  // namespace mailapp
