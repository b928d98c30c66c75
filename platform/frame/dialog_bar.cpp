/*
 * Makes a control bar out of a dialog table, arranging its controls again whenever its size
 * changes. Commands go to the bar and then to its frame, while keys are offered to the frames
 * first.
 */
#include "platform/frame/dialog_bar.h"

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/frame_wnd.h"

const MessageMap& CDialogBar::Messages() {
  static const MessageMap map{CControlBar::Messages(), {On(WM_SIZE, &CDialogBar::OnSize)}};
  return map;
}

bool CDialogBar::Create(HWND frame, unsigned table, DWORD style, unsigned id) {
  table_ = table;
  m_dwStyle = style & CBRS_ALL;
  if (!MakeWindow([&] { return CreateDialog(table, frame, nullptr); })) return false;
  // RepositionBars and GetDlgItem find the bar by this id.
  SetDlgCtrlID(m_hWnd, id ? id : table);
  ModifyStyle(0, WS_CLIPSIBLINGS);
  // At the bottom of the z-order the bar comes after its older siblings, so bars are stacked from
  // the edge inwards in the order they were made.
  SetWindowPos(HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
  return true;
}

SIZE CDialogBar::CalcFixedLayout(bool stretch, bool horizontal) {
  // Measured with the current font, so the height follows it. The table must exist.
  const SIZE needed = DialogTable::Find(table_)->Arrange(GetFont()).client;
  return {stretch ? CControlBar::CalcFixedLayout(stretch, horizontal).cx : needed.cx, needed.cy};
}

void CDialogBar::OnSize(UINT kind, int cx, int cy) {
  CControlBar::OnSize(kind, cx, cy);
  ArrangeDialog(m_hWnd);
  Invalidate();
}

// A button stays as it is unless somebody sets its state: the bar's own ones may have no handler elsewhere.
void CDialogBar::OnUpdateCmdUI(CFrameWnd*, bool) { UpdateDialogControls(*this, false); }

bool CDialogBar::OnCmdMsg(const Command& command) {
  if (CControlBar::OnCmdMsg(command)) return true;
  CFrameWnd* frame = GetParentFrame();
  return frame && frame->OnCmdMsg(command);
}

// The frames' keys come before those of the bar.
bool CDialogBar::PreTranslateMessage(const MSG& message) {
  if (!IsKeyMessage(message.message)) return false;
  // The nearest frame is asked first, then those around it.
  for (CFrameWnd* frame = GetParentFrame(); frame; frame = frame->GetParentFrame())
    if (frame->PreTranslateMessage(message)) return true;
  return IsDialogMessage(m_hWnd, message);
}
