// Asks how the user wants to open items; the answer is in mouse_options.
#pragma once

#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/kit_query.h"

namespace uikit {

class MouseOptionsDialog : public XModalDialog {
 public:
  enum Control : unsigned { kDialog = 151, kSingleClick, kSystemColors };

  explicit MouseOptionsDialog(HWND owner) : XModalDialog(kDialog, owner) {}

 protected:
  void OnOK() override;

 private:
  XCheckBox single_click_{*this, kSingleClick, mouse_options.single_click};
  XCheckBox system_colors_{*this, kSystemColors, mouse_options.system_colors};
};

}  // namespace uikit
