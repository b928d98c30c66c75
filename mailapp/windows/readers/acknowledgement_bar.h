// The bar of the mail reader in which the user chooses whether the sender gets the read receipt that was asked for.
#pragma once

#include "mailapp/shell/settings/option_combos.h"
#include "mailapp/windows/readers/header_summary.h"
#include "uikit/bars/progress_status_bar.h"

namespace mailapp {

class AcknowledgementBar : public uikit::ProgressStatusBar {
 public:
  [[nodiscard]] bool Create(HWND frame);
  // It is hidden unless a receipt is asked for and the setting allows any. What the user has chosen stays.
  void Fill(const HeaderSummary& summary, MdnAction setting);
  void ForgetChoice() { has_choice_ = false; }
  MdnAction GetAction() const { return is_shown_ ? combo_.GetAction() : MdnAction::kDoNotSend; }
  void DropList();

  bool OnWmCommand(WPARAM wparam, LPARAM lparam) override;

 private:
  MdnActionCombo combo_;
  bool is_shown_ = false, has_choice_ = false;
};

}  // namespace mailapp
