// The window of a mail box, split into its in tray and its pending tray. "Split" in the box's settings is the height of
// the upper pane.
#pragma once

#include "mailapp/windows/boxes/frame_mail_tray.h"
#include "uikit/mdi/xsplitter_wnd.h"

namespace mailapp {

class FrameMailBox : public FrameMailTray {
 public:
  bool OnCreateClient(CREATESTRUCT& window, CCreateContext* context) override;
  const MessageMap& Messages() override;
  // Each pane keeps room for one row of this height.
  void SetRowHeight(int height);

 private:
  void SavePlacement() override;
  void OnSize(UINT kind, int cx, int cy);
  void OnAnimationTick();
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);

  uikit::XSplitterWnd splitter_;
  bool is_icon_ = false;
};

}  // namespace mailapp
