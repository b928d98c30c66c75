#include "uikit/views/xmdi_document.h"

#include "uikit/mdi/xmdi_child_wnd.h"

namespace uikit {

bool XMDIDocument::IsShown(const CView& view) const {
  const auto* frame = dynamic_cast<const XMDIChildWnd*>(view.GetParentFrame());
  return frame ? frame->IsViewShown(view) : CDocument::IsShown(view);
}

}  // namespace uikit
