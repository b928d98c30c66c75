/*
 * Lays out child windows in a grid and lets the user move the bars between them. Rows and columns
 * are two tables of sizes: dragging and SetRowInfo write the ideal sizes, RecalcLayout turns them
 * into current sizes and moves the panes, and BarAt reads the current sizes to find the bar under
 * the mouse. Panes are found by their child id, so no list of them is kept. CreateStatic must come
 * before the rest, as it sizes the tables.
 */
#include "platform/frame/splitter_wnd.h"

#include <algorithm>

#include "platform/window/bevel.h"

const MessageMap& CSplitterWnd::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_LBUTTONDOWN, &CSplitterWnd::OnLButtonDown),
                                  On(WM_MOUSEMOVE, &CSplitterWnd::OnMouseMove),
                                  On(WM_LBUTTONUP, &CSplitterWnd::OnLButtonUp),
                                  On(WM_CANCELMODE, &CSplitterWnd::OnCancelMode),
                                  On(WM_SIZE, &CSplitterWnd::OnSize),
                                  On(WM_SETCURSOR, &CSplitterWnd::OnSetCursor),
                                  On(WM_ERASEBKGND, &CSplitterWnd::OnEraseBkgnd),
                                  On(WM_SETFOCUS, &CSplitterWnd::OnSetFocus),
                              }};
  return map;
}

bool CSplitterWnd::CreateStatic(HWND parent, int rows, int columns, DWORD style, unsigned id) {
  // The tables are filled before the window exists, because WM_SIZE may arrive during creation and
  // leads to RecalcLayout.
  m_RowInfo.assign(size_t(rows), {});
  m_ColInfo.assign(size_t(columns), {});
  m_cxSplitter = m_cySplitter = 5;
  return Create({.style = style | WS_CLIPCHILDREN, .parent = parent, .id = id});
}

CView* CSplitterWnd::CreateView(int row, int column, CCreateContext& context, SIZE size) {
  // A size set earlier by SetRowInfo wins; the view's size fills in where the ideal is still 0.
  if (size.cy && !m_RowInfo[size_t(row)].nIdealSize) m_RowInfo[size_t(row)].nIdealSize = size.cy;
  if (size.cx && !m_ColInfo[size_t(column)].nIdealSize) m_ColInfo[size_t(column)].nIdealSize = size.cx;
  CView* view = context.m_NewView();
  const bool made = view->Create({.style = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_CLIPSIBLINGS,
                                  .cx = size.cx,
                                  .cy = size.cy,
                                  .parent = m_hWnd,
                                  .id = IdFromRowCol(row, column),
                                  .parameter = &context});
  return made ? view : nullptr;
}

void CSplitterWnd::SetRowInfo(int row, int ideal, int minimum) {
  m_RowInfo.at(size_t(row)).nIdealSize = ideal;
  m_RowInfo[size_t(row)].nMinSize = minimum;
}

namespace {

// Hands out the length; what doesn't fit is cut from the end.
void Distribute(std::vector<CSplitterWnd::CRowColInfo>& panes, int length, int bar) {
  for (size_t i = 0; i < panes.size(); i++) {
    const bool last = i + 1 == panes.size();
    // With bars of 5 and a length of 200, a first row of ideal 100 gets 100 and the last the
    // remaining 95. With a length of 80 the first gets 80, the rest is -5, and the outer max makes
    // the last 0.
    panes[i].nCurSize = std::max(last ? length : std::min(std::max(panes[i].nIdealSize, panes[i].nMinSize), length), 0);
    length -= panes[i].nCurSize + bar;
  }
}

}  // namespace

void CSplitterWnd::RecalcLayout() {
  const RECT area = GetClientRect();
  Distribute(m_RowInfo, area.bottom, m_cySplitter);
  Distribute(m_ColInfo, area.right, m_cxSplitter);
  std::vector<WINDOWPOS> moves;
  for (int row = 0, y = 0; row < int(m_RowInfo.size()); y += m_RowInfo[size_t(row++)].nCurSize + m_cySplitter)
    for (int column = 0, x = 0; column < int(m_ColInfo.size());
         x += m_ColInfo[size_t(column++)].nCurSize + m_cxSplitter)
      if (const HWND pane = GetPane(row, column))
        moves.push_back({pane, 0, x, y, m_ColInfo[size_t(column)].nCurSize, m_RowInfo[size_t(row)].nCurSize,
                         SWP_NOZORDER | SWP_NOACTIVATE});
  SetWindowPositions(moves);
}

