// The desktop's dialogs as Qt draws them. Their windows live on the display thread and are shown, never executed, so
// that the thread goes on serving all others.
#pragma once

#include "platform/dialogs/common_dialogs.h"

class QtDialogs : public SystemDialogs {
 public:
  Shown<FileDialogState> Show(HWND owner, const std::string& title, const FileDialogState& state,
                              DialogReport<FileDialogState> report) override;
  Shown<ColorDialogState> Show(HWND owner, const std::string& title, const ColorDialogState& state,
                               DialogReport<ColorDialogState> report) override;
  Shown<FontDialogState> Show(HWND owner, const std::string& title, const FontDialogState& state,
                              DialogReport<FontDialogState> report) override;
  Shown<PrintDialogState> Show(HWND owner, const std::string& title, const PrintDialogState& state,
                               DialogReport<PrintDialogState> report) override;
};
