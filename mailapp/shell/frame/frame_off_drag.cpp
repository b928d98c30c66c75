// The main window holds the mouse while something is dragged, and takes what is dropped beside the documents.
#include "mailapp/drag/drag_data.h"
#include "mailapp/drag/file_drag.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/windows/boxes/doc_mail_box.h"
#include "mailapp/windows/trays/tray_drag.h"

namespace mailapp {

bool FrameOff::PreTranslateMessage(const MSG& message) {
  DragData* drag = GetCurrentDrag();
  // Until the drag has left its start, keys work as usual. After that they are held back from
  // menus and documents, which could otherwise change what is being dragged.
  if (!drag || !drag->HasLeftStart() || !IsKeyMessage(message.message))
    return XMDIFrameWnd::PreTranslateMessage(message);
  // Other key messages, such as WM_CHAR, are swallowed without reaching the drag.
  if (message.message == WM_KEYDOWN || message.message == WM_KEYUP) drag->OnKey(UINT(message.wParam));
  return true;
}

void FrameOff::OnMouseMove(UINT keys, POINT at) {
  // The point is relative to this window, but the drag may be over another one, so it is given
  // screen coordinates.
  if (DragData* drag = GetCurrentDrag()) return drag->MouseMove(ClientToScreen(at), keys);
  XMDIFrameWnd::OnMouseMove(keys, at);
}

void FrameOff::OnLButtonUp(UINT keys, POINT at) {
  if (DragData* drag = GetCurrentDrag()) return drag->Drop(ClientToScreen(at), keys);
  XMDIFrameWnd::OnLButtonUp(keys, at);
}

void FrameOff::OnRButtonDown(UINT keys, POINT at) {
  if (DragData* drag = GetCurrentDrag()) return drag->Cancel();
  XMDIFrameWnd::OnRButtonDown(keys, at);
}

LRESULT FrameOff::OnDropFiles(WPARAM files, LPARAM) {
  DropFilesAtPoint(*reinterpret_cast<const DroppedFiles*>(files), m_hWnd);
  return 0;
}

LRESULT FrameOff::OnDragDrop(WPARAM, LPARAM lparam) {
  DragData* drag = DragData::FromMessage(lparam);
  // An lparam that stands for no drag is answered with 0 and not followed.
  if (!drag) return 0;
  if (drag->kind() != DragKind::kFiles) return AnswerDeskDrop(*drag);
  // Files are only taken as a copy; a move or another operation ends here.
  if (drag->operation() != DragOperation::kCopy) return 0;
  if (const std::optional<std::string> path = drag->GetSingleFile()) DefaultBoxDoc()->NewMessage(*path);
  return 0;
}

}  // namespace mailapp
