#include "uikit/views/xpreview_view.h"

#include "core/base/format.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/win_app.h"
#include "uikit/views/strings.h"

namespace uikit {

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
