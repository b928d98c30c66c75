/*
 * Opens a connection to the finger port, sends one line with the user's name and shows whatever
 * comes back.
 */
#include "duvariv/tools/windows/id_finger.h"

#include "core/base/format.h"
#include "duvariv/tools/windows/strings.h"
#include "platform/base/resources.h"

namespace duvariv {

void IdFinger::StartWithHost(const std::string& query) {
  constexpr std::uint16_t kFingerPort = 79;
  // The last @ splits the query: "a@b@c" gives user "a@b" and host "c". Without an @ the user
  // stays empty, and the bare line end sent later asks for everyone logged in.
  const std::size_t at = query.rfind('@');
  user_ = at == query.npos ? "" : query.substr(0, at);
  host_ = at == query.npos ? query : query.substr(at + 1);
  Connect(query, SocketTarget::Parse(host_, "finger", kFingerPort),
          {.data = [this](std::string& received, std::size_t) { lines().PutText(std::exchange(received, {})); }});
  SetTitle(FormatRes(text::kFingerConnecting, query));
}

void IdFinger::OnSessionReady() {
  ShowView(new IdView("FINGER"), LoadString(text::kFingerTitle) + host_);
  SetTitle(host_);
  if (!session()->SelectEvents(SocketSession::kTransferEvents)) return session()->Close();
  session()->SendText(user_ + "\r\n");
}

void IdFinger::OnSessionFailed() { SetTitle(LoadString(text::kFingerNotConnected)); }

void IdFinger::OnSessionClosed() { lines().MarkEndOfSession(); }

}  // namespace duvariv
