// A connection to a web server that is read in lines or blocks, and that another thread can abort.
#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/socket.h"

namespace games {

// Each call waits, and fails when the server has been silent for a minute.
class HttpConnection {
 public:
  ~HttpConnection() { Close(); }

  [[nodiscard]] bool Open(const std::string& server, std::uint16_t port);  // closes the former connection
  [[nodiscard]] bool Send(std::string_view bytes);
  [[nodiscard]] std::optional<std::string> ReadLine();  // without its end
  // Empty when the server has closed. The bytes are valid until the next call.
  [[nodiscard]] std::optional<std::string_view> Read(std::uint64_t most);

  void Abort();  // The current call and all later ones fail.
  bool aborted() const { return shared_->aborted; }

 private:
  // A lookup can't be interrupted, so its thread may outlive this object.
  struct Shared {
    std::mutex mutex;  // also of socket_
    std::condition_variable changed;
    std::atomic<bool> aborted = false;
  };
  static constexpr std::size_t kBufferSize = 256 * 1024;

  std::vector<std::uint32_t> LookUp(const std::string& server);
  bool Connect(const SocketAddress& address);
  bool Await(short events);
  void Close();

  const std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
  SOCKET socket_ = INVALID_SOCKET;
  std::vector<char> buffer_ = std::vector<char>(kBufferSize);
  std::string_view unread_;
};

}  // namespace games
