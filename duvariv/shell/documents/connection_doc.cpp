/*
 * Ties a document's life to its socket session: a request to close first only closes the session,
 * and the document itself goes when the session's `closed` handler comes back through
 * OnSocketClosed.
 */
#include "duvariv/shell/documents/connection_doc.h"

namespace duvariv {

void ConnectionDoc::OpenSession(SocketTarget target, SocketHandlers handlers) {
  if (!handlers.closed) handlers.closed = [this] { OnSocketClosed(); };
  session_ = std::make_unique<SocketSession>(std::move(target), std::move(handlers));
  session_->Open();
}

void ConnectionDoc::OnSocketClosed() {
  StopTimer();
  session_.reset();
  // The session is gone by now, so ConnectionDoc's version takes its first branch and really
  // closes.
  if (is_close_requested_) OnCloseDocument();
}

void ConnectionDoc::StartTimer(std::uint16_t seconds) {
  timer_.Start(seconds, [this] {
    timer_.Stop();
    if (session_) session_->OnTimer();
  });
}

void ConnectionDoc::OnCloseDocument() {
  if (!session_) return IdDocument::OnCloseDocument();
  is_close_requested_ = true;
  session_->Close();
}

bool ConnectionDoc::CanCloseFrame(CFrameWnd* frame) {
  if (!IdDocument::CanCloseFrame(frame)) return false;
  if (!session_) return true;
  OnCloseDocument();
  return false;
}

}  // namespace duvariv
