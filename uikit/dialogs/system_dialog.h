// The desktop's own dialogs as the mail programs use them: CloseAllDialogs closes them, and busy boxes make room.
//
//   SystemDialog<CColorDialog> dialog;
//   if (dialog.DoModal() == IDOK) ...
#pragma once

#include "platform/frame/print_info.h"
#include "uikit/dialogs/modal_notice.h"
#include "uikit/dialogs/open_dialogs.h"

namespace uikit {

template <class Dialog>
class SystemDialog : public Dialog {
 public:
  std::intptr_t DoModal() override {
    const DialogLink link([this] { this->EndDialog(IDCANCEL); });
    const ModalNotice notice;
    return Dialog::DoModal();
  }
};

// Chooses the printer and the paper.
struct XPrintDialog : SystemDialog<CPrintDialog> {
  explicit XPrintDialog(HWND window) {
    owner = window;
    setup_only = true;
  }
};

// Takes the place of a print job's dialog as long as it lives.
class PrintJobDialog : public SystemDialog<CPrintDialog> {
 public:
  explicit PrintJobDialog(CPrintInfo& info) : info_(info), replaced_(info.m_pPD) {
    static_cast<PrintDialogState&>(*this) = *replaced_;
    owner = replaced_->owner;
    info_.m_pPD = this;
  }
  ~PrintJobDialog() override {
    static_cast<PrintDialogState&>(*replaced_) = *this;  // the job goes on with what was chosen
    info_.m_pPD = replaced_;
  }

 private:
  CPrintInfo& info_;
  CPrintDialog* const replaced_;
};

}  // namespace uikit
