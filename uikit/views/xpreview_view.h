// The print preview of the mail programs. While a view prepares its pages, which takes messages in between, it is asked
// to wait with its drawing.
#pragma once

#include "core/app/window_messages.h"
#include "platform/frame/preview_view.h"
#include "uikit/names.h"

namespace uikit {

// To the windows of the view's outermost frame.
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
