// HTTP GET, for a worker thread. It follows redirections, and tells a whole answer from a cut one.
//
//   HttpGet get;
//   if (get.Open(address) == HttpResult::kDone) get.Save(path);
#pragma once

#include <functional>

#include "games/launchers/web/address.h"
#include "games/launchers/web/http_connection.h"

namespace games {

enum class HttpResult {
  kDone,
  kBadAddress,
  kNoConnection,
  kNoStatus,  // The answer has no head that can be read.
  kRefused,   // see status()
  kCut,
  kNotKept,  // The file can't be written, or the text is too long.
  kAborted,
};

class HttpGet {
 public:
  enum class Step { kConnecting, kConnected, kSending, kAwaitingAnswer };
  using StepReport = std::function<void(Step)>;
  using Progress = std::function<void(std::uint64_t received)>;

  // Asks, and reads the head of the answer. It may be called again for another address.
  [[nodiscard]] HttpResult Open(std::string address, const StepReport& report = {});
  const std::string& address() const { return address_; }  // where the answer came from
  unsigned status() const { return head_.status; }
  std::optional<std::uint64_t> length() const { return head_.length; }
  const std::string& type() const { return head_.type; }  // such as "text/html", in small letters

  // One of these reads the body. The file appears, or is replaced, only when all of it has arrived.
  [[nodiscard]] HttpResult Save(const std::string& path, const Progress& progress = {});
  [[nodiscard]] HttpResult ReadText(std::string& text, std::size_t most);

  void Abort() { connection_.Abort(); }  // from any thread, and for good

 private:
  struct Head {
    unsigned status = 0;
    std::optional<std::uint64_t> length;
    std::string type, location;
    bool chunked = false;
  };
  using Sink = std::function<bool(std::string_view)>;

  HttpResult Ask(const HttpAddress& address, const StepReport& report);
  bool ReadHead();
  void ReadField(std::string line);
  HttpResult ReadBody(const Sink& sink);
  HttpResult ReadChunks(const Sink& sink);
  HttpResult ReadBytes(std::optional<std::uint64_t> count, const Sink& sink);
  HttpResult Failed(HttpResult why) const { return connection_.aborted() ? HttpResult::kAborted : why; }

  HttpConnection connection_;
  std::string address_;
  Head head_;
};

}  // namespace games
