#include "duvariv/shell/documents/visible_connection_doc.h"

#include "platform/frame/frame_wnd.h"

namespace duvariv {

void VisibleConnectionDoc::Start(const CManyDocTemplate& windows, std::string kind, std::string detail) {
  windows_ = &windows;
  entry_.emplace(std::move(kind), [this] { ShowFrame(); });
  SetDetail(std::move(detail));
}

void VisibleConnectionDoc::SetDetail(std::string detail) {
  entry_->SetDetail(std::move(detail));
  SetTitle(entry_->Text());
}

void VisibleConnectionDoc::ShowFrame() {
  CFrameWnd* window = frame() ? frame() : windows_->CreateNewFrame(this);
  if (!window) return;
  if (!std::exchange(was_shown_, true)) windows_->InitialUpdateFrame(window, this);
  window->ActivateFrame();
  // The user may have gone on to another program since he asked for it, and keeps the keyboard there.
  SetActiveWindow(*window);
}

}  // namespace duvariv
