// Choosing colours.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "core/file/profile_file.h"
#include "uikit/dialogs/system_dialog.h"

namespace uikit {

// Several colours are chosen in one go, each under its name. The user's own colours are kept in the settings.
struct ColorEntry {
  unsigned name = 0, detail = 0;  // "Text : Quoted"; 0: no detail
  COLORREF* color = nullptr;      // changed when the user agrees
};
// `name` stands in the title; `chosen` is the entry that is shown first, and then the last one shown.
bool ChooseColors(HWND owner, ProfileFile& settings, std::string_view name, std::span<const ColorEntry> entries,
                  int& chosen);

}  // namespace uikit
