#include "duvariv/tools/windows/tool_doc.h"

#include "duvariv/shell/documents/id_frame.h"
#include "duvariv/tools/terminal/telnet_protocol.h"

namespace duvariv {

Dialsock* ToolDoc::form() const { return GetViews().empty() ? nullptr : dynamic_cast<Dialsock*>(GetViews().front()); }

void ToolDoc::CloseRequest() { frame()->PostMessage(WM_CLOSE); }

void ToolDoc::Connect(const std::string& detail, SocketTarget target, SocketHandlers handlers) {
  SetDetail(detail);
  form()->SetReady(false);
  was_ready_ = false;
  handlers.event = [this](SessionEvent event) { OnSessionEvent(event); };
  handlers.closed = [this] { OnClosed(); };
  OpenSession(std::move(target), std::move(handlers));
}

void ToolDoc::OnSessionEvent(SessionEvent event) {
  if (event != SessionEvent::kConnected && event != SessionEvent::kFailed) return;
  form()->AppendText(session()->TakeStatusText());
  was_ready_ = event == SessionEvent::kConnected;
  if (was_ready_) return OnSessionReady();
  session()->Close();
  SetDetail("");
  OnSessionFailed();
}

// The form is ready again only now, so that the next session can't meet the end of this one.
void ToolDoc::OnClosed() {
  if (was_ready_ && !IsCloseRequested()) OnSessionClosed();
  if (form()) form()->SetReady(true);
  OnSocketClosed();
}

void ToolDoc::ShowView(IdView* view, std::string title) {
  CFrameWnd* window = frame();
  Dialsock* old = form();
  CCreateContext context{this, [view] { return view; }};
  if (!window->CreateView(context)) return;
  window->SetActiveView(view, GetActiveWindow() == *window);
  old->DestroyWindow();
  window->RecalcLayout();
  view->SetLines(lines(), std::move(title));
  if (!window->IsZoomed()) view->SetTerminalSize(TelnetProtocol::kViewColumns, TerminalScreen::kRows);
  Flash();
}

void ToolDoc::Flash() { static_cast<FlashFrame*>(frame())->StartFlashing(); }

}  // namespace duvariv
