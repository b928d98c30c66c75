// The print preview of the mail programs. A view processes messages while it prepares its pages, so the preview is told
// to suspend its drawing meanwhile.
#pragma once

#include "core/app/window_messages.h"
#include "platform/frame/preview_view.h"
#include "uikit/names.h"

namespace uikit {

// Sends the message to the windows of the view's outermost frame.
void SendToFrameViews(const CView& view, UINT message, WPARAM value);

class XPreviewView : public CPreviewView {
 public:
  const MessageMap& Messages() override;
  void OnDraw(HDC dc) override;
  void OnDisplayPageNumber(int page, int pages) override;  // outside the main frame: in the title
  void OnPreviewClose() override;

 private:
  LRESULT OnPreviewDraws(WPARAM draws, LPARAM);
  bool IsInMainFrame() const;

  bool suspended_ = false;
  RECT pending_;  // what was to be drawn meanwhile
};

}  // namespace uikit
