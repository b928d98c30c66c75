// One client's connection to the provider: commands and replies by lines, and the faults that a test has asked for.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/socket.h"

namespace samples {

// What happens to a command in place of its usual reply.
struct Fault {
  static constexpr char kDrop[] = "drop";  // The connection is closed.
  static constexpr char kCut[] = "cut";    // It is closed in the middle of the text that the command sends.
  static constexpr char kHang[] = "hang";  // There is no reply.
  static constexpr int kAlways = -1;

  std::string command;  // The command's first letters, in any case. "." ends a text; "CONNECT" is the greeting.
  std::string reply;    // The line to send, or kDrop, kCut or kHang.
  int times = kAlways;
};

class Faults {
 public:
  void Add(Fault fault);
  void Clear();
  std::optional<std::string> Take(std::string_view command);

 private:
  std::mutex mutex_;
  std::vector<Fault> faults_;
};

struct Command {
  std::string verb;  // in capitals
  std::vector<std::string> arguments;

  std::string Argument(std::size_t index) const { return index < arguments.size() ? arguments[index] : ""; }
};

class Connection {
 public:
  Connection(SOCKET socket, Faults& faults) : socket_(socket), faults_(faults) {}

  void Greet(std::string_view line);
  // Returns the next command that no fault has answered, or nothing at the end of the connection.
  std::optional<Command> ReadCommand();
  // Reads up to the line with a single dot; lines end with LF. Returns nothing if the connection ends first, or if a
  // fault has answered.
  std::optional<std::string> ReadText();

  void Reply(std::string_view line);
  void Reply(std::string_view line, std::string_view text);

 private:
  std::optional<std::string> ReadLine();
  bool AnswerByFault(std::string_view command);
  void Send(std::string_view bytes);
  void Drop();

  const SOCKET socket_;
  Faults& faults_;
  std::string received_;
  bool cuts_next_text_ = false, is_dropped_ = false;
};

}  // namespace samples
