// The progress box of a list's command. It appears only when the command takes a while.
#pragma once

#include "core/base/prompts.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/lists/operation_list.h"
#include "uikit/dialogs/progress_box.h"

namespace mailapp {

class ListProgress : public core::Progress {
 public:
  ListProgress(HWND owner, std::string_view title) : box_(owner, GetApp().main_window(), title, {}, kDelaySeconds) {}

  void SetText(const std::string& text) override { box_.SetText(text); }
  bool IsCancelled() override { return box_.IsCancelled(); }
  void Finish() { box_.Finish(); }

 private:
  static constexpr int kDelaySeconds = 1;

  ListOperation running_;
  uikit::ProgressBox box_;
};

}  // namespace mailapp
