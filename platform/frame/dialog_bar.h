// A control bar that is laid out by a dialog table (with `.page` set). It is as high as its contents need, and what
// grows in the table follows the frame's width.
#pragma once

#include "platform/frame/control_bar.h"

class CDialogBar : public CControlBar {
 public:
  using CControlBar::Create;
  // `id` 0: the table's number.
  bool Create(HWND frame, unsigned table, DWORD style = CBRS_TOP, unsigned id = 0);

  const MessageMap& Messages() override;
  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;
  void OnUpdateCmdUI(CFrameWnd* target, bool disable) override;
  bool OnCmdMsg(const Command& command) override;  // then the frame
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  void OnSize(UINT kind, int cx, int cy);

 private:
  unsigned table_ = 0;
};
