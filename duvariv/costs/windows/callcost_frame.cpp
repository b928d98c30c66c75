/*
 * Ties the status bar's list to the document: a chosen mode arrives through the callback, goes on
 * to the document, and the focus returns to the view. The frame also supplies the window's menu
 * and keys and its first size, and it bars input while the window is busy.
 */
#include "duvariv/costs/windows/callcost_frame.h"

#include "core/app/window_messages.h"
#include "duvariv/costs/windows/callcost_doc.h"
#include "duvariv/costs/windows/cost_commands.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/frame/main_frame.h"

namespace duvariv {

CallcostFrame::CallcostFrame() {
  m_pAccelTable = &CallCostKeys();
  m_hMenuDefault = MakeCallCostMenuBar();
}

const MessageMap& CallcostFrame::Messages() {
  static const MessageMap map{IdFrame::Messages(),
                              {OnCommand(command::kChooseShown, &CallcostFrame::OnChooseShown),
                               On(wm::kWindowBusy, &CallcostFrame::OnWindowBusy)}};
  return map;
}

bool CallcostFrame::PreCreateWindow(CREATESTRUCT& window) {
  constexpr SIZE kFirstSize{720, 400};  // shows all columns
  window.cx = kFirstSize.cx;
  window.cy = kFirstSize.cy;
  return IdFrame::PreCreateWindow(window);
}

bool CallcostFrame::OnCreateClient(CREATESTRUCT& window, CCreateContext* context) {
  // The view writes its totals to the bar from its first update on, so the bar is made before the
  // client area.
  return status_.Create(m_hWnd, [this](ShownMode mode) { OnShownChosen(mode); }) &&
         IdFrame::OnCreateClient(window, context);
}

void CallcostFrame::SetMessageText(std::string_view text) {
  if (MainFrame* main = GetMainFrame()) main->SetMessageText(text);
}

// An import or export serves the windows even before its progress box appears.
void CallcostFrame::OnWindowBusy(WPARAM is_busy, LPARAM) {
  EnableWindow(!is_busy);
  // A disabled window loses the focus. It is taken back only if this window is active, so as not
  // to pull the user out of another.
  if (!is_busy && GetActiveWindow() == m_hWnd) SetFocus();
}

void CallcostFrame::OnShownChosen(ShownMode mode) {
  auto* document = dynamic_cast<CallcostDoc*>(GetActiveDocument());
  if (!document) return;
  document->SetShownMode(mode);
  // The list also closes when the user goes to another window, and the focus then stays there.
  if (GetActiveWindow() == m_hWnd) GetActiveView()->SetFocus();
}

}  // namespace duvariv
