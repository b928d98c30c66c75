// The dialog bar at the top of a writer window. Its controls are bound controls (uikit/dialogs/control_binding.h), and
// it remembers which of them had the focus.
//
//   class MailHeaderBar : public HeaderBar {
//     uikit::XEdit subject_{*this, kSubject};
//   };
//   bar.Create(frame, kMailHeaderDialog);  // a dialog table with `.page` set
//   bar.OnInitialUpdate();
//
// What a control says goes to the bar's message map first, then to the frame, its view and its document.
#pragma once

#include "platform/frame/dialog_bar.h"
#include "uikit/dialogs/control_binding.h"

namespace mailapp {

class HeaderBar : public CDialogBar, public uikit::FieldOwner {
 public:
  virtual void OnInitialUpdate();  // binds the controls; once, after Create

  bool RememberFocus(HWND window);  // false, and none is remembered, for a window outside the bar
  virtual bool RestoreFocus();      // false when none is remembered, or it is gone

  bool PreTranslateMessage(const MSG& message) override;

 protected:
  void DoDataExchange(CDataExchange* exchange) override { ExchangeFields(exchange); }

 private:
  HWND focus_ = 0;
};

}  // namespace mailapp
