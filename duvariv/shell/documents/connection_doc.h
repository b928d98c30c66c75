// A document that owns a connection. It closes only after its connection has ended.
//
//   SocketHandlers handlers{.data = ..., .event = ..., .closed = [this] { OnSocketClosed(); }};
//   OpenSession(SocketTarget::Parse(host, "finger", 79), handlers);
#pragma once

#include <cstdint>
#include <memory>

#include "core/app/tick_timer.h"
#include "duvariv/net/session/socket_session.h"
#include "duvariv/shell/documents/id_document.h"

namespace duvariv {

class ConnectionDoc : public IdDocument {
 public:
  // Going offline closes the tools in this order, and asks first about all but a ping.
  enum class Tool { kNone, kFinger, kTelnet, kTraceroute, kPing };

  using IdDocument::IdDocument;

  virtual Tool tool() const { return Tool::kNone; }
  virtual bool IsActive() const { return session_ && session_->IsOpen(); }
  SocketSession* session() const { return session_.get(); }

  // The session reports kTimer once, after so many seconds; 0 is half a second. Each call starts it anew.
  void StartTimer(std::uint16_t seconds);
  void StopTimer() { timer_.Stop(); }

  void OnCloseDocument() override;
  bool CanCloseFrame(CFrameWnd* frame) override;

 protected:
  // If `handlers` has no `closed`, OnSocketClosed is called for it.
  void OpenSession(SocketTarget target, SocketHandlers handlers);
  // Every `closed` handler ends with this; the document may be gone afterwards.
  void OnSocketClosed();
  bool IsCloseRequested() const { return is_close_requested_; }

 private:
  std::unique_ptr<SocketSession> session_;
  TickTimer timer_;
  bool is_close_requested_ = false;
};

}  // namespace duvariv
