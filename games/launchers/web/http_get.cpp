#include "games/launchers/web/http_get.h"

#include <charconv>

#include "core/base/text.h"
#include "outside/pages/links.h"
#include "platform/base/file.h"

namespace games {
namespace {

constexpr unsigned kOk = 200, kFirstRedirection = 300, kFirstError = 400;
constexpr int kMostRedirections = 10, kMostFields = 200;
constexpr int kDecimal = 10, kHexadecimal = 16;

// The number that the text begins with.
std::optional<std::uint64_t> ParseCount(std::string_view text, int base) {
  std::uint64_t count = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), count, base).ec != std::errc()) return std::nullopt;
  return count;
}

}  // namespace

HttpResult HttpGet::Open(std::string address, const StepReport& report) {
  for (int i = 0; i <= kMostRedirections; i++) {
    const auto parts = HttpAddress::Parse(address);
    if (!parts) return HttpResult::kBadAddress;
    address_ = parts->Text();
    if (const HttpResult result = Ask(
            *parts, report ? report : [](Step) {});
        result != HttpResult::kDone)
      return result;
    if (status() == kOk) return HttpResult::kDone;
    if (status() < kFirstRedirection || status() >= kFirstError || head_.location.empty()) break;
    address = pages::ResolveLink(head_.location, address_);
  }
  return HttpResult::kRefused;
}

HttpResult HttpGet::Ask(const HttpAddress& address, const StepReport& report) {
  report(Step::kConnecting);
  if (!connection_.Open(address.server, address.port)) return Failed(HttpResult::kNoConnection);
  report(Step::kConnected);
  const std::string request = "GET " + address.target + " HTTP/1.1\r\nHost: " + address.Host() +
                              "\r\nUser-Agent: QuorWgl\r\nAccept-Encoding: identity\r\nConnection: close\r\n\r\n";
  report(Step::kSending);
  if (!connection_.Send(request)) return Failed(HttpResult::kNoConnection);
  report(Step::kAwaitingAnswer);
  return ReadHead() ? HttpResult::kDone : Failed(HttpResult::kNoStatus);
}

bool HttpGet::ReadHead() {
  head_ = {};
  std::optional<std::string> line = connection_.ReadLine();
  if (!line || !core::CutToken(*line, ' ').starts_with("HTTP/")) return false;
  head_.status = core::ParseNumber(*line);
  for (int i = 0; i < kMostFields && (line = connection_.ReadLine()); i++) {
    if (line->empty()) {
      if (head_.chunked) head_.length.reset();
      return head_.status != 0;
    }
    ReadField(*line);
  }
  return false;
}

void HttpGet::ReadField(std::string line) {
  const std::string name = core::ToLower(core::CutToken(line, ':'));
  const std::string_view value = core::Trim(line);
  if (name == "content-length") head_.length = ParseCount(value, kDecimal);
  if (name == "content-type") head_.type = core::ToLower(core::Trim(value.substr(0, value.find(';'))));
  if (name == "location") head_.location = value;
  if (name == "transfer-encoding") head_.chunked = core::EqualsNoCase(value, "chunked");
}

HttpResult HttpGet::ReadBody(const Sink& sink) {
  return head_.chunked ? ReadChunks(sink) : ReadBytes(head_.length, sink);
}

HttpResult HttpGet::ReadChunks(const Sink& sink) {
  for (;;) {
    const auto size = ParseCount(connection_.ReadLine().value_or(""), kHexadecimal);
    if (!size) return Failed(HttpResult::kCut);
    if (*size == 0) return HttpResult::kDone;
    if (const HttpResult result = ReadBytes(size, sink); result != HttpResult::kDone) return result;
    if (connection_.ReadLine() != "") return Failed(HttpResult::kCut);
  }
}

// Without a count, up to the end of the connection.
HttpResult HttpGet::ReadBytes(std::optional<std::uint64_t> count, const Sink& sink) {
  for (std::uint64_t left = count.value_or(UINT64_MAX); left > 0;) {
    const auto bytes = connection_.Read(left);
    if (!bytes || (bytes->empty() && count)) return Failed(HttpResult::kCut);
    if (bytes->empty()) break;
    if (!sink(*bytes)) return HttpResult::kNotKept;
    left -= bytes->size();
  }
  return HttpResult::kDone;
}

HttpResult HttpGet::ReadText(std::string& text, std::size_t most) {
  text.clear();
  return ReadBody([&](std::string_view bytes) { return text.append(bytes).size() <= most; });
}

HttpResult HttpGet::Save(const std::string& path, const Progress& progress) {
  const std::string whole = GetFullPathName(path);
  const std::string temporary = GetTempFileName(whole.substr(0, whole.rfind('/') + 1), "get");
  if (temporary.empty()) return HttpResult::kNotKept;
  HttpResult result = HttpResult::kNotKept;
  if (const HANDLE file = CreateFile(temporary, GENERIC_WRITE, 0, OPEN_EXISTING); file != INVALID_HANDLE_VALUE) {
    std::uint64_t received = 0;
    result = ReadBody([&](std::string_view bytes) {
      received += bytes.size();
      if (progress) progress(received);
      return WriteFile(file, bytes.data(), DWORD(bytes.size()), nullptr);
    });
    if (!CloseHandle(file) && result == HttpResult::kDone) result = HttpResult::kNotKept;
  }
  if (result == HttpResult::kDone && !ReplaceFile(temporary, whole)) result = HttpResult::kNotKept;
  if (result != HttpResult::kDone) DeleteFile(temporary);
  return result;
}

}  // namespace games
