// The main frame around document windows of the kit.
#pragma once

#include <memory>

#include "platform/frame/mdi_frame_wnd.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace uikit {

enum : unsigned { ID_LINE_UP_ICONS = 401, ID_MINIMIZE_ALL = 402 };

class XMDIFrameWnd : public CMDIFrameWnd {
 public:
  // A program can pass a client of a derived class. It must not be null, since OnCreate and
  // GetClient dereference it.
  explicit XMDIFrameWnd(std::unique_ptr<XMDIClientWnd> client = std::make_unique<XMDIClientWnd>())
      : client_(std::move(client)) {}

  const MessageMap& Messages() override;
  LRESULT DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

  XMDIClientWnd& GetClient() const { return *client_; }
  void MinimizeAll();

 protected:
  int OnCreate(CREATESTRUCT& window);
  void OnLineUpIcons();

 private:
  void ChooseChild(unsigned id);  // in the window menu

  // Owned from construction on, but it has a window only after OnCreate has attached it.
  std::unique_ptr<XMDIClientWnd> client_;
};

}  // namespace uikit
