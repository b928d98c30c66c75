// All document windows, when there are more than the window menu lists.
#pragma once

#include "uikit/dialogs/xdialog.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

class XMDIFrameWnd;

class SelectWindowDialog : public XModalDialog {
 public:
  explicit SelectWindowDialog(const XMDIFrameWnd& frame);

  const MessageMap& Messages() override;
  unsigned GetChosen() const { return chosen_; }  // the window's id

 protected:
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  const XMDIClientWnd& client_;
  unsigned chosen_ = 0;
};

}  // namespace uikit
