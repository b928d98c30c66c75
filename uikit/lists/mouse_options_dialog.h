// Asks how the user wants to open items; the answer is in mouse_options.
#pragma once

#include "uikit/dialogs/xbuttons.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/kit_query.h"

namespace uikit {

class MouseOptionsDialog : public XModalDialog {
 public:
  explicit MouseOptionsDialog(HWND owner) : XModalDialog(151, owner) {}

 protected:
  void OnOK() override;

 private:
  XCheckBox single_click_{*this, 152, mouse_options.single_click};
  XCheckBox system_colors_{*this, 153, mouse_options.system_colors};
};

}  // namespace uikit
