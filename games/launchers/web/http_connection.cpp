#include "games/launchers/web/http_connection.h"

#include <sys/ioctl.h>

#include <algorithm>
#include <thread>
#include <utility>

#include "platform/base/socket_poll.h"

namespace games {
namespace {

constexpr int kPatienceMilliseconds = 60000;
constexpr std::size_t kLongestLine = 16 * 1024;

}  // namespace

bool HttpConnection::Open(const std::string& server, std::uint16_t port) {
  return std::ranges::any_of(LookUp(server), [&](std::uint32_t host) { return Connect({host, port}); });
}

std::vector<std::uint32_t> HttpConnection::LookUp(const std::string& server) {
  using Addresses = std::vector<std::uint32_t>;
  if (const auto host = ParseDotted(server)) return {*host};
  const auto answer = std::make_shared<std::optional<Addresses>>();
  std::thread([server, answer, shared = shared_] {
    HostEntry entry;
    const bool found = GetHostByName(server, &entry) == 0;
    const std::lock_guard lock(shared->mutex);
    *answer = found ? entry.addresses : Addresses();
    shared->changed.notify_all();
  }).detach();
  std::unique_lock lock(shared_->mutex);
  shared_->changed.wait(lock, [&] { return aborted() || answer->has_value(); });
  return answer->value_or(Addresses());
}

bool HttpConnection::Connect(const SocketAddress& address) {
  Close();
  {
    const std::lock_guard lock(shared_->mutex);
    socket_ = CreateSocket(SOCK_STREAM);
    int on = 1;
    if (aborted() || ioctlsocket(socket_, FIONBIO, &on) != 0) return false;
    if (connect(socket_, address) != 0 && WSAGetLastError() != WSAEWOULDBLOCK) return false;
  }
  return Await(POLLOUT) && GetConnectError(socket_) == 0;
}

bool HttpConnection::Await(short events) {
  return !aborted() && WaitForSocket(socket_, events, kPatienceMilliseconds) && !aborted();
}

bool HttpConnection::Send(std::string_view bytes) {
  while (!bytes.empty()) {
    if (!Await(POLLOUT)) return false;
    const int sent = send(socket_, bytes.data(), int(bytes.size()));
    if (sent < 0 && WSAGetLastError() != WSAEWOULDBLOCK) return false;
    bytes.remove_prefix(std::size_t(std::max(sent, 0)));
  }
  return true;
}

std::optional<std::string_view> HttpConnection::Read(std::uint64_t most) {
  while (unread_.empty()) {
    if (!Await(POLLIN)) return std::nullopt;
    const int got = recv(socket_, buffer_.data(), int(buffer_.size()));
    // Abort makes the socket look as if the server had closed it.
    if (aborted() || (got < 0 && WSAGetLastError() != WSAEWOULDBLOCK)) return std::nullopt;
    if (got == 0) break;
    unread_ = {buffer_.data(), std::size_t(std::max(got, 0))};
  }
  const std::string_view bytes = unread_.substr(0, most);
  unread_.remove_prefix(bytes.size());
  return bytes;
}

std::optional<std::string> HttpConnection::ReadLine() {
  std::string line;
  while (!line.ends_with('\n')) {
    const auto byte = Read(1);
    if (!byte || byte->empty() || line.size() == kLongestLine) return std::nullopt;
    line += *byte;
  }
  line.erase(line.find_last_not_of("\r\n") + 1);
  return line;
}

void HttpConnection::Abort() {
  const std::lock_guard lock(shared_->mutex);
  shared_->aborted = true;
  shared_->changed.notify_all();
  if (socket_ != INVALID_SOCKET) shutdown(socket_, SHUT_RDWR);
}

void HttpConnection::Close() {
  const std::lock_guard lock(shared_->mutex);
  if (socket_ != INVALID_SOCKET) closesocket(std::exchange(socket_, INVALID_SOCKET));
  unread_ = {};
}

}  // namespace games
