/*
 * Builds a view from a dialog table and fits it into a frame, which is offered keys before the
 * form's own controls are.
 */
#include "platform/frame/form_view.h"

#include "platform/dialogs/dialog.h"
#include "platform/frame/frame_wnd.h"

bool CFormView::Create(CREATESTRUCT window) {
  const auto* context = static_cast<const CCreateContext*>(window.parameter);
  // The view joins the document first, so it has one when its window's first messages arrive.
  if (context && context->m_pCurrentDoc) context->m_pCurrentDoc->AddView(this);
  if (!MakeWindow([&] { return CreateDialog(number_, window.parent, nullptr); })) return false;
  // The frame finds its main pane by this id.
  SetDlgCtrlID(m_hWnd, window.id);
  // A size of 0 by 0 keeps what the table gave.
  if (window.cx || window.cy) MoveWindow({window.x, window.y, window.x + window.cx, window.y + window.cy});
  if (window.style & WS_VISIBLE) ShowWindow(SW_SHOWNA);
  return true;
}

// The frames' keys come before those of the form.
bool CFormView::PreTranslateMessage(const MSG& message) {
  if (CView::PreTranslateMessage(message)) return true;
  for (CFrameWnd* frame = GetParentFrame(); frame; frame = frame->GetParentFrame())
    if (frame->PreTranslateMessage(message)) return true;
  return IsDialogMessage(m_hWnd, message);
}

void CFormView::OnInitialUpdate() {
  // The controls are filled before the base class does its first update.
  UpdateData(false);
  CView::OnInitialUpdate();
}
