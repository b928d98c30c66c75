#include "samples/provider/connection.h"

#include <algorithm>

#include "core/base/text.h"
#include "platform/base/letters.h"
#include "samples/provider/message_text.h"

namespace samples {

void Faults::Add(Fault fault) {
  std::lock_guard guard(mutex_);
  faults_.push_back(std::move(fault));
}

void Faults::Clear() {
  std::lock_guard guard(mutex_);
  faults_.clear();
}

std::optional<std::string> Faults::Take(std::string_view command) {
  std::lock_guard guard(mutex_);
  for (Fault& fault : faults_) {
    if (fault.times == 0 || !core::StartsWithNoCase(command, fault.command)) continue;
    if (fault.times != Fault::kAlways) --fault.times;
    return fault.reply;
  }
  return std::nullopt;
}

void Connection::Greet(std::string_view line) {
  if (!AnswerByFault("CONNECT")) Reply(line);
}

std::optional<Command> Connection::ReadCommand() {
  while (const std::optional<std::string> line = ReadLine()) {
    if (AnswerByFault(*line)) continue;
    std::vector<std::string> words = SplitAt(*line, ' ');
    std::erase(words, "");
    if (words.empty()) return Command();
    std::ranges::transform(words[0], words[0].begin(), ToUpper);
    return Command{words[0], {words.begin() + 1, words.end()}};
  }
  return std::nullopt;
}

std::optional<std::string> Connection::ReadText() {
  std::string text;
  while (const std::optional<std::string> line = ReadLine()) {
    if (*line == ".") return AnswerByFault(*line) ? std::nullopt : std::optional(text);
    text.append(*line, line->starts_with('.') ? 1 : 0).push_back('\n');
  }
  return std::nullopt;
}

void Connection::Reply(std::string_view line) { Send(std::string(line) + "\r\n"); }

void Connection::Reply(std::string_view line, std::string_view text) {
  std::string bytes;
  for (const std::string& row : SplitLines(text)) bytes += (row.starts_with('.') ? "." : "") + row + "\r\n";
  if (cuts_next_text_)
    bytes.resize(bytes.size() / 2);
  else
    bytes += ".\r\n";
  Send(std::string(line) + "\r\n" + bytes);
  if (cuts_next_text_) Drop();
}

std::optional<std::string> Connection::ReadLine() {
  constexpr int kBlock = 4096;
  while (!is_dropped_) {
    if (const std::size_t end = received_.find("\r\n"); end != received_.npos) {
      std::string line = received_.substr(0, end);
      received_.erase(0, end + 2);
      return line;
    }
    char block[kBlock];
    const int count = recv(socket_, block, kBlock);
    if (count <= 0) break;
    received_.append(block, std::size_t(count));
  }
  return std::nullopt;
}

bool Connection::AnswerByFault(std::string_view command) {
  const std::optional<std::string> reply = faults_.Take(command);
  if (!reply) return false;
  if (*reply == Fault::kCut) {
    cuts_next_text_ = true;
    return false;
  }
  if (*reply == Fault::kDrop)
    Drop();
  else if (*reply != Fault::kHang)
    Reply(*reply);
  return true;
}

void Connection::Send(std::string_view bytes) {
  while (!bytes.empty() && !is_dropped_) {
    const int count = send(socket_, bytes.data(), int(bytes.size()));
    if (count <= 0) return Drop();
    bytes.remove_prefix(std::size_t(count));
  }
}

void Connection::Drop() {
  shutdown(socket_, SHUT_RDWR);
  is_dropped_ = true;
}

}  // namespace samples