void CSplitterWnd::ActivateNext(HWND pane, bool backwards) {
  std::vector<HWND> panes;
  for (int row = 0; row < int(m_RowInfo.size()); row++)
    for (int column = 0; column < int(m_ColInfo.size()); column++) panes.push_back(GetPane(row, column));
  const auto here = std::ranges::find(panes, pane);
  if (here == panes.end()) return;
  // Going back adds count - 1 instead of taking 1 away, which would wrap the unsigned index: of 4
  // panes, 0 gives 3.
  const size_t count = panes.size(), at = size_t(here - panes.begin()) + (backwards ? count - 1 : 1);
  const HWND next = panes[at % count];
  if (CFrameWnd* frame = GetParentFrame(); frame && FromHandle<CView>(next))
    frame->SetActiveView(FromHandle<CView>(next));
  else
    ::SetFocus(next);
}

CSplitterWnd::Bar CSplitterWnd::BarAt(POINT at) const {
  // The last pane has no bar after it. With sizes 100 and 95 and bars of 5, positions 100 to 104
  // give 0. Where two bars cross, both a row and a column are found and are dragged together.
  const auto find = [](const std::vector<CRowColInfo>& panes, int position, int bar) {
    int end = 0;
    for (size_t i = 0; i + 1 < panes.size(); i++, end += bar) {
      end += panes[i].nCurSize;
      if (position >= end && position < end + bar) return int(i);
    }
    return -1;
  };
  return {find(m_RowInfo, at.y, m_cySplitter), find(m_ColInfo, at.x, m_cxSplitter)};
}

void CSplitterWnd::OnLButtonDown(UINT, POINT at) {
  dragged_ = BarAt(at);
  if (!dragged_.Any()) return;
  m_bTracking = true;
  m_rectLimit = GetClientRect();
  SetCapture();
}

void CSplitterWnd::OnMouseMove(UINT, POINT at) {
  if (!m_bTracking) return;
  // Up to the near edge of this pane's neighbours.
  const auto drag = [](std::vector<CRowColInfo>& panes, int index, int to, int bar, int first, int last) {
    if (index < 0) return;
    int start = 0;
    for (int i = 0; i < index; i++) start += panes[size_t(i)].nCurSize + bar;
    // The inner max keeps clamp's bounds in order when the window is narrower than a bar; the
    // outer one gives 0 when the mouse is before the pane's start. The minimum size is applied
    // later, by Distribute.
    panes[size_t(index)].nIdealSize = std::max(std::clamp(to, first, std::max(first, last - bar)) - start, 0);
  };
  // Half the thickness is taken off to keep the bar centred on the mouse: 162 - 2 puts its edge at
  // 160.
  drag(m_RowInfo, dragged_.row, at.y - m_cySplitter / 2, m_cySplitter, m_rectLimit.top, m_rectLimit.bottom);
  drag(m_ColInfo, dragged_.column, at.x - m_cxSplitter / 2, m_cxSplitter, m_rectLimit.left, m_rectLimit.right);
  RecalcLayout();
  UpdateWindow();
}

void CSplitterWnd::OnLButtonUp(UINT, POINT) {
  if (!m_bTracking) return;
  m_bTracking = false;
  ReleaseCapture();
}

void CSplitterWnd::OnCancelMode() {
  m_bTracking = false;
  // The default handling of WM_CANCELMODE releases the mouse capture.
  Default();
}

void CSplitterWnd::OnSize(UINT kind, int cx, int cy) {
  if (kind != SIZE_MINIMIZED && cx > 0 && cy > 0) RecalcLayout();
}

bool CSplitterWnd::OnSetCursor(HWND under, UINT hit, UINT message) {
  // WM_SETCURSOR brings no position, so the cursor's is asked for. Over a pane, under is the
  // pane's window and no bar is sought.
  const Bar bar = under == m_hWnd && hit == HTCLIENT ? BarAt(ScreenToClient(GetCursorPos())) : Bar{};
  if (!bar.Any()) return CWnd::OnSetCursor(under, hit, message);
  SetCursor(LoadCursor(bar.row < 0 ? IDC_SIZEWE : bar.column < 0 ? IDC_SIZENS : IDC_SIZEALL));
  return true;
}

bool CSplitterWnd::OnEraseBkgnd(HDC dc) {
  FillRect(dc, GetClientRect(), GetSysColorBrush(COLOR_BTNFACE));
  return true;
}

void CSplitterWnd::OnSetFocus(HWND) {
  const CFrameWnd* frame = GetParentFrame();
  if (CView* view = frame ? frame->GetActiveView() : nullptr) view->SetFocus();
}
