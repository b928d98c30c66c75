/*
 * Runs one UDP query. The constructor ties a socket to the server, Ask sends a request and waits
 * for the first datagram, and Receive fetches further ones after that. Results go to the browser's
 * tree through the stored callbacks.
 */
#include "games/plugins/query_session.h"

#include <charconv>
#include <utility>

#include "Tools/Shared/shedwork_util.h"
#include "platform/base/async_socket.h"
#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"

QuerySession::QuerySession(const QueriedGame& game, const char* host, int port, SetAttributeCall set_attribute,
                           PruneTreeCall prune_tree, UpdateTreeCall update_tree, AsyncSelectCall async_select,
                           SetLaunchCall set_launch)
    : game_(game),
      host_(host),
      set_attribute_(set_attribute),
      prune_tree_(prune_tree),
      update_tree_(update_tree),
      async_select_(async_select),
      set_launch_(set_launch),
      socket_(CreateSocket(SOCK_DGRAM, IPPROTO_UDP)) {
  const auto address = ParseDotted(host);
  // Connecting a UDP socket only sets its peer, so send needs no address. After a failure here or
  // in the parsing, INVALID_SOCKET makes Ask return nothing.
  if (address && connect(socket_, {*address, std::uint16_t(port)}) == 0) return;
  closesocket(socket_);
  socket_ = INVALID_SOCKET;
}

QuerySession::~QuerySession() {
  if (reply_) CloseHandle(reply_);
  if (socket_ != INVALID_SOCKET) closesocket(socket_);
}

void QuerySession::ExpectReply() {
  if (reply_) CloseHandle(reply_);
  reply_ = async_select_(socket_, FD_READ);
}

std::optional<std::string> QuerySession::Ask(std::string_view request) {
  if (socket_ == INVALID_SOCKET) return {};
  // The event must be in place before the request leaves, as the reply may come at once.
  ExpectReply();
  if (send(socket_, request.data(), int(request.size())) != int(request.size())) return {};
  return Receive();
}

std::optional<std::string> QuerySession::Receive() {
  const DWORD start = GetTickCount();
  for (;;) {
    if (!reply_) ExpectReply();
    const DWORD waited = GetTickCount() - start;
    // The limit covers all rounds of the loop: with a patience of 500 and 120 ms gone, the wait is
    // at most 380. Testing waited first keeps the unsigned subtraction from wrapping.
    if (waited > game_.patience || WaitForSingleObject(reply_, game_.patience - waited) != WAIT_OBJECT_0) return {};
    // An event serves for one notice; null makes the next round or call ask for another.
    CloseHandle(std::exchange(reply_, nullptr));
    std::string reply(std::size_t(game_.longest_reply), '\0');
    int size = recv(socket_, reply.data(), game_.longest_reply);
    if (size < 0 && WSAGetLastError() == WSAEWOULDBLOCK) continue;  // a late notice of the datagram before
    if (size < 0 && WSAGetLastError() == WSAEMSGSIZE && game_.takes_cut_reply) size = game_.longest_reply;
    if (size < 0) return {};
    reply.resize(std::size_t(size));
    return reply;
  }
}

void QuerySession::ReportGame() const {
  SetAttribute(game_.name, "Publisher", game_.publisher);
  if (auto version = CShedworkUtil().GetFileVersion(game_.module)) SetAttribute(game_.name, "Module Version", *version);
}

void QuerySession::SetAttribute(const std::string& path, std::string_view key, std::string_view value) const {
  // A string_view need not end in a zero byte, so the callback gets copies, which live until it
  // returns.
  set_attribute_(path.c_str(), std::string(key).c_str(), std::string(value).c_str());
}

// "12abc" gives 12 and " 7" gives 0. A number too large for an int also leaves 0.
int NumberOf(std::string_view text) {
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}
