// The program works offline, so a URL isn't just opened: the user launches it, copies it, or stores it for later.
#pragma once

#include <string>
#include <vector>

#include "mailapp/display/part_host.h"
#include "platform/base/types.h"

namespace mailapp {

enum class UrlCount { kOne, kSeveral };

// Without any URL the selected texts are offered, the first one made into a URL.
void ShowSaveUrlDialog(HWND owner, PartHost& host, UrlCount count, std::vector<std::string> urls,
                       const std::vector<std::string>& selected_texts = {});

}  // namespace mailapp
