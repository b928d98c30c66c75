// Handing an attachment to another program: the one that the desktop has for it, or one that the user chooses.
#pragma once

#include <string>
#include <string_view>

#include "message/body/content_sniffer.h"
#include "platform/base/types.h"

namespace mailapp {

enum class ViewerMode { kOffered, kAfterWarning, kNotOffered };
// `start` is the beginning of the data.
ViewerMode GetViewerMode(message::ContentKind kind, std::string_view extension, std::string_view start);
[[nodiscard]] bool AskToViewExecutable();
// Whether the desktop may run what is in the file when it is asked to open it.
bool HoldsProgram(const std::string& path);

enum class Viewer { kUsual, kCustom };
// The user also chooses when the desktop has no program for the file. His choice is proposed again for the same kind.
bool ViewFile(HWND owner, const std::string& path, message::ContentKind kind, Viewer viewer);

}  // namespace mailapp
