// The main window holds the mouse while something is dragged, and takes what is dropped beside the documents.
#include "mailapp/shell/frame/frame_off.h"

namespace mailapp {

// TODO(lists): the current drag takes these.
LRESULT FrameOff::OnDropFiles(WPARAM, LPARAM) { return 0; }
LRESULT FrameOff::OnDragDrop(WPARAM, LPARAM) { return 0; }
void FrameOff::OnMouseMove(UINT keys, POINT at) { XMDIFrameWnd::OnMouseMove(keys, at); }
void FrameOff::OnLButtonUp(UINT keys, POINT at) { XMDIFrameWnd::OnLButtonUp(keys, at); }
void FrameOff::OnRButtonDown(UINT keys, POINT at) { XMDIFrameWnd::OnRButtonDown(keys, at); }

}  // namespace mailapp
