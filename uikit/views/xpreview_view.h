// The print preview of the mail programs.
#pragma once

#include "platform/frame/preview_view.h"
#include "uikit/namespace.h"

namespace uikit {

class XPreviewView : public CPreviewView {
 public:
  void OnDisplayPageNumber(int page, int pages) override;  // outside the main frame: in the title
  void OnPreviewClose() override;

 private:
  bool IsInMainFrame() const;
};

}  // namespace uikit
