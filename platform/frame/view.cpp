/*
 * Connects a window to a document and to its frame's active view. Create joins the document and
 * the destructor leaves it; painting goes through OnPrepareDC and OnDraw, and commands that the
 * view doesn't handle go on to the document. A view has to be made with new, since it deletes
 * itself once its window is gone.
 */
#include "platform/frame/view.h"

#include "platform/frame/frame_wnd.h"
#include "platform/frame/splitter_wnd.h"

const MessageMap& CView::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_PAINT, &CView::OnPaint),
                                  On(WM_MOUSEACTIVATE, &CView::OnMouseActivate),
                                  On(WM_DESTROY, &CView::OnDestroy),
                                  OnCommandRange(ID_NEXT_PANE, ID_PREV_PANE, &CView::OnChangePane),
                                  OnUpdateRange(ID_NEXT_PANE, ID_PREV_PANE, &CView::OnUpdateChangePane),
                              }};
  return map;
}

CView::~CView() {
  if (m_pDocument) m_pDocument->RemoveView(this);
}

bool CView::Create(CREATESTRUCT window) {
  const auto* context = static_cast<const CCreateContext*>(window.parameter);
  // The view joins the document before it has a window, so OnDocumentChanged has to test m_hWnd.
  if (context && context->m_pCurrentDoc) context->m_pCurrentDoc->AddView(this);
  return CWnd::Create(std::move(window));
}

bool CView::PreCreateWindow(CREATESTRUCT& window) {
  if (window.class_name.empty())
    window.class_name = AfxRegisterWndClass(CS_DBLCLKS, LoadCursor(IDC_ARROW), GetSysColorBrush(COLOR_WINDOW));
  if (window.style & WS_BORDER) {
    window.style &= ~WS_BORDER;
    window.ex_style |= WS_EX_CLIENTEDGE;
  }
  return true;
}

bool CView::OnCmdMsg(const Command& command) {
  return CWnd::OnCmdMsg(command) || (m_pDocument && m_pDocument->OnCmdMsg(command));
}

void CView::OnDocumentChanged(CView*, LPARAM, void*) {
  if (m_hWnd) Invalidate();
}

void CView::OnActivateView(bool activate, CView* activated, CView*) {
  if (!activate || activated != this) return;
  const CFrameWnd* top = GetTopLevelFrame();
  // A view in a frame that isn't active must not pull the focus over from another window.
  if (top && top->m_hWnd == GetActiveWindow()) SetFocus();
}

void CView::OnPaint() {
  CPaintDC dc(m_hWnd);
  OnPrepareDC(dc, nullptr);
  OnDraw(dc);
}

int CView::OnMouseActivate(HWND top, UINT hit, UINT message) {
  const int answer = CWnd::OnMouseActivate(top, hit, message);
  if (answer == MA_NOACTIVATE || answer == MA_NOACTIVATEANDEAT) return answer;
  if (CFrameWnd* frame = GetParentFrame()) {
    CView* active = frame->GetActiveView();
    const HWND focus = GetFocus();
    // The view may be the active one while the focus is elsewhere, such as in a bar. A focus in
    // one of its own child windows stays there.
    if (active == this && focus != m_hWnd && !IsChild(m_hWnd, focus)) OnActivateView(true, this, this);
    frame->SetActiveView(this);
  }
  return answer;
}

void CView::OnDestroy() {
  CFrameWnd* frame = GetParentFrame();
  // The frame would otherwise keep a pointer to a view that is about to be deleted.
  if (frame && frame->GetActiveView() == this) frame->SetActiveView(nullptr);
  CWnd::OnDestroy();
}

void CView::OnChangePane(UINT id) {
  if (auto* splitter = FromHandle<CSplitterWnd>(GetParent())) splitter->ActivateNext(m_hWnd, id == ID_PREV_PANE);
}

void CView::OnUpdateChangePane(CCmdUI& ui) { ui.Enable(FromHandle<CSplitterWnd>(GetParent())); }
