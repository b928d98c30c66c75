/*
 * Passes the focus of a view in a minimized XMDIChildWnd on to the frame's parent.
 */
#include "uikit/views/focus_diversion.h"

#include <utility>

#include "uikit/mdi/xmdi_child_wnd.h"

namespace uikit {

bool FocusDiversion::Takes(const CWnd& view, UINT message) {
  if (message == WM_KILLFOCUS) return std::exchange(diverted_, false);
  if (message != WM_SETFOCUS) return false;
  const auto* frame = dynamic_cast<const XMDIChildWnd*>(view.GetParentFrame());
  if (!frame || !frame->IsMinimized()) return false;
  // Set before SetFocus, because that call sends the view its WM_KILLFOCUS at once, and this one
  // must be swallowed too.
  diverted_ = true;
  SetFocus(frame->GetParent());
  return true;
}

}  // namespace uikit
