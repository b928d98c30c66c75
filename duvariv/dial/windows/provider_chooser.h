// Choosing among the installed access scripts, and installing more of those that come with the program.
#pragma once

#include <optional>
#include <string>

#include "platform/base/types.h"

namespace duvariv {

// Returns the name of the script's file. `selected` is offered first, or else the current provider's.
enum class Providers { kAll, kCompleted };
std::optional<std::string> ChooseProvider(HWND owner, Providers offered, const std::string& selected);

// Returns the name of the first file that was installed.
enum class BundleKind { kAccessScripts, kTariffs };
std::optional<std::string> AddFromBundle(HWND owner, BundleKind kind);

}  // namespace duvariv
