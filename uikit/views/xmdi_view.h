// The base of the views in document windows.
#pragma once

#include "platform/frame/view.h"
#include "uikit/views/focus_diversion.h"

namespace uikit {

class XMDIView : public CView {
 public:
  const MessageMap& Messages() override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

  virtual LRESULT DoContextMenu(HWND window, POINT screen);  // (-1, -1) means that the keyboard opened it.

 private:
  FocusDiversion focus_;
};

}  // namespace uikit
