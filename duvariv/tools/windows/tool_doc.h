// The document of a network tool.
//
//   form -> connecting -> the tool's own view -> session closed
//     ^---------' failed
#pragma once

#include <string>

#include "duvariv/shell/documents/id_view.h"
#include "duvariv/shell/documents/visible_connection_doc.h"
#include "duvariv/tools/windows/dialsock.h"

namespace duvariv {

class ToolDoc : public VisibleConnectionDoc {
 public:
  virtual void StartWithHost(const std::string& host) = 0;
  virtual void CloseRequest();
  Dialsock* form() const;  // null once the tool's view has replaced it

 protected:
  // Opens the session, with the form busy. The handlers `event` and `closed` are this class's.
  void Connect(const std::string& detail, SocketTarget target, SocketHandlers handlers = {});
  virtual void OnSessionReady() = 0;
  virtual void OnSessionFailed() {}
  virtual void OnSessionClosed() {}  // only of one that was ready, and unless the window is closing

  // The view takes the form's place.
  void ShowView(IdView* view, std::string title);
  void Flash();

 private:
  void OnSessionEvent(SessionEvent event);
  void OnClosed();

  bool was_ready_ = false;
};

}  // namespace duvariv
