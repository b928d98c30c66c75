/*
 * Runs the form that covers the writer's text: it opens and fills it, makes room for it in the
 * frame, reports changes to the document and remembers the focus. Open creates the window, calls
 * the derived class's Fill and only then sets is_filled_, from which point edits count as changes.
 * The focus is noted when the form or its window is left and restored when the form is activated
 * again.
 */
#include "mailapp/windows/writers/header/header_form.h"

#include <algorithm>

#include "mailapp/commands.h"
#include "mailapp/editor/view/eview.h"
#include "mailapp/shell/frame/frame_kid.h"
#include "mailapp/windows/writers/doc_w_text.h"
#include "platform/dialogs/dialog_table.h"

namespace mailapp {
namespace {

constexpr unsigned kFormPane = AFX_IDW_PANE_FIRST + 1;

}  // namespace

const MessageMap& HeaderForm::Messages() {
  static const MessageMap map{XMDIFormView::Messages(),
                              {
                                  On(WM_SIZE, &HeaderForm::OnSize),
                                  On(WM_SETFOCUS, &HeaderForm::OnSetFocus),
                                  On(WM_CLOSE, &HeaderForm::OnClose),
                                  OnCommand(IDCANCEL, &HeaderForm::OnCancel),
                              }};
  return map;
}

bool HeaderForm::Open(DocWText& document) {
  CCreateContext context{.m_pCurrentDoc = &document};
  if (!Create({.style = WS_CHILD, .parent = *document.frame(), .id = kFormPane, .parameter = &context})) return false;
  OnInitialUpdate();
  if (!Fill(document.header())) {
    // Destroying the window also deletes the form, so no member may be touched after this.
    DestroyWindow();
    return false;
  }
  is_filled_ = true;
  const RECT room = document.view()->GetWindowRect();
  EnlargeFrame(*document.frame(), {Width(room), Height(room)});
  return true;
}

void HeaderForm::EnlargeFrame(CFrameWnd& frame, SIZE room) const {
  if (frame.IsZoomed()) return;
  const SIZE needed = GetFormSize();
  const RECT place = MapWindowRect(0, frame.GetParent(), frame.GetWindowRect());
  const int width = Width(place) + std::max<int>(needed.cx - room.cx, 0);
  // The form's buttons must not end up below the desk.
  const int desk = ::GetClientRect(frame.GetParent()).bottom;
  // The frame grows by what is lacking, never shrinks and stops at the desk's height. With 300
  // high, 150 lacking and a desk of 420, it becomes 420, and the top moves up to 0.
  const int height = std::max<int>(Height(place), std::min<int>(Height(place) + needed.cy - room.cy, desk));
  if (width == Width(place) && height == Height(place)) return;
  const int top = std::min<int>(place.top, std::max<int>(desk - height, 0));
  frame.SetWindowPos(0, place.left, top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}

void HeaderForm::Dismiss() {
  ShowWindow(SW_HIDE);
  // The form leaves the document now but is closed by a posted message, as the caller may still be
  // running inside one of its handlers.
  GetDocument()->RemoveView(this);
  PostMessage(WM_CLOSE);
}

void HeaderForm::OnSize(UINT kind, int cx, int cy) {
  XMDIFormView::OnSize(kind, cx, cy);
  ArrangeDialog(m_hWnd);
  Invalidate();
}

bool HeaderForm::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  // There may be no document any more between Dismiss and the closing.
  if (HIWORD(wparam) == EN_CHANGE && is_filled_ && GetDocument()) static_cast<DocWText*>(GetDocument())->NoteChange();
  return XMDIFormView::OnWmCommand(wparam, lparam);
}

// The Escape key.
void HeaderForm::OnCancel() { OnCmdMsg({.id = command::kHeaderFormCancel}); }

// ---- The focus

void HeaderForm::FocusFirstField() { ::SetFocus(first_field_ ? first_field_ : GetNextDlgTabItem(m_hWnd, 0, false)); }

void HeaderForm::BeginAtSender() {
  first_field_ = SenderField();
  FocusFirstField();
}

void HeaderForm::OnSetFocus(HWND before) {
  // Focus that comes from outside goes to the chosen first field, but a move within the form is
  // left to the base class.
  if (first_field_ && !IsChild(m_hWnd, before))
    FocusFirstField();
  else
    XMDIFormView::OnSetFocus(before);
}

void HeaderForm::OnActivateView(bool activate, CView*, CView*) {
  if (!activate) {
    NoteFocus();
  } else if (!IsChild(m_hWnd, GetFocus()) && !frame().RestoreBarFocus()) {
    if (IsWindow(focus_))
      ::SetFocus(focus_);
    else
      FocusFirstField();
  }
}

void HeaderForm::OnActivateFrame(UINT state, CFrameWnd*) {
  if (state == WA_INACTIVE) NoteFocus();
}

void HeaderForm::NoteFocus() {
  frame().NoteFocus(true);
  // Focus outside the form leaves the last noted control as it was.
  if (IsChild(m_hWnd, GetFocus())) focus_ = GetFocus();
}

FrameKid& HeaderForm::frame() const { return static_cast<FrameKid&>(*GetParentFrame()); }

}  // namespace mailapp
