// The frame of the call cost window. The prompts of its menus show in the main window.
#pragma once

#include "duvariv/costs/windows/call_status_bar.h"
#include "duvariv/shell/documents/id_frame.h"

namespace duvariv {

class CallcostFrame : public IdFrame {
 public:
  CallcostFrame();
  const MessageMap& Messages() override;
  bool PreCreateWindow(CREATESTRUCT& window) override;
  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override;
  void SetMessageText(std::string_view text) override;

  CallStatusBar& status_bar() { return status_; }

 private:
  void OnChooseShown() { status_.DropList(); }
  void OnWindowBusy(WPARAM is_busy, LPARAM);
  void OnShownChosen(ShownMode mode);

  CallStatusBar status_;
};

}  // namespace duvariv
