#include "uikit/views/xpreview_view.h"

#include <utility>

#include "core/app/window_messages.h"
#include "core/base/format.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/win_app.h"
#include "uikit/views/strings.h"

namespace uikit {

void SendToFrameViews(const CView& view, UINT message, WPARAM value) {
  if (CFrameWnd* frame = view.GetTopLevelFrame()) frame->SendMessageToDescendants(message, value, 0, false);
}

const MessageMap& XPreviewView::Messages() {
  static const MessageMap map{CPreviewView::Messages(), {On(wm::kPreviewDraws, &XPreviewView::OnPreviewDraws)}};
  return map;
}

LRESULT XPreviewView::OnPreviewDraws(WPARAM draws, LPARAM) {
  suspended_ = !draws;
  if (suspended_) return 0;
  const RECT area = std::exchange(pending_, {});
  if (!IsRectEmpty(area)) InvalidateRect(&area);
  return 0;
}

void XPreviewView::OnDraw(HDC dc) {
  RECT box;
  if (!suspended_)
    CPreviewView::OnDraw(dc);
  else if (GetClipBox(dc, &box))
    pending_ = UnionRect(pending_, box);
}

bool XPreviewView::IsInMainFrame() const { return GetParentFrame() == AfxGetMainWnd(); }

void XPreviewView::OnDisplayPageNumber(int page, int pages) {
  if (IsInMainFrame())
    CPreviewView::OnDisplayPageNumber(page, pages);
  else
    GetParentFrame()->SetWindowText(FormatRes(text::kPreviewPageNumber, page));
}

void XPreviewView::OnPreviewClose() {
  CFrameWnd* frame = GetParentFrame();
  CPreviewView::OnPreviewClose();  // deletes this
  frame->OnUpdateFrameTitle(true);
}

}  // namespace uikit
