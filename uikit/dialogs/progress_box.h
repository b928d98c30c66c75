// A busy box that says how far the operation has come, and asks before it is cancelled.
//
//   ProgressBox box(owner, main_frame, "Import", "Reading messages", 3);
//   box.SetTotal(messages.size(), kPercent);
//   for (auto& message : messages) {
//     if (box.Step()) break;
//     ...
//   }
#pragma once

#include "uikit/dialogs/busy_box.h"

namespace uikit {

class ProgressBox : public BusyBox {
 public:
  ProgressBox(HWND owner, HWND frame, std::string_view title, std::string_view text, int delay_seconds)
      : BusyBox(owner, frame, title, text, kCancellable, delay_seconds), step_text_(text) {}

  // Both return true if the user has cancelled.
  bool Step(std::uint64_t count = 1) { return SetDone(done_ + count); }
  bool SetDone(std::uint64_t done);

  void SetStepText(std::string_view text) { step_text_ = text; }
  // `format_id` names the text that shows the percentage (%1) after the step's text.
  void SetTotal(std::uint64_t total, unsigned format_id);
  void ShowDone(std::uint64_t done);  // without asking whether the user cancelled

 protected:
  void OnCancelRequested() override;

 private:
  std::string step_text_, percent_format_;
  std::uint64_t total_ = 0, done_ = 0;
};

}  // namespace uikit
