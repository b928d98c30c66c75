// A busy box that says how far the operation has come, and asks before it is cancelled.
//
//   ProgressBox box(owner, main_frame, "Import", {}, 3);
//   box.SetTextId(kReading, kPercent, messages.size());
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

  // A new stage: its text, and a format for the percentage (%1) behind it. These answer whether the user cancelled.
  bool SetTextId(unsigned text_id, unsigned format_id, std::uint64_t total);
  bool Step(std::uint64_t count = 1) { return SetDone(done_ + count); }
  bool SetDone(std::uint64_t done);

  void SetStepText(std::string_view text) { step_text_ = text; }
  void SetTotal(std::uint64_t total, unsigned format_id);
  void ShowDone(std::uint64_t done);  // without asking whether the user cancelled
  void SetAskOnCancel(bool ask) { ask_on_cancel_ = ask; }

 protected:
  void OnCancelRequested() override;

 private:
  std::string step_text_, percent_format_;
  std::uint64_t total_ = 0, done_ = 0;
  bool ask_on_cancel_ = true;
};

}  // namespace uikit
